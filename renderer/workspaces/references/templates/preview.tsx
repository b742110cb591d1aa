/*
 * Shows what a template draft produces when its parameters and optional parts are tried out with
 * other values. Sample words and switches live in local state and are laid over the draft's
 * defaults on each render. fillTemplate turns the result into filled content and faults; the
 * faults become warnings, and the content is grouped by product and narrowed to the kind being
 * edited.
 */
import { memo, useState } from 'react'
import { switchChoice } from '../../../../shared/templates/index.ts'
import { Heading, Icon, Switch, TextInput } from '../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import {
  FilledText,
  fillTemplate,
  productGroups,
  ProductSkill,
  templateFaultText,
} from '../../../templates/index.ts'
import type { TemplateDraft } from './draft/parts.ts'
import { previewedBeside, type TemplateKind } from './kinds/kinds.ts'

/** What becomes of the open kind with other words. Nothing of it is saved. */
export const Preview = memo(function Preview({
  draft,
  kind,
}: {
  draft: TemplateDraft
  /** What is open beside it. If nothing of that becomes part of a novel, everything is shown. */
  kind: TemplateKind
}) {
  const { t } = useTranslation()
  const { templateParameters: parameters = [], choices = [] } = draft.structure
  // Holds only the parameters that were typed into. The others keep following the draft's defaults
  // as these are edited.
  const [samples, setSamples] = useState<Record<string, string>>({})
  // Empty until the first switch, then replaced as a whole by what switchChoice makes of the
  // current selections.
  const [switched, setSwitched] = useState<Record<string, boolean>>({})
  // Only undefined or null falls back to the default, so a sample cleared to an empty string stays
  // empty.
  const values = Object.fromEntries(
    parameters.map(({ key, defaultValue }) => [key, samples[key] ?? defaultValue]),
  )
  // Other choices get no switch and are not part of the selections. The kind in this filter is
  // that of the choice, not the prop.
  const options = choices.filter(({ kind }) => kind === 'omittable')
  // A choice that does not state a default counts as on, and a switch set to false still wins over
  // it.
  const selections = Object.fromEntries(
    options.map(({ id, defaultEnabled = true }) => [id, switched[id] ?? defaultEnabled]),
  )
  // If there is no filled content, the groups are empty and just the warnings appear below the
  // inputs.
  const { shown, faults } = fillTemplate(draft, values, selections)
  const all = shown ? productGroups(shown) : []
  // Several groups can match 'assets', for which previewedBeside gives the asset types; any other
  // kind matches by its own name.
  const open = all.filter(({ key }) => previewedBeside(kind).includes(key))
  // Missing values are not reported here. The set merges faults with the same wording into one
  // warning, which also keeps the texts unique as React keys.
  const texts = new Set(
    faults.filter(({ code }) => code !== 'valueMissing').map((fault) => templateFaultText(t, fault)),
  )
  return (
    <div className="flex flex-col gap-4">
      <header>
        <Heading level={3} accessibilityLevel={2}>
          {t('novel.export.preview')}
        </Heading>
        <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {t('templates.preview.hint')}
        </p>
      </header>
      {parameters.length > 0 && (
        <div className="grid grid-cols-2 items-end gap-x-3 gap-y-2">
          {parameters.map(({ key, label }) => (
            <TextInput
              key={key}
              size="sm"
              width="100%"
              label={label || key}
              value={values[key]!}
              maxLength={300}
              autoComplete="off"
              onChange={(value) => setSamples({ ...samples, [key]: value })}
            />
          ))}
        </div>
      )}
      {options.map(({ id, label, purpose }) => (
        <Switch
          key={id}
          size="sm"
          label={label}
          description={purpose}
          labelPosition="start"
          labelSpacing="spread"
          width="100%"
          value={selections[id]}
          onChange={(isOn) => setSwitched(switchChoice(draft.structure, selections, id, isOn))}
        />
      ))}
      {[...texts].map((text) => (
        <StatusMessage key={text} tone="warning">
          {text}
        </StatusMessage>
      ))}
      {(open.length > 0 ? open : all).map(({ key, labelKey, icon, items }) => (
        <section key={key} aria-label={t(labelKey)} className="border-t border-(--color-border) pt-4">
          <p className="mb-2 flex items-center gap-1.5 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            <Icon icon={icon} size="sm" />
            {t(labelKey)}
          </p>
          {items.map((item) => (
            <article key={item.key} className="mb-4 wrap-anywhere whitespace-pre-line select-text">
              <h3 className="manuscript text-[17px] leading-6 font-semibold">
                <FilledText text={item.name} />
              </h3>
              {item.fields.map(({ labelKey: fieldKey, text }) => (
                <div key={text} className="mt-2">
                  {fieldKey && (
                    <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                      {t(fieldKey)}
                    </p>
                  )}
                  <p className="leading-[22px]">
                    <FilledText text={text} />
                  </p>
                </div>
              ))}
              <ProductSkill item={item} />
            </article>
          ))}
        </section>
      ))}
    </div>
  )
})
