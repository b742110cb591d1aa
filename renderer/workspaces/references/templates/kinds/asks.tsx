/*
 * Edits the parameters that a template's texts can name and the choices it offers. Both lists are
 * drawn from `draft`, and the position of an item is part of the path by which its fields are
 * edited. Adding appends an item and then leads the author to its label, which opens the new row.
 * Renaming a parameter's key stands apart from the other inputs: it is typed into local state,
 * applied to the whole draft on a button press, and can be refused.
 */
import { Plus } from 'lucide-react'
import { memo, useState } from 'react'
import {
  TEMPLATE_LIMITS,
  type TemplateChoice,
  type TemplateParameter,
} from '../../../../../shared/templates/index.ts'
import { Button, DropdownMenu, MultiSelector, Switch, TextInput } from '../../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../../shell/index.ts'
import {
  listParameterUses,
  renameTemplateParameter,
  templateReferenceLabel,
  templateWords,
} from '../../../../templates/index.ts'
import { aimChoice, listChoiceTargets } from '../draft/choices.ts'
import { append, put } from '../draft/edits.ts'
import type { TemplateDraft } from '../draft/parts.ts'
import { ChoiceField } from '../fields/choice-field.tsx'
import { useTemplateEditing } from '../fields/editing-context.ts'
import { Entry, EntryList, Pair } from '../fields/entry.tsx'

/**
 * Stands in for an absent list, as the same array at each render. As `never[]` it fits parameters
 * and choices alike.
 */
const NONE: never[] = []

/** What a template asks whoever makes a novel of it. */
export function Asks({ draft, settled }: { draft: TemplateDraft; settled: TemplateDraft }) {
  const { t } = useTranslation()
  const { change, lead } = useTemplateEditing()
  const { templateParameters: parameters = NONE, choices = NONE } = draft.structure
  // Counted in `settled`, not in the draft being edited, so the figures can differ from what was
  // just typed. A parameter that is not found there gets an empty list below.
  const uses = listParameterUses(settled)
  const addParameter = () => {
    let number = 1
    // Takes the lowest free number, so gaps are filled: beside `variable_1` and `variable_3` the
    // new key is `variable_2`. It has to be free, because texts name the parameter by it and it is
    // the React key of the row.
    while (parameters.some(({ key }) => key === `variable_${number}`)) number++
    const label = t('templates.parameter.numbered', { number })
    const parameter = { key: `variable_${number}`, label, description: '', defaultValue: '' }
    change(append('structure.templateParameters', parameter))
    // `parameters` is still the list from before the edit, so its length is the index of the new
    // item. With two parameters there, the path ends in `.2.label`.
    lead(`structure.templateParameters.${parameters.length}.label`)
  }
  // Each kind starts with only the field it uses: an omittable choice with its default state, a
  // replaceable one with the first parameter, or `undefined` when the template has none.
  const addChoice = (kind: TemplateChoice['kind']) => {
    // The id is random where parameter keys count up, so a new choice does not take over the id of
    // a removed one, which other choices can hold in `dependsOn`. With the dashes replaced, it
    // consists of letters, digits and underscores.
    const choice: TemplateChoice = {
      id: `choice_${crypto.randomUUID().replaceAll('-', '_')}`,
      kind,
      label: t('templates.choice.new'),
      purpose: '',
      question: '',
      targetIds: [],
      dependsOn: [],
      ...(kind === 'omittable' ? { defaultEnabled: true } : { parameterKey: parameters[0]?.key }),
    }
    change(append('structure.choices', choice))
    lead(`structure.choices.${choices.length}.label`)
  }
  return (
    <>
      <EntryList
        title={t('templates.field.parameters')}
        onAdd={parameters.length < TEMPLATE_LIMITS.parameters ? addParameter : undefined}
      >
        {parameters.map((parameter, index) => (
          <Parameter
            key={parameter.key}
            at={`structure.templateParameters.${index}`}
            parameter={parameter}
            uses={(uses.get(parameter.key) ?? []).map(
              ({ path, count }) => `${templateReferenceLabel(path, t)} · ${count}`,
            )}
          />
        ))}
      </EntryList>
      <EntryList
        title={t('templates.field.choices')}
        add={
          <DropdownMenu
            hasChevron={false}
            alignment="end"
            button={{
              variant: 'ghost',
              size: 'sm',
              icon: Plus,
              label: t('assets.workbench.addRow'),
              'aria-label': `${t('assets.workbench.addRow')} · ${t('templates.field.choices')}`,
              isDisabled: choices.length >= TEMPLATE_LIMITS.choices,
              className: '-me-2',
            }}
            items={(['omittable', 'replaceable'] as const).map((kind) => ({
              label: t(`templates.choice.${kind}`),
              onClick: () => addChoice(kind),
            }))}
          />
        }
      >
        {choices.map((choice, index) => (
          <Choice key={choice.id} at={`structure.choices.${index}`} choice={choice} draft={draft} />
        ))}
      </EntryList>
    </>
  )
}

