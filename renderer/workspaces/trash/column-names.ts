import type { MessageKey } from '../../shell/index.ts'

const NAMES: Partial<Record<string, MessageKey>> = {
  title: 'trash.text.name',
  name: 'trash.text.name',
  display_name: 'trash.text.name',
  display_name_en: 'trash.text.name',
  description: 'trash.text.description',
  description_en: 'trash.text.description',
  outline_summary: 'trash.text.outline',
  summary: 'trash.text.outline',
  author_note: 'editor.platformCopy.authorNote',
  writing_resume_note: 'product.resume.title',
  tags_json: 'trash.text.tags',
  core_setting: 'assets.detail.coreSetting',
  supplementary_settings: 'assets.detail.supplementarySettings',
  taboos: 'assets.form.taboosLabel',
  travel_notes: 'assets.form.travelNotesLabel',
  canonical_detail: 'assets.story.canonicalDetail',
}

/** What the author calls a text of a row, by its column. */
export const nameOfColumn = (column: string): MessageKey => NAMES[column] ?? 'trash.text.other'
