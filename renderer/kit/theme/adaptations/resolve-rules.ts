/*
 * Resolves each rule to CSS values and a media query, then checks the rules against each other. A
 * rule first gets its partial axes filled from the theme, and its values are expanded on their
 * own, without the root's tokens. Once all rules have passed, they are laid over the root tokens
 * for each set that can apply together, to find references that run in a circle. The first failure
 * throws, so the caller gets either the full list or nothing.
 */
import { completeMotion, completeRadius, completeTypography } from '../scales/complete-axes.ts'
import type { ComponentRules } from '../tokens/component-rules.ts'
import { assertNoTokenCycles } from '../tokens/cycles.ts'
import { resolveThemeValues, type ThemeAxes, type ThemeInput } from '../tokens/resolve-values.ts'
import { resolveTokenValueAt, type Tokens } from '../tokens/token-value.ts'
import type { AdaptationValue, ThemeAdaptations } from './adaptations.ts'
import { WIDTH_BREAKPOINT_NAMES, type Breakpoints } from './breakpoints.ts'
import {
  conditionMatchesEnvironment,
  CONTRASTS,
  mediaQueryForCondition,
  MOTIONS,
  POINTERS,
  type Condition,
  type Environment,
} from './condition.ts'
import { assertConcreteLeaf, themePath } from './validation.ts'

/** A rule ready to be written as CSS: its media query and the values that hold under it. */
export type ResolvedAdaptationRule = {
  when: Condition
  query: string
  tokens: Tokens
  localTokens?: Tokens
  components?: ComponentRules
}

/** Undefined for a theme without rules. Nothing is kept of a theme in which any rule fails. */
export function resolveThemeAdaptationRules(
  themeName: string,
  { widthBreakpoints, rules }: ThemeAdaptations,
  axes: ThemeAxes,
  rootTokens: Tokens,
  rootLocalTokens: Tokens | undefined,
): ResolvedAdaptationRule[] | undefined {
  if (!rules.length) return undefined
  const resolved = rules.map(({ when, value }, index): ResolvedAdaptationRule => {
    const path = `${themePath(themeName)}.adaptations.rules[${index}].value`
    const input = valueToThemeInput(themeName, index, value, axes)
    const { tokens, components } = resolveThemeValues(input, undefined, { strictTokens: true })
    // Catches text built from a missing number before it reaches the CSS, such as `calc(undefined
    // * 2)`.
    for (const [name, text] of Object.entries(tokens)) assertConcreteLeaf(text, `${path}.tokens["${name}"]`)
    if (components) assertConcreteLeaf(components, `${path}.components`)
    // Looks at the names the rule itself writes, not at `tokens`, which also holds what its axes
    // expanded to.
    for (const name of Object.keys(value.tokens ?? {})) {
      if (rootLocalTokens && Object.hasOwn(rootLocalTokens, name)) {
        throw new Error(
          `${path}.tokens["${name}"] matches an enrolled theme-local declaration; write it through value.localTokens instead.`,
        )
      }
    }
    const localTokens = resolveAdaptationLocalTokens(themeName, index, value.localTokens, rootLocalTokens)
    // Comes after the values, so a rule with both a faulty value and an empty width range reports
    // the value.
    const query = mediaQueryForCondition(themeName, index, when, widthBreakpoints)
    return { when, query, tokens, ...(localTokens && { localTokens }), ...(components && { components }) }
  })
  // Needs the finished tokens of all rules, since a circle may run through several of them.
  assertNoReachableTokenCycles(themeName, widthBreakpoints, rootTokens, rootLocalTokens, resolved)
  return resolved
}

/** Fills a rule's partial axes from the theme's own, so that a change of one number leaves the others. */
export function valueToThemeInput(
  themeName: string,
  ruleIndex: number,
  value: AdaptationValue,
  axes: ThemeAxes,
): ThemeInput {
  // An axis that the rule does not name stays out, so the rule writes no tokens for it. Colour is
  // merged field by field: `{ contrast: 'high' }` over a theme with accent `#AA0000` gives both.
  // `localTokens` are left out because `resolveAdaptationLocalTokens` handles them.
  const path = `${themePath(themeName)}.adaptations.rules[${ruleIndex}].value`
  const { typography, color, radius, motion, tokens, components } = value
  return {
    ...(typography && {
      typography: completeTypography(axes.typography, typography, `${path}.typography`),
    }),
    ...(color && { color: { ...axes.color, ...color } }),
    ...(radius && { radius: completeRadius(axes.radius, radius, `${path}.radius`) }),
    ...(motion && { motion: completeMotion(axes.motion, motion, `${path}.motion`) }),
    ...(tokens && { tokens }),
    ...(components && { components }),
  }
}

