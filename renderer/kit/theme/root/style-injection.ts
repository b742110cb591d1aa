import { useId, useInsertionEffect } from 'react'
import { generateThemeCSS } from '../css/theme-css.ts'
import { generateDataTokenDefaultsCSS } from '../css/token-defaults-css.ts'
import type { ThemeDefinition } from '../definition.ts'
import { dataAttr, THEME_ATTRIBUTE } from './attributes.ts'

const BASE_ATTRIBUTE = dataAttr('theme-base')
const PROSE_ATTRIBUTE = dataAttr('theme-prose')
const ID_ATTRIBUTE = dataAttr('id')

/** Themes whose styles stand in the page, put there by the first mounted root of each name. */
const injectedThemes = new Set<string>()
let baseStyleCount = 0

/**
 * Keeps a theme's styles in the page for as long as the calling component has it. A theme that was built into
 * the page stylesheet needs none.
 */
export function useThemeStyleInjection(theme: ThemeDefinition): void {
  const id = useId()
  useInsertionEffect(() => {
    const key = `velmor-theme-${theme.name}`
    if (theme.__built || injectedThemes.has(key)) return undefined
    const { prose, component } = generateThemeCSS(theme)
    const base = generateDataTokenDefaultsCSS()
    injectedThemes.add(key)

    if (base && baseStyleCount++ === 0) appendStyle('velmor-base', base, { [BASE_ATTRIBUTE]: '' })
    if (prose) appendStyle('reset', prose, { [PROSE_ATTRIBUTE]: theme.name, [ID_ATTRIBUTE]: id })
    if (component) {
      appendStyle('velmor-theme', component, { [THEME_ATTRIBUTE]: theme.name, [ID_ATTRIBUTE]: id })
    }

    return () => {
      injectedThemes.delete(key)
      if (base && --baseStyleCount === 0) document.querySelector(`style[${BASE_ATTRIBUTE}]`)?.remove()
      for (const attribute of [PROSE_ATTRIBUTE, THEME_ATTRIBUTE]) {
        document.querySelector(`style[${attribute}="${theme.name}"][${ID_ATTRIBUTE}="${id}"]`)?.remove()
      }
    }
  }, [theme, id])
}

function appendStyle(layer: string, css: string, attributes: Record<string, string>): void {
  const style = document.createElement('style')
  for (const [name, value] of Object.entries(attributes)) style.setAttribute(name, value)
  style.textContent = `@layer ${layer} {\n${css}\n}`
  document.head.append(style)
}
