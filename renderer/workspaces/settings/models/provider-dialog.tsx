import { Trash2 } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import {
  MODEL_PROVIDER_REASONING_EFFORTS,
  MODEL_PROVIDER_TYPES,
  type ModelProvider,
  type ModelProviderConnectionTestResult,
} from '../../../../shared/models/records.ts'
import { Button, CheckboxInput, NumberInput, TextInput } from '../../../kit/index.ts'
import {
  ConfirmDialog,
  quillVane,
  Selector,
  StatusMessage,
  TaskDialog,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { ConnectionTest } from './connection-test.tsx'
import {
  formFromProvider,
  keepsStoredKey,
  newProviderForm,
  type ProviderForm,
  providerPayload,
  withProviderPreset,
} from './provider-form.ts'
import { providerTypeLabel } from './type-labels.ts'

interface ModelProviderFormDialogProps {
  /** The one to change; without it a new one is added. */
  provider?: ModelProvider
  onClose: () => void
}

const API_MODES = [
  { value: 'chat_completions', label: 'Chat Completions' },
  { value: 'responses', label: 'Responses' },
] as const

/** Main process and database say no to an address with these codes, in words of their own language. */
const ADDRESS_REFUSALS = ['INVALID_URL', 'CREDENTIALS', 'SCHEME', 'BLOCKED_ADDRESS']
const refusesAddress = (error: unknown) =>
  error instanceof Error && 'code' in error && ADDRESS_REFUSALS.includes(String(error.code))

export function ModelProviderFormDialog({ provider, onClose }: ModelProviderFormDialogProps) {
  const { t } = useTranslation()
  const formId = useId()
  const [initial] = useState(() =>
    provider ? formFromProvider(provider) : newProviderForm(t('settings.models.draftTextModel')),
  )
  const [form, setForm] = useState(initial)
  const [faultyField, setFaultyField] = useState<'baseUrl' | 'contextWindowTokens'>()
  const [result, setResult] = useState<ModelProviderConnectionTestResult>()
  const [isDeleting, setDeleting] = useState(false)
  const change = (part: Partial<ProviderForm>) => {
    setFaultyField(undefined)
    // It was about what stood there before.
    if (!provider) setResult(undefined)
    setForm((before) => ({ ...before, ...part }))
  }

  // The answer of the write alone decides: the list behind the dialog hears of the change by itself.
  const saving = useAction(async () => {
    const payload = providerPayload(form)
    try {
      if (provider) await quillVane.updateModelProvider({ id: provider.id, ...payload })
      else await quillVane.createModelProvider(payload)
    } catch (error) {
      if (!refusesAddress(error)) throw error
      setFaultyField('baseUrl')
      return
    }
    onClose()
  }, 'settings.models.saveFailed')
  const deletion = useAction(async (id: string) => {
    await quillVane.deleteModelProvider({ id })
    onClose()
  }, 'settings.models.deleteFailed')
  const test = useAction(async () => {
    const tested = provider ? { id: provider.id } : { draft: providerPayload(form) }
    setResult(await quillVane.testModelProviderConnection(tested))
  }, 'settings.models.testConnectionFailed')

  const isBusy = saving.isPending || deletion.isPending
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (isBusy) return
    if (form.contextWindowTokens === null) setFaultyField('contextWindowTokens')
    else void saving.run()
  }
  const hasStoredKey = provider !== undefined && keepsStoredKey(provider, form)
  const losesStoredKey = provider?.hasApiKey === true && !hasStoredKey && form.apiKey.trim() === ''
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose={isBusy ? 'required' : 'form'}
      title={t(provider ? 'settings.models.dialogTitle' : 'settings.models.addTextModel')}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        if (!isBusy) onClose()
      }}
      footer={
        <div className="flex items-center gap-2">
          {provider && (
            <Button
              variant="ghost"
              icon={Trash2}
              label={t('settings.models.delete')}
              isDisabled={isBusy}
              onClick={() => setDeleting(true)}
              className="-ms-3"
            />
          )}
          {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
          <Button
            variant="ghost"
            label={t('common.cancel')}
            isDisabled={isBusy}
            onClick={onClose}
            className="ms-auto"
          />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t('common.save')}
            isLoading={saving.isPending}
          />
        </div>
      }
    >
      <form id={formId} className="flex flex-col gap-4" onSubmit={submit}>
        <div className="grid grid-cols-2 gap-4">
          <TextInput
            label={t('settings.models.name')}
            width="100%"
            value={form.name}
            hasAutoFocus
            onChange={(name) => change({ name })}
          />
          <Selector
            label={t('settings.models.type')}
            width="100%"
            value={form.type}
            options={MODEL_PROVIDER_TYPES.map((value) => ({ value, label: providerTypeLabel(value, t) }))}
            onChange={(value) => {
              const type = MODEL_PROVIDER_TYPES.find((known) => known === value)
              if (type) change(withProviderPreset(form, type))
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
          onChange={(baseUrl) => change({ baseUrl })}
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
          onChange={(apiKey) => change({ apiKey })}
        />
        <div className="grid grid-cols-2 gap-4">
          <TextInput
            label={t('settings.models.model')}
            width="100%"
            value={form.modelName}
            hasSpellCheck={false}
            onChange={(modelName) => change({ modelName })}
          />
          <Selector
            label={t('settings.models.apiMode')}
            width="100%"
            value={form.apiMode}
            options={[...API_MODES]}
            onChange={(value) =>
              change({ apiMode: API_MODES.find((mode) => mode.value === value)?.value ?? form.apiMode })
            }
          />
          <NumberInput
            label={t('settings.models.contextWindow')}
            labelTooltip={t('settings.models.contextWindowHelp')}
            width="100%"
            min={1024}
            max={2_000_000}
            step={1000}
            isIntegerOnly
            isWheelEnabled={false}
            hasClear
            value={form.contextWindowTokens}
            status={
              faultyField === 'contextWindowTokens'
                ? { type: 'error', message: t('settings.models.contextWindowTokensRequired') }
                : undefined
            }
            onChange={(contextWindowTokens) => change({ contextWindowTokens })}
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
            hasClear
            placeholder={t('settings.models.noLimit')}
            value={form.maxTokens}
            onChange={(maxTokens) => change({ maxTokens })}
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
              change({
                reasoningEffort:
                  MODEL_PROVIDER_REASONING_EFFORTS.find((effort) => effort === value) ?? form.reasoningEffort,
              })
            }
          />
          <CheckboxInput
            label={t('settings.models.supportVisual')}
            className="self-end pb-1"
            value={form.supportVisual}
            onChange={(supportVisual) => change({ supportVisual })}
          />
        </div>
        <ConnectionTest
          test={test}
          result={result}
          isOfSavedSettings={provider !== undefined && JSON.stringify(form) !== JSON.stringify(initial)}
        />
      </form>
      {provider && (
        <ConfirmDialog
          open={isDeleting}
          title={t('settings.models.deleteQuestion')}
          description={t('settings.models.deleteConsequence', { name: provider.name })}
          confirmLabel={t('settings.models.delete')}
          cancelLabel={t('common.cancel')}
          pending={deletion.isPending}
          error={deletion.error}
          onConfirm={() => void deletion.run(provider.id)}
          onCancel={() => setDeleting(false)}
        />
      )}
    </TaskDialog>
  )
}
