import { createContext, useContext } from 'react'

export const ThemeNameContext = createContext<string | undefined>(undefined)

/** The name of the theme in force around the component; none outside any theme root. */
export function useThemeName(): string | undefined {
  return useContext(ThemeNameContext)
}
