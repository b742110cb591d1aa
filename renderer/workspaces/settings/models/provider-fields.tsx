/*
 * Draws the fields of the provider form and hands each edit to the parent as a part of the form,
 * keeping no state of its own. The notices about the key and the hint on the request format depend
 * on several values at once, so they are worked out afresh on each render. Most edits carry a
 * single value, but choosing a type passes on a whole form, because a preset can replace the
 * address and the model as well.
 */
import {
  MODEL_PROVIDER_REASONING_EFFORTS,
  MODEL_PROVIDER_TYPES,
  type ModelProvider,
} from '../../../../shared/models/records.ts'
import { CheckboxInput, NumberInput, TextInput } from '../../../kit/index.ts'
import { Selector, useTranslation } from '../../../shell/index.ts'
import { apiModeHint, keepsStoredKey, type ProviderForm, withProviderPreset } from './provider-form.ts'
import { providerTypeLabel } from './type-labels.ts'

/**
 * The values have to match the apiMode type of ProviderForm; as const keeps them literal, so a
 * mode found in this list can go into the form without a cast.
 */
const API_MODES = [
  { value: 'chat_completions', label: 'Chat Completions' },
  { value: 'responses', label: 'Responses' },
] as const

/** What the author has to mend before the provider can be saved. */
export type FaultyField = 'baseUrl' | 'contextWindowTokens'

interface ProviderFieldsProps {
  /**
   * The fields show exactly this, so an edit becomes visible only once the parent has merged it
   * and passed the form back.
   */
  form: ProviderForm
  /** As it is stored; absent while a new one is added. */
  provider: ModelProvider | undefined
  /**
   * One field at most is marked at a time; undefined marks none.
   */
  faultyField: FaultyField | undefined
  /**
   * Receives only what changed; values that are not named have to be kept by the parent.
   */
  onChange: (part: Partial<ProviderForm>) => void
}

/**
 * The two number fields treat an empty value differently. For maxTokens null is a valid choice and
 * the placeholder says that there is no limit, while a null contextWindowTokens stops the dialog
 * from saving. The selectors for format and effort keep the current value if they are handed one
 * that is not in their list.
 */
export function ProviderFields({ form, provider, faultyField, onChange }: ProviderFieldsProps) {
  const { t } = useTranslation()
  const hasStoredKey = provider !== undefined && keepsStoredKey(provider, form)
  // Follows the address as it is typed; one that does not parse as a URL gives no hint, and the
  // paragraph is left out.
  const hint = apiModeHint(form)
  // True when a key is stored, the address now has another origin and no new key is typed. Blanks
  // count as no key, just as in providerPayload. The notice goes away as soon as a key is typed or
  // the old origin is back.
  const losesStoredKey = provider?.hasApiKey === true && !hasStoredKey && form.apiKey.trim() === ''
  return (
    <>
      <div className="grid grid-cols-2 gap-4">
        <TextInput
          label={t('settings.models.name')}
          width="100%"
          value={form.name}
          hasAutoFocus
          onChange={(name) => onChange({ name })}
        />
        <Selector
          label={t('settings.models.type')}
          width="100%"
          value={form.type}
          options={MODEL_PROVIDER_TYPES.map((value) => ({ value, label: providerTypeLabel(value, t) }))}
          onChange={(value) => {
            // Looking the value up narrows it to a known type; an unknown one changes nothing.
            const type = MODEL_PROVIDER_TYPES.find((known) => known === value)
            // A preset address replaces the typed one. If the new type has none, an address still
            // equal to the old preset is emptied and one the author typed stays; the model follows
            // the same rule.
            if (type) onChange(withProviderPreset(form, type))
          }}
        />
      </div>
      <TextInput
        label={t('settings.models.baseUrl')}
        width="100%"
        value={form.baseUrl}
        placeholder="https://"
        hasSpellCheck={false}
        status={
          faultyField === 'baseUrl'
            ? { type: 'error', message: t('settings.models.addressRefused') }
            : undefined
        }
        onChange={(baseUrl) => onChange({ baseUrl })}
      />
      <TextInput
        label={t('settings.models.apiKey')}
        type="password"
        autoComplete="off"
        width="100%"
        value={form.apiKey}
        placeholder={hasStoredKey ? t('settings.models.apiKeyReplace') : undefined}
        description={
          losesStoredKey
            ? t('settings.models.apiKeyElsewhere')
            : hasStoredKey
              ? undefined
              : t('settings.models.apiKeyAnyWord')
        }
        onChange={(apiKey) => onChange({ apiKey })}
      />
      <div className="grid grid-cols-2 gap-4">
        <TextInput
          label={t('settings.models.model')}
          width="100%"
          value={form.modelName}
          hasSpellCheck={false}
          onChange={(modelName) => onChange({ modelName })}
        />
        <Selector
          label={t('settings.models.apiMode')}
          width="100%"
          value={form.apiMode}
          options={[...API_MODES]}
          onChange={(value) =>
            onChange({ apiMode: API_MODES.find((mode) => mode.value === value)?.value ?? form.apiMode })
          }
        />
        {hint && (
          <p className="col-span-2 -mt-2 text-sm leading-5 text-(--color-text-secondary)">{t(hint)}</p>
        )}
        <NumberInput
          label={t('settings.models.contextWindow')}
          labelTooltip={t('settings.models.contextWindowHelp')}
          width="100%"
          min={1024}
          max={2_000_000}
          step={1000}
          isIntegerOnly
          isWheelEnabled={false}
          unit={t('settings.models.tokens')}
          hasClear
          value={form.contextWindowTokens}
          status={
            faultyField === 'contextWindowTokens'
              ? { type: 'error', message: t('settings.models.contextWindowTokensRequired') }
              : undefined
          }
          onChange={(contextWindowTokens) => onChange({ contextWindowTokens })}
        />
        <NumberInput
          label={t('settings.models.maxTokens')}
          labelTooltip={t('settings.models.maxTokensHelp')}
          width="100%"
          min={1}
          max={200_000}
          step={1000}
          isIntegerOnly
          isWheelEnabled={false}
          unit={t('settings.models.tokens')}
          hasClear
          placeholder={t('settings.models.noLimit')}
          value={form.maxTokens}
          onChange={(maxTokens) => onChange({ maxTokens })}
        />
        <Selector
          label={t('settings.models.reasoningEffort')}
          width="100%"
          value={form.reasoningEffort}
          options={MODEL_PROVIDER_REASONING_EFFORTS.map((value) => ({
            value,
            label: t(`settings.models.effort.${value}`),
          }))}
          onChange={(value) =>
            onChange({
              reasoningEffort:
                MODEL_PROVIDER_REASONING_EFFORTS.find((effort) => effort === value) ?? form.reasoningEffort,
            })
          }
        />
        <CheckboxInput
          label={t('settings.models.supportVisual')}
          className="self-end pb-1.5"
          value={form.supportVisual}
          onChange={(supportVisual) => onChange({ supportVisual })}
        />
      </div>
    </>
  )
}
