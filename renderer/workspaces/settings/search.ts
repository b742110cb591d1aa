import type { Language, MessageKey, Translate } from '../../shell/index.ts'
import type { SettingsSection } from './sections.ts'
import { SETTINGS_TABS, type SettingsTabId } from './tabs.ts'

/** What the search looks at; the controls are no part of it. */
export type SettingsSearchUnit = Omit<SettingsSection, 'Controls' | 'Actions'>

interface SettingsHits<Unit> {
  tab: SettingsTabId
  hits: Unit[]
}

export const tabLabelKey = (id: SettingsTabId): MessageKey =>
  SETTINGS_TABS.find((tab) => tab.id === id)!.labelKey

/** "General › Appearance" */
export function settingsBreadcrumb({ tab, labelKey, scopeKey }: SettingsSearchUnit, t: Translate): string {
  const label = scopeKey
    ? t('settings.search.scopedLabel', { label: t(labelKey), scope: t(scopeKey) })
    : t(labelKey)
  return `${t(tabLabelKey(tab))} › ${label}`
}

/** The sections whose path, description or keywords hold the query, in the language that the author sees. */
export function filterSettingsSections<Unit extends SettingsSearchUnit>(
  units: readonly Unit[],
  query: string,
  t: Translate,
): readonly Unit[] {
  const needle = query.trim().toLowerCase()
  if (needle === '') return units
  return units.filter((unit) =>
    [
      settingsBreadcrumb(unit, t),
      ...[unit.descriptionKey, unit.keywordsKey].map((key) => (key ? t(key) : '')),
    ]
      .join(' ')
      .toLowerCase()
      .includes(needle),
  )
}

/** The hits must come tab by tab, as the catalogue has them. */
export function groupSettingsHitsByTab<Unit extends SettingsSearchUnit>(
  hits: readonly Unit[],
): SettingsHits<Unit>[] {
  const groups: SettingsHits<Unit>[] = []
  for (const hit of hits) {
    const last = groups.at(-1)
    if (last?.tab === hit.tab) last.hits.push(hit)
    else groups.push({ tab: hit.tab, hits: [hit] })
  }
  return groups
}

/** A query that was typed against the texts of one language says nothing about those of another. */
export const carryQueryAcrossLanguage = (query: string, from: Language, to: Language) =>
  from === to ? query : ''

export function focusSettingsSearch(input: HTMLInputElement | null): void {
  input?.focus()
  input?.select()
}
