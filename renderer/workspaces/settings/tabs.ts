import type { MessageKey } from '../../shell/index.ts'

/**
 * The tabs of the settings. The route table reads them, to tell which addresses exist, so nothing here may
 * bring a section with it. A tab joins the list together with its first section.
 */
export const SETTINGS_TABS = [
  { id: 'general', labelKey: 'settings.tab.general' },
  { id: 'writing', labelKey: 'novel.destination.writing' },
  { id: 'ai', labelKey: 'nav.aiAssistant' },
  { id: 'account', labelKey: 'settings.tab.account' },
  { id: 'local', labelKey: 'settings.tab.local' },
] as const satisfies readonly {
  id: string
  labelKey: MessageKey
}[]
export type SettingsTabId = (typeof SETTINGS_TABS)[number]['id']

export const DEFAULT_SETTINGS_TAB = SETTINGS_TABS[0].id

export const isSettingsTab = (value: unknown): value is SettingsTabId =>
  SETTINGS_TABS.some(({ id }) => id === value)

/** An address may name a tab that is long gone, or never was. */
export const normalizeSettingsTab = (value: unknown): SettingsTabId =>
  isSettingsTab(value) ? value : DEFAULT_SETTINGS_TAB
