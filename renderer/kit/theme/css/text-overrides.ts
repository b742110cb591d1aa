import type { ComponentRules } from '../tokens/component-rules.ts'
import { lineRule } from './component-rules.ts'
import { componentSelector, parseStyleKey, type Surface } from './selectors.ts'

// A theme's rules for text and headings outrank the components' own styles, and with them the colour, size or
// weight that a caller chose. These rules give the choice back; they stand after the theme's rules.

export const TEXT_COLOR_MAP = {
  primary: 'var(--color-text-primary)',
  secondary: 'var(--color-text-secondary)',
  disabled: 'var(--color-text-disabled)',
  placeholder: 'var(--color-text-secondary)',
  accent: 'var(--color-text-accent)',
} as const

export const HEADING_WEIGHT_TOKEN_MAP = {
  normal: 'var(--font-weight-normal)',
  medium: 'var(--font-weight-medium)',
  semibold: 'var(--font-weight-semibold)',
  bold: 'var(--font-weight-bold)',
} as const

export const TEXT_SIZE_TOKEN_MAP = {
  '4xs': 'var(--font-size-4xs)',
  '3xs': 'var(--font-size-3xs)',
  '2xs': 'var(--font-size-2xs)',
  xs: 'var(--font-size-xs)',
  sm: 'var(--font-size-sm)',
  base: 'var(--font-size-base)',
  lg: 'var(--font-size-lg)',
  xl: 'var(--font-size-xl)',
  '2xl': 'var(--font-size-2xl)',
  '3xl': 'var(--font-size-3xl)',
  '4xl': 'var(--font-size-4xl)',
  '5xl': 'var(--font-size-5xl)',
} as const

export function generateColorOverrides(components: ComponentRules, rules: string[], surface?: Surface): void {
  const styled = ['text', 'heading', 'link'].filter((component) => components[component])
  for (const [name, value] of Object.entries(TEXT_COLOR_MAP)) {
    for (const component of styled) {
      rules.push(lineRule(selectorOf(component, `color:${name}`, surface), 'color', value))
    }
  }
}

export function generateSizeOverrides(components: ComponentRules, rules: string[], surface?: Surface): void {
  if (!components['text']) return
  for (const [name, value] of Object.entries(TEXT_SIZE_TOKEN_MAP)) {
    rules.push(lineRule(selectorOf('text', `size:${name}`, surface), 'font-size', value))
  }
}

type HeadingWeightOptions = {
  surface?: Surface
  /** Where a weight that these components do not write comes from. */
  inheritedComponents?: ComponentRules
  /** Writes every weight even for components without a rule for headings. */
  forceAll?: boolean
  /** Leaves out the weights that these components do not write themselves. */
  authoredOnly?: boolean
}

export function generateHeadingWeightOverrides(
  components: ComponentRules,
  rules: string[],
  { surface, inheritedComponents, forceAll = false, authoredOnly = false }: HeadingWeightOptions = {},
): void {
  if (!components['heading'] && !forceAll) return
  for (const [name, defaultWeight] of Object.entries(HEADING_WEIGHT_TOKEN_MAP)) {
    const authored = authoredHeadingWeight(components, name)
    if (authoredOnly && authored === undefined) continue
    const weight = authored ?? authoredHeadingWeight(inheritedComponents, name) ?? defaultWeight
    rules.push(lineRule(selectorOf('heading', `weight:${name}`, surface), 'font-weight', weight))
  }
}

function authoredHeadingWeight(components: ComponentRules | undefined, name: string): string | undefined {
  const weight = components?.['heading']?.[`weight:${name}`]?.['fontWeight']
  return typeof weight === 'string' ? weight : undefined
}

function selectorOf(component: string, styleKey: string, surface: Surface | undefined): string {
  return componentSelector(component, parseStyleKey(styleKey), surface)
}
