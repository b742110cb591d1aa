/*
 * Turns a path of property names and list positions inside a template into one translated line,
 * its steps joined by ' › '. Steps that merely group others drop out, numbers become positions,
 * asset groups take the label of their asset type, and the other names are looked up in one table.
 * A name the table lacks is shown as it stands, so an unknown property still leaves a readable
 * trail.
 */
import { TEMPLATE_ASSET_GROUPS, type TemplateAssetGroup } from '../../shared/templates/index.ts'
import type { MessageKey, Translate } from '../shell/index.ts'
import { assetTextLabelKeys, assetTypeLabelKeys } from '../story/index.ts'

/**
 * The asset labels are spread first, so an entry written out below wins over one of the same key
 * there.
 */
const FIELDS: Partial<Record<string, MessageKey>> = {
  ...assetTextLabelKeys,
  title: 'templates.field.title',
  summary: 'templates.field.summary',
  useCases: 'templates.field.useCases',
  sections: 'templates.field.sections',
  phases: 'templates.field.beats',
  beats: 'templates.field.beats',
  templateParameters: 'templates.field.parameters',
  choices: 'templates.field.choices',
  rulesTemplate: 'novel.settings.nav.rules',
  volumesOutlineTemplate: 'editor.chapter.volumeLabel',
  plotlinesTemplate: 'novel.outline.plotlines',
  relationshipsTemplate: 'assets.detail.relatedAssets',
  tasksTemplate: 'novel.tasks.title',
  skillsTemplate: 'nav.skills',
  chapters: 'templates.field.chapters',
  content: 'templates.field.content',
  bodyTemplate: 'templates.field.content',
  name: 'assets.table.name',
  displayName: 'assets.table.name',
  label: 'assets.table.name',
  description: 'assets.detail.coreSetting',
  defaultValue: 'templates.field.defaultValue',
  role: 'templates.field.role',
  importance: 'assets.table.importance',
  pov: 'editor.pov.label',
  intentSummary: 'templates.field.intent',
  opposition: 'templates.field.opposition',
  escalation: 'ai.assistant.plan.escalation',
  payoff: 'templates.field.payoff',
  coreConflict: 'ai.assistant.plan.conflict',
  keyClimax: 'templates.field.climax',
  goal: 'templates.field.goal',
}

/** They only hold others together. */
const SILENT = new Set<string | number>(['structure', 'assetTemplates', 'guidelines'])

/** Where in a template something stands, as its author would say it. */
export const templateReferenceLabel = (path: readonly (string | number)[], t: Translate): string =>
  path
    .filter((step) => !SILENT.has(step))
    .map((step) => {
      // Paths count from zero, readers from one: index 0 is shown as #1.
      if (typeof step === 'number') return `#${step + 1}`
      // Asked before FIELDS, so a name that is in both gets the label of the asset type.
      if (Object.hasOwn(TEMPLATE_ASSET_GROUPS, step))
        return t(assetTypeLabelKeys[TEMPLATE_ASSET_GROUPS[step as TemplateAssetGroup].type])
      const key = FIELDS[step]
      return key ? t(key) : step
    })
    .join(' › ')
