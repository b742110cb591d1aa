import { normalizeThemeAdaptations } from '../adaptations/adaptations.ts'
import { resolveThemeAdaptationRules, type ResolvedAdaptationRule } from '../adaptations/resolve-rules.ts'
import type { ThemeDefinition } from '../definition.ts'
import { blockRule, generateComponentRules } from './component-rules.ts'
import { generateProseRules } from './prose-rules.ts'
import { mediaSelector, SURFACES, THEME_SCOPE_TO, themeScopeStart } from './selectors.ts'
import {
  generateColorOverrides,
  generateHeadingWeightOverrides,
  generateSizeOverrides,
} from './text-overrides.ts'

/** The prose rules belong into layer "reset", the component rules into layer "velmor-theme". */
type ThemeCSS = { prose: string; component: string }

/** A theme as CSS text that holds inside elements marked with its name, up to the next theme root. */
export function generateThemeCSS(theme: ThemeDefinition): ThemeCSS {
  const { prose, component } = generateThemeRulesSplit(theme)
  const blocks = [scopeBlock(theme, component), generateAdaptationCSS(theme), generateOnMediaCSS(theme)]
  return { prose: scopeBlock(theme, prose), component: blocks.filter(Boolean).join('\n\n') }
}

export function generateThemeRules({ tokens, localTokens, components = {} }: ThemeDefinition): string[] {
  const rules: string[] = []
  // Local tokens are spread last, so they win over a token of the same name.
  const declarations = Object.entries({ ...tokens, ...localTokens })
  if (declarations.length) rules.push(blockRule(':scope', declarations))
  if (tokens['--font-family-body']) {
    rules.push(blockRule(':scope', [['fontFamily', 'var(--font-family-body)']]))
  }
  generateComponentRules(components, rules)
  generateProseRules(rules)
  generateColorOverrides(components, rules)
  generateSizeOverrides(components, rules)
  generateHeadingWeightOverrides(components, rules)
  return rules
}

function generateThemeRulesSplit(theme: ThemeDefinition): { prose: string[]; component: string[] } {
  // The selector text alone decides the layer: a rule that starts with `:where(` goes to "reset",
  // and everything else, `:scope` blocks included, to "velmor-theme".
  const isProse = (rule: string) => rule.trimStart().startsWith(':where(')
  const rules = generateThemeRules(theme)
  return { prose: rules.filter(isProse), component: rules.filter((rule) => !isProse(rule)) }
}

function generateAdaptationCSS(theme: ThemeDefinition): string {
  // Rules resolved beforehand are taken as they are, even an empty list; only a missing list is
  // worked out here.
  const adaptations = theme.__adaptationRules ?? resolveAdaptations(theme) ?? []
  const blocks = adaptations.map((rule) => mediaBlock(theme, rule.query, generateAdaptationRuleRules(rule)))

  // Rules for headings outrank the weight that a caller chose: give it back, then let each rule have its say.
  if (adaptations.some((rule) => rule.components?.['heading'])) {
    const weights: string[] = []
    generateHeadingWeightOverrides(theme.components ?? {}, weights, { forceAll: true })
    blocks.push(scopeBlock(theme, weights))
    // The block just pushed has no media query and stands after every adaptation, so authored
    // weights are written again behind it, each under its own query and in the same order.
    for (const { query, components = {} } of adaptations) {
      const authored: string[] = []
      generateHeadingWeightOverrides(components, authored, { authoredOnly: true })
      blocks.push(mediaBlock(theme, query, authored))
    }
  }
  return blocks.filter(Boolean).join('\n\n')
}

function resolveAdaptations(theme: ThemeDefinition): ResolvedAdaptationRule[] | undefined {
  const { name, tokens, localTokens, __axes = {}, __adaptations } = theme
  if (!__adaptations) return undefined
  const adaptations = normalizeThemeAdaptations(name, __adaptations)
  return resolveThemeAdaptationRules(name, adaptations, __axes, tokens, localTokens)
}

/**
 * Leaves out heading weights, which generateAdaptationCSS adds after all adaptations.
 */
function generateAdaptationRuleRules({ tokens, localTokens, components }: ResolvedAdaptationRule): string[] {
  const rules: string[] = []
  const declarations = Object.entries({ ...tokens, ...localTokens })
  if (declarations.length) rules.push(blockRule(':scope', declarations))
  if (components) {
    generateComponentRules(components, rules, { resetInheritedPaddingSpecificity: true })
    generateColorOverrides(components, rules)
    generateSizeOverrides(components, rules)
  }
  return rules
}

function generateOnMediaCSS(theme: ThemeDefinition): string {
  const rules: string[] = []
  for (const surface of SURFACES) {
    const overrides = surface === 'dark' ? theme.__onDark : theme.__onLight
    if (!overrides) continue
    const { tokens, components } = overrides
    // Surface tokens sit on the media selector and not on `:scope`, so the rest of the theme keeps
    // its own values.
    if (Object.keys(tokens).length) rules.push(blockRule(mediaSelector(surface), Object.entries(tokens)))
    if (!components) continue
    generateComponentRules(components, rules, { resetInheritedPaddingSpecificity: true, surface })
    generateColorOverrides(components, rules, surface)
    generateSizeOverrides(components, rules, surface)
    // The surface's components hold only its overrides, so the theme's own are handed over beside
    // them.
    const inheritedComponents = theme.components ?? {}
    generateHeadingWeightOverrides(components, rules, { surface, inheritedComponents })
  }
  return scopeBlock(theme, rules)
}

function scopeBlock(theme: ThemeDefinition, rules: readonly string[]): string {
  // An empty string here lets callers drop the block with filter(Boolean).
  if (!rules.length) return ''
  return `@scope (${themeScopeStart(theme.name)}) to (${THEME_SCOPE_TO}) {\n${rules.join('\n\n')}\n}`
}

function mediaBlock(theme: ThemeDefinition, query: string, rules: readonly string[]): string {
  return rules.length ? `@media ${query} {\n${scopeBlock(theme, rules)}\n}` : ''
}
