import { Monitor, Moon, Sun } from 'lucide-react'

const STORAGE_KEY = 'quillVane_theme'

/** Light, dark, or whatever the system says. */
export const themeOptions = [
  { value: 'system', translationKey: 'settings.theme.system', icon: Monitor },
  { value: 'light', translationKey: 'settings.theme.light', icon: Sun },
  { value: 'dark', translationKey: 'settings.theme.dark', icon: Moon },
] as const
export type ThemeChoice = (typeof themeOptions)[number]['value']

export function getStoredTheme(): ThemeChoice {
  const stored = localStorage.getItem(STORAGE_KEY)
  return themeOptions.find(({ value }) => value === stored)?.value ?? 'system'
}

export function saveTheme(theme: ThemeChoice): void {
  localStorage.setItem(STORAGE_KEY, theme)
  applyStoredTheme()
}

/** Before anything is drawn, so that the first frame already has the right colours. */
export function applyStoredTheme(): void {
  const theme = getStoredTheme()
  if (theme === 'system') delete document.documentElement.dataset.theme
  else document.documentElement.dataset.theme = theme
}
