/*
 * Draws the editing forms for the content of a template draft, with one exported component for
 * each kind. The components read their part of the draft from props and keep no copy in state.
 * They give fields a dotted path, such as structure.plotlinesTemplate.0.name, which names the
 * place of the value in the draft. Lists take their add action from useAdding, which appends
 * through the editing context and then leads to a field of the new entry, while installed skills
 * are added by a handler of their own.
 */
import { Plus } from 'lucide-react'
import { memo } from 'react'
import { ASSET_OWN_TEXTS } from '../../../../../shared/story/index.ts'
import {
  listTemplateAssets,
  SECTION_CATEGORIES,
  SECTION_KINDS,
  TEMPLATE_ASSET_GROUPS,
  TEMPLATE_LIMITS,
  type TemplateAsset,
  type TemplateAssetGroup,
  type TemplateRelationship,
  type TemplateSection,
  type TemplateSkill,
  type TemplateTask,
} from '../../../../../shared/templates/index.ts'
import { DropdownMenu } from '../../../../kit/index.ts'
import { type MessageKey, Selector, useTranslation } from '../../../../shell/index.ts'
import { useSkills } from '../../../../skills/index.ts'
import { assetTextLabelKeys, assetTypeIcons, assetTypeLabelKeys } from '../../../../story/index.ts'
import { templateWords } from '../../../../templates/index.ts'
import { append } from '../draft/edits.ts'
import type { TemplateDraft } from '../draft/parts.ts'
import { ChoiceField, NumberField } from '../fields/choice-field.tsx'
import { useTemplateEditing } from '../fields/editing-context.ts'
import { Entry, EntryList, Pair } from '../fields/entry.tsx'
import { TemplateField } from '../fields/template-field.tsx'

// What a novel gets, kind by kind. Whatever is not shown here, such as the chapters of a volume, stays as it is.

interface KindProps {
  draft: TemplateDraft
}

/** Adds an item to a list and leads its author to the first field of it. */
function useAdding() {
  const { change, lead } = useTemplateEditing()
  // Returns a handler, or undefined once the list has reached its limit, so callers can use the
  // missing handler as the sign that nothing more fits. A list that is not there yet counts as
  // length 0.
  return (list: string, items: readonly object[] | undefined, limit: number, item: object, field: string) =>
    (items?.length ?? 0) >= limit
      ? undefined
      : () => {
          // The new id comes before the spread, so an id inside the item would replace it. The
          // items passed in this module carry none, and the fresh id later serves as the React key
          // of the entry.
          change(append(list, { id: crypto.randomUUID(), ...item }))
          // The length is from the render before the change, which makes it the index of the
          // appended item: with two entries present, the path is list.2 followed by the field.
          // This relies on append putting the item last.
          lead(`${list}.${items?.length ?? 0}.${field}`)
        }
}

/**
 * The use cases are an array in the draft but are edited as one text with a line for each, hence
 * the join on line breaks together with isList.
 */
