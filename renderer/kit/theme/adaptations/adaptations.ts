/*
 * Turns unknown adaptation data into typed rules that share no objects with the input. The reading
 * goes from the whole record to the list, then to one rule, whose condition and value are read
 * apart, and each step extends the path that an error will show. Only the shape is checked here:
 * what stands inside an axis or a token is judged when the rules are resolved.
 */
import type { ColorAxis } from '../color/color-scale.ts'
import type { PartialTypography } from '../scales/complete-axes.ts'
import type { MotionScale } from '../scales/motion-scale.ts'
import type { RadiusScale } from '../scales/radius-scale.ts'
import type { ComponentRules } from '../tokens/component-rules.ts'
import type { TokenValue } from '../tokens/token-value.ts'
import {
  assertCompleteBreakpoints,
  assertIncreasingBreakpoints,
  DEFAULT_WIDTH_BREAKPOINTS,
  type Breakpoints,
} from './breakpoints.ts'
import { normalizeCondition, type Condition } from './condition.ts'
import { assertAllowedKeys, assertRecord, cloneData, themePath } from './validation.ts'

/** What a theme changes about itself under a condition. Axes may be partial: the theme's own fill the rest. */
export type AdaptationValue = {
  typography?: PartialTypography
  color?: ColorAxis
  radius?: Partial<RadiusScale>
  motion?: Partial<MotionScale>
  tokens?: { [name: string]: TokenValue | undefined }
  /**
   * Resolving accepts only names that the theme already declares as local tokens, and refuses
   * those same names under `tokens`.
   */
  localTokens?: { [name: string]: TokenValue | undefined }
  components?: ComponentRules
}

export type AdaptationRule = { when: Condition; value: AdaptationValue }

export type ThemeAdaptations = { widthBreakpoints: Breakpoints; rules: AdaptationRule[] }

/**
 * Kept by hand beside `AdaptationValue`: a field added to the type alone would be refused on
 * reading.
 */
const VALUE_KEYS = ['typography', 'color', 'radius', 'motion', 'tokens', 'localTokens', 'components']

/** Reads what a theme carries from its definition or from a theme that it extends. */
export function normalizeThemeAdaptations(themeName: string, adaptations: unknown): ThemeAdaptations {
  const path = themePath(themeName)
  // A copy, so that a caller who changes the result does not change the shared defaults.
  let widthBreakpoints: Breakpoints = { ...DEFAULT_WIDTH_BREAKPOINTS }
  let rules: AdaptationRule[] = []
  if (adaptations !== undefined) {
    const carried = `${path}.extends.__adaptations`
    assertRecord(adaptations, carried)
    assertAllowedKeys(adaptations, ['widthBreakpoints', 'rules'], carried)
    // A stored map must be complete; missing widths are not filled from the defaults at this
    // point.
    widthBreakpoints = assertCompleteBreakpoints(
      adaptations['widthBreakpoints'],
      `${carried}.widthBreakpoints`,
    )
    rules = normalizeRules(adaptations['rules'], `${carried}.rules`)
  }
  // Runs after the single widths are known to be finite numbers, which the comparison relies on.
  assertIncreasingBreakpoints(widthBreakpoints, `${path}.adaptations.widthBreakpoints`)
  return { widthBreakpoints, rules }
}

export function normalizeRules(value: unknown, path: string): AdaptationRule[] {
  if (!Array.isArray(value)) throw new Error(`${path} must be an array of {when, value} objects.`)
  // A list with holes skips them in most loops, and would lose a rule without a word.
  return Array.from<unknown, AdaptationRule>(value, (rule, index) => {
    // `Array.from` passes a hole on as `undefined`; `in` tells it from an entry that really holds
    // `undefined`, which `normalizeRule` then refuses as no object.
    if (!(index in value)) throw new Error(`${path}[${index}] must be present.`)
    return normalizeRule(rule, `${path}[${index}]`)
  })
}

export function normalizeRule(value: unknown, path: string): AdaptationRule {
  assertRecord(value, path)
  assertAllowedKeys(value, ['when', 'value'], path)
  // Presence is tested before content, so `{}` is told what is missing. A key that holds
  // `undefined` passes here and fails in its own reader.
  if (!Object.hasOwn(value, 'when')) throw new Error(`${path}.when is required.`)
  if (!Object.hasOwn(value, 'value')) throw new Error(`${path}.value is required.`)
  return {
    when: normalizeCondition(value['when'], `${path}.when`),
    value: normalizeValue(value['value'], `${path}.value`),
  }
}

/**
 * An empty value is accepted, and so is a field that holds `undefined`. Any other field must be a
 * record: `{ radius: 4 }` is refused.
 */
export function normalizeValue(value: unknown, path: string): AdaptationValue {
  assertRecord(value, path)
  assertAllowedKeys(value, VALUE_KEYS, path)
  for (const [key, field] of Object.entries(value)) {
    if (field !== undefined) assertRecord(field, `${path}.${key}`)
  }
  return cloneData(value)
}
