/*
 * Tells by sensitivity whether a rule takes part, and gives its limits after sensitivity and genre
 * have moved them.
 */
import type { LintSensitivity } from '../../preferences/index.ts'
import type { LintConfig, LintRule } from './types.ts'

const SENSITIVITY_ORDER: Record<LintSensitivity, number> = { low: 0, medium: 1, high: 2 }

export const isRuleActive = (tier: LintSensitivity, { sensitivity }: Pick<LintConfig, 'sensitivity'>) =>
  SENSITIVITY_ORDER[tier] <= SENSITIVITY_ORDER[sensitivity]

/** A rule's limits for this sensitivity and this genre. A weight above 1 makes it slower to speak. */
export function resolveThresholds<Rule extends LintRule>(rule: Rule, config: LintConfig): Rule['thresholds'] {
  // An override replaces only the limits it names; the others stay.
  const thresholds = { ...rule.thresholds, ...rule.sensitivityOverrides?.[config.sensitivity] }
  const weight = resolveGenreWeight(rule.genreWeights, config)
  // Nothing is rounded: 3 at a weight of 1.5 becomes 4.5, which a count first reaches at 5.
  return Object.fromEntries(Object.entries(thresholds).map(([name, limit]) => [name, limit * weight]))
}

function resolveGenreWeight(weights: LintRule['genreWeights'], { genre }: LintConfig): number {
  // A missing genre or a weight of zero becomes 1 here, a negative or infinite one below.
  const weight = (genre && weights?.[genre]) || 1
  return Number.isFinite(weight) && weight > 0 ? weight : 1
}
