import type { NarrativeLanguage } from '../runtime/index.ts'

/** What stands behind a word to explain it. */
export const inBrackets = (language: NarrativeLanguage, text: string): string =>
  language === 'zh-CN' ? `（${text}）` : ` (${text})`