interface ShortTextProps {
  at: string
  label: string
  value: string
  maxLength: number
}

/** Not part of the novel, so it names no variables. */
function ShortText({ at, label, value, maxLength }: ShortTextProps) {
  const { change, faults } = useTemplateEditing()
  const fault = faults.get(at)
  return (
    <div data-at={at}>
      <TextInput
        label={label}
        width="100%"
        value={value}
        maxLength={maxLength}
        autoComplete="off"
        status={fault ? { type: 'error', message: fault } : undefined}
        onChange={(text) => change(put(at, text))}
      />
    </div>
  )
}

interface ParameterProps {
  at: string
  parameter: TemplateParameter
  /**
   * Finished lines, each a place and its count. A line is also its own React key, so no two may be
   * alike.
   */
  uses: readonly string[]
}

function Parameter({ at, parameter: { key, label, description, defaultValue }, uses }: ParameterProps) {
  const { t } = useTranslation()
  const { change, lead } = useTemplateEditing()
  // Holds the name while it is typed. The draft keeps the old key until the button is pressed, so
  // half a name never reaches the texts that use it.
  const [name, setName] = useState(key)
  const [isRefused, setRefused] = useState(false)
  const rename = () => {
    // Carries the outcome out of the edit. This relies on `change` running the function before it
    // returns; if it ran later, a rename would be shown as refused.
    let isRenamed = false
    change((draft) => {
      // Texts elsewhere name the key, so the edit takes the whole draft and not just the one field
      // that `put` would write. `undefined` means the name was refused, and the draft is then
      // handed back as it was.
      const renamed = renameTemplateParameter(draft, key, name.trim())
      isRenamed = renamed !== undefined
      return renamed ?? draft
    })
    setRefused(!isRenamed)
    // The row is keyed by the parameter's key, so a rename mounts a new, closed one in its place.
    // Leading to the key field opens it again, and the author stays where the rename was made.
    if (isRenamed) lead(`${at}.key`)
  }
  return (
    <Entry at={at} title={label || key} note={defaultValue} isPlain>
      <Pair>
        <ShortText at={`${at}.label`} label={t('assets.table.name')} value={label} maxLength={80} />
        <ShortText
          at={`${at}.defaultValue`}
          label={t('templates.field.defaultValue')}
          value={defaultValue}
          maxLength={300}
        />
      </Pair>
      <ShortText
        at={`${at}.description`}
        label={t('templates.field.explanation')}
        value={description}
        maxLength={600}
      />
      <details>
        <summary className="cursor-pointer text-(--color-text-secondary)">
          {t('templates.parameter.uses', { count: uses.length })}
        </summary>
        <div className="mt-2 grid gap-3 @min-[520px]:grid-cols-2">
          <div className="flex items-end gap-2" data-at={`${at}.key`}>
            <TextInput
              size="sm"
              label={t('templates.parameter.key')}
              width="100%"
              value={name}
              maxLength={80}
              autoComplete="off"
              hasSpellCheck={false}
              status={isRefused ? { type: 'error', message: t('templates.parameter.keyRefused') } : undefined}
              onChange={setName}
            />
            <Button
              size="sm"
              label={t('ai.assistant.session.rename')}
              isDisabled={name.trim() === key}
              onClick={rename}
            />
          </div>
          <ul className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {uses.map((use) => (
              <li key={use}>{use}</li>
            ))}
          </ul>
        </div>
      </details>
    </Entry>
  )
}

