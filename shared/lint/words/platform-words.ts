import type { LexiconRule, LintSeverity } from '../engine/types.ts'
import {
  BANNED_CATEGORIES,
  BANNED_LEVELS,
  type BannedCategory,
  type BannedLevel,
  type BannedLexiconSelection,
} from './platform-groups.ts'

/** One file for each group, "kind.level.txt", with a word in each line. */
const FILES = import.meta.glob<string>('./platform/*.txt', { query: '?raw', import: 'default', eager: true })

/** The words of one group, in the order of its file. */
export const platformWordsOf = (category: BannedCategory, level: BannedLevel): string[] =>
  FILES[`./platform/${category}.${level}.txt`]?.split('\n').filter(Boolean) ?? []

/** The shipped lists are a beginning, and platforms object to more than they know. */
export const isBannedLexiconSeedOnly = (): boolean => true

const SEVERITIES: Record<BannedLevel, LintSeverity> = { high: 'danger', general: 'warning' }

const RULE_CACHE_LIMIT = 16
/** Shared, and so are the matchers that were made for them: nobody changes a rule. */
const rulesBySelection = new Map<string, readonly LexiconRule[]>()

/** One rule for each level of which anything is on. */
export function loadBannedLexiconRules(selection: BannedLexiconSelection): readonly LexiconRule[] {
  const key = BANNED_LEVELS.map((level) =>
    BANNED_CATEGORIES.filter((category) => selection[category]?.[level]).join(),
  ).join(';')
  const known = rulesBySelection.get(key)
  if (known) return known
  const rules = BANNED_LEVELS.flatMap((level) => buildRule(level, selection) ?? [])
  const [oldest] = rulesBySelection.keys()
  if (oldest !== undefined && rulesBySelection.size >= RULE_CACHE_LIMIT) rulesBySelection.delete(oldest)
  rulesBySelection.set(key, rules)
  return rules
}

function buildRule(level: BannedLevel, selection: BannedLexiconSelection): LexiconRule | undefined {
  const groups = BANNED_CATEGORIES.filter((category) => selection[category]?.[level])
    .map((category) => ({
      id: `platform.${category}`,
      // Muting takes a whole level.
      category: `compliance.${level}`,
      messageKey: `textLint.platformGroup.${category}`,
      terms: platformWordsOf(category, level),
    }))
    .filter(({ terms }) => terms.length > 0)
  if (groups.length === 0) return undefined
  return {
    kind: 'lexicon',
    id: `platform.${level}`,
    tier: 'low',
    severity: SEVERITIES[level],
    mode: 'each',
    areWords: true,
    groups,
    thresholds: {},
    gates: {},
  }
}
