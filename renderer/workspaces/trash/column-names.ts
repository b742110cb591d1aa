import { columnOfDetail } from '../../../shared/story/index.ts'
import type { NamedRow } from '../../../shared/sync/conflicts.ts'
import type { MessageKey, Translate } from '../../shell/index.ts'
import { assetTextLabelKeys } from '../../story/index.ts'

const NAMES: Partial<Record<string, MessageKey>> = {
  ...Object.fromEntries(
    Object.entries(assetTextLabelKeys).map(([field, key]) => [columnOfDetail(field), key]),
  ),
  title: 'trash.text.name',
  name: 'trash.text.name',
  display_name: 'trash.text.name',
  description: 'trash.text.description',
  story_eras_json: 'assets.story.eraLabel',
  banned_lexicon_config: 'textLint.category.banned',
  outline_summary: 'trash.text.outline',
  summary: 'trash.text.summary',
  plain_text: 'trash.text.prose',
  author_note: 'editor.platformCopy.authorNote',
  writing_resume_note: 'product.resume.title',
  goal: 'trash.text.goal',
  tags_json: 'trash.text.tags',
  core_setting: 'assets.detail.coreSetting',
  supplementary_settings: 'assets.detail.supplementarySettings',
  metadata_json: 'trash.text.details',
  voice_style: 'trash.text.voice',
  role: 'trash.text.role',
  link_role: 'trash.text.role',
  relation_type: 'assets.relations.relationName',
  note: 'assets.timeline.order.note',
  facet: 'trash.text.facet',
  value: 'trash.text.state',
  new_current_state: 'trash.text.state',
  meaning: 'trash.text.meaning',
  intent_summary: 'assets.plotlines.intent',
  agent_guidance: 'assets.plotlines.guidance',
}

/** What the author calls a text of a row, by its column. What stands alone in its row is just a text. */
export function nameOfColumn(column: string, t: Translate): string {
  const isEnglish = column.endsWith('_en')
  const name = t(NAMES[isEnglish ? column.slice(0, -3) : column] ?? 'trash.text.other')
  return isEnglish ? t('trash.text.english', { name }) : name
}

/** What the author calls a row, and the part of it that tells it from others of that name. */
export function nameOfRow(
  { title, part }: NamedRow,
  t: Translate,
): { name: string; part: string | undefined } {
  if (part === 'project_instructions') return { name: t('novel.settings.nav.rules'), part: undefined }
  return { name: title, part: part === null ? undefined : nameOfColumn(part, t) }
}

/** What stands in a single line: two of them joined would be no name any more. */
export const isOneLine = (column: string): boolean =>
  /^(title|name|display_name|facet|value|role|link_role|relation_type|occurred_at_text)(_en)?$/.test(column)
