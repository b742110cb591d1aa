import { DEFAULT_WIDTH_BREAKPOINTS } from '../adaptations/breakpoints.ts'
import { generateThemeCSS } from '../css/theme-css.ts'
import { generateDataTokenDefaultsCSS } from '../css/token-defaults-css.ts'
import { tokenDefaults } from '../tokens/defaults.ts'
import { languageFontRules } from './fonts.ts'
import { localTokens } from './local-tokens.ts'
import { productTheme } from './theme.ts'

/** What a running page would inject for the product theme, as text for the page stylesheet. */
export function productStyles(): string {
  const { prose, component } = generateThemeCSS(productTheme)
  return [
    layer('reset', prose),
    layer('velmor-base', generateDataTokenDefaultsCSS()),
    layer('velmor-theme', component),
    layer('components', languageFontRules()),
    tailwindTheme(),
  ].join('\n\n')
}

function layer(name: string, css: string): string {
  return `@layer ${name} {\n${css}\n}`
}

/** The groups of token names that Tailwind has utilities for, with its own names for them. */
const TAILWIND_GROUPS: Readonly<Record<string, string>> = {
  color: 'color',
  cat: 'color-cat',
  heat: 'color-heat',
  mark: 'color-mark',
  radius: 'radius',
  shadow: 'shadow',
  ease: 'ease',
  'font-size': 'text',
  'font-family': 'font',
  'font-weight': 'font-weight',
}

/**
 * Tells Tailwind the names of the tokens, so that `bg-background-surface` and `text-cat-item` read them. A
 * reference brings no values of its own into the page.
 */
function tailwindTheme(): string {
  const names = [['--spacing', '4px']]
  for (const [name, width] of Object.entries(DEFAULT_WIDTH_BREAKPOINTS)) {
    names.push([`--breakpoint-${name}`, `${width}px`])
  }
  for (const token of Object.keys({ ...tokenDefaults, ...localTokens })) {
    const group = Object.keys(TAILWIND_GROUPS).find((prefix) => token.startsWith(`--${prefix}-`))
    if (group) names.push([token.replace(group, () => TAILWIND_GROUPS[group] ?? group), `var(${token})`])
  }
  return `@theme inline reference {\n${names.map(([name, value]) => `  ${name}: ${value};`).join('\n')}\n}`
}
