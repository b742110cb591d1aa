import type { LintConfigSnapshot } from '../requests.ts'
import { authorWords } from '../words/author-words.ts'
import { loadBannedLexiconRules } from '../words/platform-words.ts'
import type { LintConfig } from './types.ts'

/** What the prose is checked by. Platforms list Chinese words alone; those of the author count in any language. */
export function createLintEngine(snapshot: LintConfigSnapshot): { config: LintConfig } {
  const { sensitivity, language, genre, suppressions } = snapshot
  const lists = [
    authorWords('phrasing.avoid', snapshot.wordsToAvoid),
    authorWords('compliance.banned', snapshot.customBannedWords),
  ]
  const lexicons = [
    ...(language === 'zh-CN' ? loadBannedLexiconRules(snapshot.bannedLexicon.selection) : []),
    ...lists.filter((rule) => rule !== undefined),
  ]
  return { config: { sensitivity, language, genre, suppressions, lexicons } }
}