export function About({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  return (
    <div className="flex flex-col gap-3">
      <TemplateField
        at="structure.summary"
        label={t('templates.field.summary')}
        value={structure.summary}
        isMultiline
      />
      <TemplateField
        at="structure.useCases"
        label={t('templates.field.useCases')}
        value={structure.useCases.join('\n')}
        isMultiline
        isList
      />
    </div>
  )
}

export function Rules({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  // A template may have no rules yet. The fields are then still shown, empty, and their paths
  // point into structure.rulesTemplate although the draft holds no such object.
  const { content, pov, guidelines = [] } = structure.rulesTemplate ?? {}
  const at = 'structure.rulesTemplate'
  return (
    <div className="flex flex-col gap-3">
      <TemplateField at={`${at}.content`} label={t('novel.settings.nav.rules')} value={content} isMultiline />
      <TemplateField at={`${at}.pov`} label={t('editor.pov.label')} value={pov} />
      <TemplateField
        at={`${at}.guidelines`}
        label={t('templates.field.guidelines')}
        value={guidelines.join('\n')}
        isMultiline
        isList
      />
    </div>
  )
}

/**
 * Pairs of a property name and its label, in the order in which the texts appear.
 */
type TextFields = readonly (readonly [field: string, labelKey: MessageKey])[]

/** Long texts, one below the other. */
function Texts({ at, item, fields }: { at: string; item: object; fields: TextFields }) {
  const { t } = useTranslation()
  // The item is typed as a plain object and cast here, so the compiler does not check that the
  // names in fields exist on it. They must name string properties; one that is not set passes
  // undefined as the value.
  return fields.map(([field, labelKey]) => (
    <TemplateField
      key={field}
      at={`${at}.${field}`}
      label={t(labelKey)}
      value={(item as Record<string, string | undefined>)[field]}
      isMultiline
    />
  ))
}

/**
 * The names are both the last part of the field path and the property read from the plotline, so a
 * renamed property must be renamed here too.
 */
const PLOTLINE_TEXTS: TextFields = [
  ['intentSummary', 'templates.field.intent'],
  ['opposition', 'templates.field.opposition'],
  ['escalation', 'ai.assistant.plan.escalation'],
  ['payoff', 'templates.field.payoff'],
]

export function Plotlines({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  const adding = useAdding()
  // Stays undefined when the template has no plotlines. Both the limit check and the optional map
  // below accept that, so an empty list with its add action is shown.
  const { plotlinesTemplate: items } = structure
  const list = 'structure.plotlinesTemplate'
  return (
    <EntryList
      title={t('novel.outline.plotlines')}
      onAdd={adding(list, items, TEMPLATE_LIMITS.plotlines, { name: '', type: 'main' }, 'name')}
    >
      {items?.map((item, index) => {
        // The path goes by position while the React key goes by id. When the first plotline is
        // removed, the second keeps its mounted entry, but its path changes from index 1 to index
        // 0.
        const at = `${list}.${index}`
        return (
          <Entry
            key={item.id}
            at={at}
            title={item.name}
            note={item.type && t(`templates.plotline.${item.type}`)}
          >
            <Pair>
              <TemplateField at={`${at}.name`} label={t('assets.table.name')} value={item.name} />
              <ChoiceField
                at={`${at}.type`}
                label={t('assets.workbench.typeLabel')}
                value={item.type ?? 'main'}
                options={(['main', 'sub', 'dark'] as const).map((type) => ({
                  value: type,
                  label: t(`templates.plotline.${type}`),
                }))}
              />
            </Pair>
            <Texts at={at} item={item} fields={PLOTLINE_TEXTS} />
          </Entry>
        )
      })}
    </EntryList>
  )
}

/**
 * Gives one or two fields. The description comes first for every type; a type with an entry in
 * ASSET_OWN_TEXTS adds the property named there, with the label looked up by that same name.
 */
function assetTexts(type: TemplateAsset['type']): TextFields {
  const own = ASSET_OWN_TEXTS[type]
  return [
    ['description', 'assets.detail.coreSetting'],
    ...(own ? [[own, assetTextLabelKeys[own]] as const] : []),
  ]
}

export function Assets({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  const adding = useAdding()
  // Object.entries widens the keys to string, and the cast restores the group names that the paths
  // and label lookups need.
  const groups = Object.entries(TEMPLATE_ASSET_GROUPS) as [
    TemplateAssetGroup,
    (typeof TEMPLATE_ASSET_GROUPS)[TemplateAssetGroup],
  ][]
  const title = t('assets.workspace')
  return (
    <EntryList
      title={title}
      add={
        <DropdownMenu
          hasChevron={false}
          alignment="end"
          button={{
            variant: 'ghost',
            size: 'sm',
            icon: Plus,
            label: t('assets.workbench.addRow'),
            'aria-label': `${t('assets.workbench.addRow')} · ${title}`,
            className: '-me-2',
          }}
          items={groups.map(([group, { type, max }]) => {
            // Runs once for each group, with that group's own limit. This is a plain function
            // call, not a hook, so it may stand inside a loop; the hook itself ran once above. A
            // full group yields undefined, which disables its menu item while the other groups
            // stay open.
            const add = adding(
              `structure.assetTemplates.${group}`,
              structure.assetTemplates?.[group],
              max,
              { type, name: '' },
              'name',
            )
            return {
              label: t(assetTypeLabelKeys[type]),
              icon: assetTypeIcons[type],
              isDisabled: !add,
              onClick: add,
            }
          })}
        />
      }
    >
      {listTemplateAssets(structure).map(({ asset, group, index }) => (
        <Asset key={asset.id} asset={asset} at={`structure.assetTemplates.${group}.${index}`} />
      ))}
    </EntryList>
  )
}

/**
 * Memoised on the asset object and its path. The path is a string and compares by value, whereas
 * the asset compares by reference, so an edit spares the other assets only as long as it keeps
 * their objects.
 */
const Asset = memo(function Asset({ asset, at }: { asset: TemplateAsset; at: string }) {
  const { t } = useTranslation()
  return (
    <Entry at={at} title={asset.name} note={t(assetTypeLabelKeys[asset.type])}>
      <Pair>
        <TemplateField at={`${at}.name`} label={t('assets.table.name')} value={asset.name} />
        <TemplateField at={`${at}.role`} label={t('templates.field.role')} value={asset.role} />
      </Pair>
      <Texts at={at} item={asset} fields={assetTexts(asset.type)} />
    </Entry>
  )
})

export function Relationships({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  const { parameters } = useTemplateEditing()
  const adding = useAdding()
  const { relationshipsTemplate: items } = structure
  const list = 'structure.relationshipsTemplate'
  // The same list serves as the options of both ends and as the source of the entry titles. Assets
  // without an id are left out, because a relationship refers to its ends by id. A name that comes
  // out as empty words is shown as '…' so that the option still has a label.
  const assets = listTemplateAssets(structure).flatMap(({ asset: { id, name, type } }) =>
    id === undefined
      ? []
      : {
          value: id,
          label: templateWords(name, parameters) || '…',
          description: t(assetTypeLabelKeys[type]),
        },
  )
  // An id that matches no listed asset reads as '…'. A relationship from such an id to an asset
  // named Mira is titled '… — Mira'.
  const nameOf = (id: string) => assets.find(({ value }) => value === id)?.label ?? '…'
  // The handler is passed on only when at least two assets are listed, since a relationship needs
  // two ends. Existing relationships remain editable with fewer.
  const add = adding(list, items, TEMPLATE_LIMITS.relationships, { from: '', to: '', label: '' }, 'from')
  return (
    <EntryList title={t('assets.detail.relatedAssets')} onAdd={assets.length > 1 ? add : undefined}>
      {items?.map((item: TemplateRelationship, index) => {
        const at = `${list}.${index}`
        return (
          <Entry key={item.id} at={at} title={`${nameOf(item.from)} — ${nameOf(item.to)}`}>
            <Pair>
              <ChoiceField
                at={`${at}.from`}
                label={t('templates.field.from')}
                value={item.from}
                options={assets}
              />
              <ChoiceField at={`${at}.to`} label={t('templates.field.to')} value={item.to} options={assets} />
            </Pair>
            <TemplateField
              at={`${at}.label`}
              label={t('assets.detail.relatedAssets')}
              value={item.label}
              isMultiline
            />
          </Entry>
        )
      })}
    </EntryList>
  )
}

const VOLUME_TEXTS: TextFields = [
  ['summary', 'templates.field.summary'],
  ['coreConflict', 'ai.assistant.plan.conflict'],
  ['keyClimax', 'templates.field.climax'],
]

export function Volumes({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  const adding = useAdding()
  const { volumesOutlineTemplate: items } = structure
  const list = 'structure.volumesOutlineTemplate'
  // One above the highest number in use, not the count plus one: volumes 1 and 4 lead to 5. The 0
  // covers a template without volumes, where Math.max would otherwise give -Infinity; the first
  // volume thus gets 1.
  const volumeNumber = Math.max(0, ...(items ?? []).map((item) => item.volumeNumber)) + 1
  return (
    <EntryList
      title={t('trash.volumes')}
      onAdd={adding(list, items, TEMPLATE_LIMITS.volumes, { volumeNumber, title: '' }, 'title')}
    >
      {items?.map((item, index) => {
        const at = `${list}.${index}`
        // Used for the note alone, which is left out at 0.
        const chapters = item.chapters?.length ?? 0
        return (
          <Entry
            key={item.id}
            at={at}
            title={item.title}
            note={chapters > 0 ? `${t('templates.field.chapters')} · ${chapters}` : undefined}
          >
            <TemplateField at={`${at}.title`} label={t('templates.field.title')} value={item.title} />
            <Pair>
              <NumberField
                at={`${at}.volumeNumber`}
                label={t('templates.field.number')}
                value={item.volumeNumber}
                min={1}
              />
              <NumberField
                at={`${at}.targetWordCount`}
                label={t('templates.field.length')}
                value={item.targetWordCount}
                min={1}
                canBeEmpty
              />
            </Pair>
            <Texts at={at} item={item} fields={VOLUME_TEXTS} />
          </Entry>
        )
      })}
    </EntryList>
  )
}

/**
 * A task can point to one of the template's sections. It stores the section's id, not its
 * position, so reordering sections does not change the link. Without sections the choice is not
 * drawn, but a sectionId already in the task is left untouched.
 */
export function Tasks({ draft: { structure, sections } }: KindProps) {
  const { t } = useTranslation()
  const { parameters } = useTemplateEditing()
  const adding = useAdding()
  const { tasksTemplate: items } = structure
  const list = 'structure.tasksTemplate'
  return (
    <EntryList
      title={t('novel.tasks.title')}
      onAdd={adding(list, items, TEMPLATE_LIMITS.tasks, { title: '', goal: '' }, 'title')}
    >
      {items?.map((item: TemplateTask, index) => {
        const at = `${list}.${index}`
        return (
          <Entry key={item.id} at={at} title={item.title}>
            <TemplateField at={`${at}.title`} label={t('templates.field.title')} value={item.title} />
            <TemplateField
              at={`${at}.goal`}
              label={t('templates.field.goal')}
              value={item.goal}
              isMultiline
            />
            {sections.length > 0 && (
              <ChoiceField
                at={`${at}.sectionId`}
                label={t('templates.field.sections')}
                value={item.sectionId}
                none={t('templates.field.none')}
                options={sections.map(({ id, title }) => ({
                  value: id,
                  label: templateWords(title, parameters),
                }))}
              />
            )}
          </Entry>
        )
      })}
    </EntryList>
  )
}

/** One may have been removed from the middle. */
function freeSkillName(items: readonly TemplateSkill[]): string {
  // Starts at the count plus one and moves up past names in use. If skill-1 is removed from
  // skill-1, skill-2 and skill-3, two remain, so the search starts at skill-3, finds it taken and
  // returns skill-4.
  let number = items.length + 1
  while (items.some(({ name }) => name === `skill-${number}`)) number++
  return `skill-${number}`
}

/**
 * Offers two ways to add a skill: a blank one written in the template, or one picked from the
 * installed skills. The picker lists bindable skills only and disables those whose id is already
 * the skillId of an entry.
 */
export function Skills({ draft: { structure } }: KindProps) {
  const { t } = useTranslation()
  const { change } = useTemplateEditing()
  const adding = useAdding()
  // Until the skills are available the list is empty, and the picker has no options.
  const { value: installed = [] } = useSkills()
  const { skillsTemplate: items = [] } = structure
  const list = 'structure.skillsTemplate'
  // The picker does not go through useAdding, and its handler does not check the limit. Disabling
  // the picker at this point is what keeps it from adding beyond the limit.
  const isFull = items.length >= TEMPLATE_LIMITS.skills
  // The picker's value is fixed to an empty string, so a choice acts as a command and is not held
  // there. A null or unknown id changes nothing.
  const use = (id: string | null) => {
    const skill = installed.find((one) => one.id === id)
    if (!skill) return
    const { name, displayName, description, category } = skill
    // Copies the descriptive fields into the template and records the source in skillId; the entry
    // has an id of its own besides. The display name falls back to the name, and category is left
    // out altogether when it is not set. No body is copied.
    change(
      append(list, {
        id: crypto.randomUUID(),
        skillId: skill.id,
        name,
        displayName: displayName || name,
        description,
        ...(category && { category }),
      }),
    )
  }
  return (
    <EntryList
      title={t('nav.skills')}
      onAdd={adding(
        list,
        items,
        TEMPLATE_LIMITS.skills,
        { name: freeSkillName(items), displayName: '' },
        'displayName',
      )}
    >
      {items.map((item, index) => (
        <Skill key={item.id} at={`${list}.${index}`} item={item} />
      ))}
      <li className="border-t border-(--color-border) pt-3">
        <Selector
          label={t('templates.skill.installed')}
          width="100%"
          hasSearch
          value=""
          placeholder={t('templates.skill.choose')}
          isDisabled={isFull}
          options={installed
            .filter(({ bindable }) => bindable)
            .map(({ id, name, displayName, description }) => ({
              value: id,
              label: displayName || name,
              description,
              disabled: items.some(({ skillId }) => skillId === id),
            }))}
          onChange={use}
        />
      </li>
    </EntryList>
  )
}

/**
 * What can be edited depends on skillId. An entry tied to an installed skill shows a note in place
 * of the category and body fields; an entry without one shows both.
 */
function Skill({ at, item }: { at: string; item: TemplateSkill }) {
  const { t } = useTranslation()
  // The choice offers 'style', and also the current category when that is a different one. A skill
  // with category 'research' thus gets two options and its value stays selectable; without a
  // category, the none option applies.
  const { category } = item
  return (
    <Entry at={at} title={item.displayName || item.name}>
      <Pair>
        <TemplateField
          at={`${at}.displayName`}
          label={t('settings.skills.editor.displayName')}
          value={item.displayName}
        />
        <TemplateField at={`${at}.name`} label={t('settings.skills.editor.name')} value={item.name} />
      </Pair>
      <TemplateField
        at={`${at}.description`}
        label={t('settings.skills.editor.description')}
        value={item.description}
        isMultiline
      />
      {item.skillId ? (
        <p className="text-(--color-text-secondary)">{t('templates.skill.isInstalled')}</p>
      ) : (
        <>
          <ChoiceField
            at={`${at}.category`}
            label={t('assets.workbench.typeLabel')}
            value={category}
            none={t('templates.skill.workflow')}
            options={[
              { value: 'style', label: t('novel.settings.skills.styleTag') },
              ...(category && category !== 'style' ? [{ value: category, label: category }] : []),
            ]}
          />
          <TemplateField
            at={`${at}.bodyTemplate`}
            label={t('templates.field.content')}
            value={item.bodyTemplate}
            isMultiline
          />
        </>
      )}
    </Entry>
  )
}

export function Methods({ draft: { sections } }: KindProps) {
  const { t } = useTranslation()
  const adding = useAdding()
  // Starting values for a new section. useAdding takes any object, so the compiler does not
  // compare these with TemplateSection; kind and category must be kept in step with the shared
  // lists by hand.
  const blank = { kind: 'method', category: 'other', title: '', content: '' }
  return (
    <EntryList
      title={t('templates.field.sections')}
      onAdd={adding('sections', sections, TEMPLATE_LIMITS.sections, blank, 'title')}
    >
      {sections.map((section, index) => (
        <Method key={section.id} at={`sections.${index}`} section={section} />
      ))}
    </EntryList>
  )
}

/**
 * Memoised like Asset above: a section is drawn again when its object or its path changes, and
 * removing an earlier section changes the path.
 */
const Method = memo(function Method({ at, section }: { at: string; section: TemplateSection }) {
  const { t } = useTranslation()
  // Kinds, categories and weights all take their labels from the templates.section prefix, so a
  // new value in any of the three lists needs a message there. Only mechanismRole can be set to
  // none.
  const { kind, category, title, content, mechanismRole } = section
  return (
    <Entry at={at} title={title} note={t(`templates.section.${kind}`)}>
      <TemplateField at={`${at}.title`} label={t('templates.field.title')} value={title} />
      <TemplateField at={`${at}.content`} label={t('templates.field.content')} value={content} isMultiline />
      <div className="grid gap-3 @min-[520px]:grid-cols-3">
        <ChoiceField
          at={`${at}.kind`}
          label={t('assets.workbench.typeLabel')}
          value={kind}
          options={SECTION_KINDS.map((value) => ({ value, label: t(`templates.section.${value}`) }))}
        />
        <ChoiceField
          at={`${at}.category`}
          label={t('templates.section.about')}
          value={category}
          options={SECTION_CATEGORIES.map((value) => ({ value, label: t(`templates.section.${value}`) }))}
        />
        <ChoiceField
          at={`${at}.mechanismRole`}
          label={t('templates.section.weight')}
          value={mechanismRole}
          none={t('templates.field.none')}
          options={(['core', 'supporting'] as const).map((value) => ({
            value,
            label: t(`templates.section.${value}`),
          }))}
        />
      </div>
    </Entry>
  )
})
