import type { MessageKey } from '../i18n/translate.ts'

/** What each kind of hint is called, wherever a page names one. */
const LABELS: Partial<Record<string, MessageKey>> = {
  'phrasing.cliche': 'textLint.category.cliche',
  'phrasing.expository': 'textLint.category.expository',
  'phrasing.repetition': 'textLint.category.repetition',
  'phrasing.modifiers': 'textLint.category.modifiers',
  'phrasing.ending': 'textLint.category.ending',
  'phrasing.avoid': 'textLint.category.avoid',
  'compliance.high': 'textLint.category.high',
  'compliance.general': 'textLint.category.general',
  'compliance.banned': 'textLint.category.banned',
}

/** Undefined for a kind that a newer program has made. */
export const lintCategoryLabelKey = (category: string): MessageKey | undefined => LABELS[category]

/** Whether a hint is about a word that must not be there, rather than one that could be better. */
export const isComplianceCategory = (category: string): boolean => category.startsWith('compliance.')
