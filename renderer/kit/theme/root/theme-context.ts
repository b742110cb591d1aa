import { createContext, useContext, useSyncExternalStore } from 'react'
import type { ThemeDefinition } from '../definition.ts'
import { productTheme } from '../product/theme.ts'
import { rootThemeName, subscribeRootNameAttr } from './root-name.ts'

/** Follows the system, or keeps one colour scheme. */
export type ThemeMode = 'system' | 'light' | 'dark'

export const ThemeContext = createContext<{ theme: ThemeDefinition; mode: ThemeMode } | undefined>(undefined)

/** False outside any theme root: the outermost one also speaks for the document. */
export const ThemeNestingContext = createContext(false)

/** Pages are marked with the product theme when they are built, so it is in force without any theme root. */
const registeredThemes = new Map([[productTheme.name, productTheme]])

/** Lets content that is mounted apart from the theme root find the page's theme by its name. */
export function registerTheme(theme: ThemeDefinition): void {
  registeredThemes.set(theme.name, theme)
}

/** The theme around the component, else the one that the document root is marked with. */
export function useTheme(): ThemeDefinition | undefined {
  const rootName = useSyncExternalStore(subscribeRootNameAttr, rootThemeName, () => undefined)
  return useContext(ThemeContext)?.theme ?? (rootName ? registeredThemes.get(rootName) : undefined)
}
