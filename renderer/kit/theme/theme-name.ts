import { useTheme } from './root/theme-context.ts'

/** The name of the theme in force; components that a theme replaces whole, such as icons, choose by it. */
export function useThemeName(): string | undefined {
  return useTheme()?.name
}