/**
 * A rule may change a local token but not introduce one, so each name must be an own key of the
 * root's map. An empty map gives `undefined`, which keeps the field off the resolved rule.
 */
export function resolveAdaptationLocalTokens(
  themeName: string,
  ruleIndex: number,
  declarations: unknown,
  rootLocalTokens: Tokens | undefined,
): Tokens | undefined {
  if (declarations === undefined) return undefined
  const path = `${themePath(themeName)}.adaptations.rules[${ruleIndex}].value.localTokens`
  if (typeof declarations !== 'object' || declarations === null || Array.isArray(declarations)) {
    throw new Error(`${path} must be a token map.`)
  }
  const tokens: Tokens = {}
  for (const [name, value] of Object.entries(declarations)) {
    if (!rootLocalTokens || !Object.hasOwn(rootLocalTokens, name)) {
      throw new Error(
        `${path}["${name}"] cannot enroll a theme-local token. Declare it in the root theme or an exact enrolled base first.`,
      )
    }
    tokens[name] = resolveTokenValueAt(value, `${path}["${name}"]`)
  }
  return Object.keys(tokens).length ? tokens : undefined
}

/** Two rules may be sound alone and close a circle where both apply, so every such set is looked at. */
export function assertNoReachableTokenCycles(
  themeName: string,
  points: Breakpoints,
  rootTokens: Tokens,
  rootLocalTokens: Tokens | undefined,
  rules: readonly ResolvedAdaptationRule[],
): void {
  // Lies parallel to `rules`: an index means the same rule in both.
  const ownTokens = rules.map((rule) => ({ ...rule.tokens, ...rule.localTokens }))
  const seen = new Set<string>()
  for (const environment of environments(points)) {
    // Indexes rather than rules are collected, in ascending order, so the same set gives the same
    // key in `seen` and the message can name its members. A rule without tokens cannot add a
    // reference and is left out.
    const matching = rules.flatMap(({ when }, index) => {
      const writesTokens = Object.keys(ownTokens[index] ?? {}).length > 0
      return writesTokens && conditionMatchesEnvironment(when, points, environment) ? [index] : []
    })
    // Many environments match the same rules; the set `0,1,2` is checked once, however many of
    // them lead to it.
    if (!matching.length || seen.has(matching.join())) continue
    seen.add(matching.join())

    // Later rules overwrite earlier ones: if rules 0 and 2 both write `--gap`, the value of rule 2
    // is the one followed.
    const written: Tokens = Object.assign({}, ...matching.map((index) => ownTokens[index]))
    const kind = matching.length === 1 ? 'rule' : 'overlapping rules'
    const queries = matching.map((index) => rules[index]?.query).join('; ')
    // The root tokens lie underneath, so a circle that closes through an unchanged root token is
    // found too.
    assertNoTokenCycles(
      { ...rootTokens, ...rootLocalTokens, ...written },
      `${themePath(themeName)}.adaptations ${kind} [${matching.join(', ')}] (${queries})`,
      new Set(Object.keys(written)),
    )
  }
}

/** Every combination of values that a condition can tell apart. */
function* environments(points: Breakpoints): Generator<Environment> {
  // Conditions can change only at a breakpoint, so one width stands for each span. With `sm` at
  // 640 and `md` at 768, 0 covers all below 640 and 640 covers up to 768. That makes 5 × 2 × 3 × 2
  // = 60 environments, whatever the number of rules.
  for (const width of [0, ...WIDTH_BREAKPOINT_NAMES.map((name) => points[name])]) {
    for (const pointer of POINTERS) {
      for (const contrast of CONTRASTS) {
        for (const motion of MOTIONS) yield { width, pointer, contrast, motion }
      }
    }
  }
}
