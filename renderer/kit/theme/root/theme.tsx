import * as stylex from '@stylexjs/stylex'
import { useContext, useLayoutEffect, useMemo, type ReactNode } from 'react'
import { color } from '../../tokens.stylex.ts'
import type { ThemeDefinition } from '../definition.ts'
import { productTheme } from '../product/theme.ts'
import { THEME_ATTRIBUTE } from './attributes.ts'
import { useThemeStyleInjection } from './style-injection.ts'
import {
  registerTheme,
  ThemeContext,
  ThemeNestingContext,
  useTheme,
  type ThemeMode,
} from './theme-context.ts'

type ThemeProps = { theme: ThemeDefinition; mode?: ThemeMode; children?: ReactNode }

/**
 * Puts a theme into force for everything inside it. The outermost one also marks the document root, for what
 * the browser draws itself and for what is mounted beside the page's own tree.
 */
export function Theme({ theme, mode = 'system', children }: ThemeProps) {
  const isNested = useContext(ThemeNestingContext)
  registerTheme(theme)
  useThemeStyleInjection(theme)
  useRootThemeSync(isNested, mode, theme.name)
  const value = useMemo(() => ({ theme, mode }), [theme, mode])
  return (
    <ThemeContext value={value}>
      <ThemeNestingContext value={true}>
        <div
          data-velmor-theme={theme.name}
          data-theme={mode === 'system' ? undefined : mode}
          {...stylex.props(styles.root, mode !== 'system' && schemes[mode])}
        >
          {children}
        </div>
      </ThemeNestingContext>
    </ThemeContext>
  )
}

/** Draws a part of the page in the colour scheme that `theme` names. It never speaks for the document. */
export function ThemeProvider({ theme, children }: { theme: ThemeMode; children?: ReactNode }) {
  const definition = useTheme() ?? productTheme
  return (
    <ThemeNestingContext value={true}>
      <Theme theme={definition} mode={theme}>
        {children}
      </Theme>
    </ThemeNestingContext>
  )
}

/** Does nothing for a theme inside another. */
function useRootThemeSync(isNested: boolean, mode: ThemeMode, themeName: string): void {
  useLayoutEffect(() => {
    if (isNested) return undefined
    const root = document.documentElement
    if (mode === 'system') root.removeAttribute('data-theme')
    else root.setAttribute('data-theme', mode)
    root.setAttribute(THEME_ATTRIBUTE, themeName)
    return () => {
      root.removeAttribute('data-theme')
      root.removeAttribute(THEME_ATTRIBUTE)
    }
  }, [isNested, mode, themeName])
}

const styles = stylex.create({
  // Without a box of its own the theme root cannot get into the way of a page's layout. The text colour is
  // set again because an inherited colour is the one that was right outside.
  root: { display: 'contents', color: color.textPrimary },
})

/** Mode "system" says nothing: the document root follows the system, a theme inside another its surroundings. */
const schemes = stylex.create({
  light: { colorScheme: 'light' },
  dark: { colorScheme: 'dark' },
})