/**
 * The whole draft is passed in because the things a choice can be aimed at are listed from it.
 */
const Choice = memo(function Choice({
  at,
  choice,
  draft,
}: {
  at: string
  choice: TemplateChoice
  draft: TemplateDraft
}) {
  const { t } = useTranslation()
  const { change, parameters, choices } = useTemplateEditing()
  // A choice that says nothing about `defaultEnabled` counts as on, in the note and in the switch
  // alike. Nothing is written to the draft for that until the switch is used.
  const { id, kind, label, question, purpose, targetIds, dependsOn, defaultEnabled = true } = choice
  // Decides which fields show. An omittable choice has the switch, and a notice while it has no
  // targets; a replaceable one has the parameter to pick. Both have targets, under different
  // labels, and these are changed through `aimChoice`, which takes the choice itself and not a
  // path.
  const isOmittable = kind === 'omittable'
  // A choice is not offered itself to depend on. When it is the only one, the selector is left out
  // altogether.
  const others = choices.filter((other) => other.id !== id)
  return (
    <Entry
      at={at}
      title={label}
      note={[
        t(`templates.choice.${kind}`),
        ...(isOmittable ? [t(defaultEnabled ? 'templates.choice.isOn' : 'templates.choice.isOff')] : []),
      ].join(' · ')}
      isPlain
    >
      <Pair>
        <ShortText at={`${at}.label`} label={t('assets.table.name')} value={label} maxLength={120} />
        <ShortText
          at={`${at}.question`}
          label={t('templates.choice.question')}
          value={question}
          maxLength={600}
        />
      </Pair>
      <ShortText
        at={`${at}.purpose`}
        label={t('templates.choice.purpose')}
        value={purpose}
        maxLength={1200}
      />
      {!isOmittable && (
        <ChoiceField
          at={`${at}.parameterKey`}
          label={t('templates.choice.replaceable')}
          value={choice.parameterKey}
          options={parameters.map((parameter) => ({
            value: parameter.key,
            label: parameter.label || parameter.key,
          }))}
        />
      )}
      <MultiSelector
        label={t(isOmittable ? 'templates.choice.targets' : 'templates.choice.about')}
        width="100%"
        hasSearch
        triggerDisplay="badges"
        maxBadges={6}
        value={targetIds}
        options={listChoiceTargets(draft, choice).map((target) => ({
          value: target.id,
          label: templateWords(target.label, parameters),
        }))}
        onChange={(ids) => change(aimChoice(choice, ids))}
      />
      {others.length > 0 && (
        <MultiSelector
          label={t('templates.choice.dependsOn')}
          width="100%"
          triggerDisplay="badges"
          value={dependsOn}
          options={others.map((other) => ({ value: other.id, label: other.label }))}
          onChange={(ids) => change(put(`${at}.dependsOn`, ids))}
        />
      )}
      {isOmittable && (
        <Switch
          label={t('templates.choice.isOn')}
          value={defaultEnabled}
          onChange={(isOn) => change(put(`${at}.defaultEnabled`, isOn))}
        />
      )}
      {isOmittable && targetIds.length === 0 && (
        <StatusMessage>{t('templates.choice.nothingLeftOut')}</StatusMessage>
      )}
    </Entry>
  )
})
