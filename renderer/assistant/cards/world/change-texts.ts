/*
 * Finds the words for a change: its title, the names of its fields and the way their values read.
 * changeOf takes the change out of a call, and changeTitleKey words it by action and outcome.
 * Titles and labels come back as message keys for the caller to translate. fieldValue translates
 * for itself, because some values are signs of the program and others are text that has to pass
 * unaltered.
 */
import type { ChangedThing, ChangedFieldName, WorldChange } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { ASSET_OWN_TEXTS, type AssetImportance, type AssetType } from '../../../../shared/story/index.ts'
import {
  genreOptions,
  type MessageKey,
  PROJECT_LANGUAGE_OPTIONS,
  type Translate,
} from '../../../shell/index.ts'
import { SKILL_TARGET_KEYS } from '../../../skills/index.ts'
import { assetImportanceKeys, assetTextLabelKeys } from '../../../story/index.ts'
import { targetOf } from '../approval/target.ts'

export type ChangeOutcome = 'proposed' | 'done' | 'refused' | 'failed'

/**
 * The satisfies clause demands all four outcomes for each action and a real message key in each
 * place. Where refusal and failure need no different words they share a key, as under create and
 * delete; a proposal keeps one title unless it fails.
 */
const TITLES = {
  create: {
    proposed: 'ai.assistant.change.create',
    done: 'ai.assistant.change.created',
    refused: 'ai.assistant.change.notCreated',
    failed: 'ai.assistant.change.notCreated',
  },
  update: {
    proposed: 'ai.assistant.document.change',
    done: 'ai.assistant.document.changed',
    refused: 'ai.assistant.document.refused',
    failed: 'ai.assistant.document.failed',
  },
  delete: {
    proposed: 'ai.assistant.change.delete',
    done: 'ai.assistant.change.deleted',
    refused: 'ai.assistant.change.notDeleted',
    failed: 'ai.assistant.change.notDeleted',
  },
  propose: {
    proposed: 'ai.assistant.change.propose',
    done: 'ai.assistant.change.propose',
    refused: 'ai.assistant.change.propose',
    failed: 'ai.assistant.change.notCreated',
  },
} as const satisfies Record<WorldChange['action'], Record<ChangeOutcome, MessageKey>>

/** What is not one of many things in a novel is not "added". */
const MADE: Partial<Record<ChangedThing['kind'], MessageKey>> = {
  novel: 'ai.assistant.change.newNovel',
  memory: 'ai.assistant.change.remember',
  skill: 'ai.assistant.change.newSkill',
}

/**
 * Words of its own from MADE are used just for a creation that is proposed or done. A new novel is
 * titled by MADE.novel, but once refused it takes the general notCreated text.
 */
export function changeTitleKey({ action, things }: WorldChange, outcome: ChangeOutcome): MessageKey {
  const isMade = action === 'create' && (outcome === 'proposed' || outcome === 'done')
  // The first thing speaks for the whole change. With no things, or a kind that MADE does not
  // list, this is empty and the title comes from TITLES.
  const own = isMade && things[0] && MADE[things[0].kind]
  return own || TITLES[action][outcome]
}

/** What a call changes, as its author was asked, or as it was written unasked. */
export function changeOf({ interaction, resultPreview }: ToolItem): WorldChange | undefined {
  // What the author was asked goes before what the result says. An interaction of another kind, or
  // an approval whose target has no change, leaves it to the result.
  const asked = interaction?.kind === 'approval' ? targetOf(interaction).change : undefined
  return asked ?? (parsedRecord(resultPreview).change as WorldChange | undefined)
}

/**
 * The two names left out have labels that depend on the kind of thing, which fieldLabelKey works
 * out. Any other field name must have an entry or this does not compile. Entries written out here
 * win over those of the same name spread in above them.
 */
const FIELD_LABELS: Record<Exclude<ChangedFieldName, 'detail' | 'description'>, MessageKey> = {
  ...assetTextLabelKeys,
  name: 'assets.table.name',
  aliases: 'assets.workbench.aliasesLabel',
  genre: 'dashboard.createNovel.genreLabel',
  language: 'dashboard.createNovel.languageLabel',
  words: 'dashboard.createNovel.wordCountLabel',
  setting: 'assets.detail.coreSetting',
  notes: 'assets.detail.supplementarySettings',
  tags: 'assets.workbench.tagsLabel',
  importance: 'assets.table.importance',
  relation: 'assets.relations.relationName',
  intent: 'ai.assistant.change.field.intent',
  priority: 'ai.assistant.change.field.priority',
  source: 'ai.assistant.change.field.source',
  meaning: 'ai.assistant.change.field.meaning',
  outline: 'ai.assistant.artifact.outlineTitle',
  story: 'ai.assistant.document.kind.storyRecord',
  viewpoint: 'editor.pov.label',
  volume: 'editor.chapter.volumeLabel',
  content: 'ai.assistant.change.field.content',
  body: 'ai.assistant.document.kind.skill',
  skills: 'ai.assistant.change.field.skills',
  command: 'settings.skills.activationManualBadge',
  agents: 'settings.skills.detailTargets',
  holdsFrom: 'ai.assistant.change.field.holdsFrom',
}

/**
 * Settles the labels that depend on the kind first, then looks up the plain ones in FIELD_LABELS,
 * and is left with description at the end.
 */
export function fieldLabelKey(kind: ChangedThing['kind'] | undefined, field: ChangedFieldName): MessageKey {
  if (field === 'detail') {
    // For an asset, detail goes by the name of the text that its type owns. The cast lets any kind
    // be looked up; one without an entry, or no kind at all, gets the label of a relation's
    // description.
    const own = ASSET_OWN_TEXTS[kind as AssetType]
    return own ? FIELD_LABELS[own] : 'assets.form.relationDescriptionLabel'
  }
  // Has to precede the general lookup, which would give the body of a reference the label meant
  // for that of a skill.
  if (kind === 'skill-reference' && field === 'body') return 'ai.assistant.document.kind.skillReference'
  // With detail returned above and description held back here, the field is known to be a key of
  // FIELD_LABELS.
  if (field !== 'description') return FIELD_LABELS[field]
  if (kind === 'novel') return 'ai.assistant.document.kind.overview'
  return kind === 'skill' || kind === 'skill-reference'
    ? 'ai.assistant.change.field.whenUsed'
    : 'assets.form.relationDescriptionLabel'
}

/** Values that the program knows by signs of its own stand there as its pages call them. */
export function fieldValue(t: Translate, field: ChangedFieldName, value: string): string {
  if (field === 'genre') {
    // A genre that is not among the options is shown as it was written.
    const key = genreOptions.find((option) => option.value === value)?.labelKey
    return key ? t(key) : value
  }
  if (field === 'agents') {
    // The value lists its agents with commas and no spaces. The order is that of
    // SKILL_TARGET_KEYS, and unknown names drop out: if the keys run a, b, then "b,x,a" reads as
    // the labels of a and b.
    const served = SKILL_TARGET_KEYS.filter(([agent]) => value.split(',').includes(agent))
    return served.map(([, key]) => t(key)).join(t('settings.skills.listSeparator'))
  }
  if (field === 'language')
    return PROJECT_LANGUAGE_OPTIONS.find((known) => known.value === value)?.label ?? value
  // The value comes as text, so "2" is looked up as 2. Text that is no number becomes NaN and
  // finds no key, and then, as for all remaining fields, the value is returned unchanged.
  const importance = field === 'importance' && assetImportanceKeys[Number(value) as AssetImportance]
  return importance ? t(importance) : value
}
