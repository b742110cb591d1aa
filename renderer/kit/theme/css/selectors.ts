import { stableClassName, themeDataAttributeName } from '../theme-props.ts'

/** A part of the page that is always dark or always light, whatever the colour scheme around it. */
export type Surface = 'dark' | 'light'

export const SURFACES: readonly Surface[] = ['dark', 'light']

/** A theme ends where any other theme root begins. */
export const THEME_SCOPE_TO = '[data-velmor-theme]'

/** Disabled elements still receive hover events in some browsers, and ARIA-disabled ones always do. */
export const HOVER_DISABLED_GUARD = ':where(:not(:disabled, [aria-disabled="true"]))'

export function themeScopeStart(themeName: string): string {
  return `[data-velmor-theme="${themeName}"]`
}

export function mediaSelector(surface: Surface): string {
  return `[data-velmor-media="${surface}"]`
}

export function componentSelector(component: string, suffix = '', surface?: Surface): string {
  const selector = `.${stableClassName(component)}${suffix}`
  return surface ? `${mediaSelector(surface)} ${selector}` : selector
}

/** "size:sm+disabled" becomes the attribute selectors of both properties; "base" adds nothing. */
export function parseStyleKey(key: string): string {
  if (key === 'base') return ''
  return key
    .split('+')
    .map((part) => {
      const colon = part.indexOf(':')
      const [property, value] = colon < 0 ? [part, part] : [part.slice(0, colon), part.slice(colon + 1)]
      return `[${themeDataAttributeName(property)}="${escapeAttributeValue(value)}"]`
    })
    .join('')
}

export function escapeAttributeValue(text: string): string {
  return Array.from(text, (character) => {
    const code = character.codePointAt(0) ?? 0
    if (character !== '"' && character !== '\\' && code >= 32 && code !== 127) return character
    // CSS has no escape for a null character; the replacement character stands in for it.
    return `\\${(code || 0xfffd).toString(16)} `
  }).join('')
}

/** Adds the pseudo-class to each selector of a list. Commas inside parentheses do not part the list. */
export function appendPseudoToSelectorList(selector: string, pseudo: string): string {
  const guarded = guardHoverPseudo(pseudo)
  const selectors = ['']
  let depth = 0
  for (const character of selector) {
    if (character === '(') depth++
    if (character === ')') depth = Math.max(0, depth - 1)
    if (character === ',' && depth === 0) selectors.push('')
    else selectors[selectors.length - 1] += character
  }
  return selectors.map((part) => part.trim() + guarded).join(', ')
}

export function guardHoverPseudo(pseudo: string): string {
  if (!/^:hover(?![\w-])/.test(pseudo) || pseudo.includes('[aria-disabled')) return pseudo
  const element = pseudo.indexOf('::')
  return element < 0
    ? pseudo + HOVER_DISABLED_GUARD
    : pseudo.slice(0, element) + HOVER_DISABLED_GUARD + pseudo.slice(element)
}
