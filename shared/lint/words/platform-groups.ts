import { isRecord, parsedJson } from '../../json.ts'
import type { BannedLexiconConfig } from '../../novel/index.ts'

// What publishing platforms object to, by kind and level. Stored and synced: neither names nor keys ever change.

export const BANNED_CATEGORIES = ['sexual', 'violence', 'crime', 'gambling', 'superstition'] as const
export type BannedCategory = (typeof BANNED_CATEGORIES)[number]

export const BANNED_LEVELS = ['high', 'general'] as const
export type BannedLevel = (typeof BANNED_LEVELS)[number]

/** Which levels are on. A kind of words of which none is has no entry. */
export type BannedLexiconSelection = Partial<Record<BannedCategory, Partial<Record<BannedLevel, true>>>>

interface BannedLexiconGroup {
  category: BannedCategory
  level: BannedLevel
}

const GROUPS = BANNED_CATEGORIES.flatMap((category) => BANNED_LEVELS.map((level) => ({ category, level })))

export const bannedLexiconGroupKey = ({ category, level }: BannedLexiconGroup): string =>
  `${category}:${level}`

export const parseBannedLexiconGroupKey = (key: string): BannedLexiconGroup | undefined =>
  GROUPS.find((group) => bannedLexiconGroupKey(group) === key)

/** What a novel gets whose author has chosen nothing. */
export const platformDefaultSelection = (): BannedLexiconSelection =>
  Object.fromEntries(BANNED_CATEGORIES.map((category) => [category, { high: true }]))

interface SanitizedConfig {
  config: BannedLexiconConfig
  /** Something of the stored setting could not be read. */
  degraded: boolean
}

/** Reads a stored setting as far as it can be understood, for whoever shows it and whoever checks by it. */
export function sanitizeBannedLexiconConfig(stored: unknown): SanitizedConfig {
  const value = typeof stored === 'string' ? parsedJson(stored) : stored
  if (value === null || (value === undefined && stored === undefined)) {
    return { config: { mode: 'platform_default', overrides: {} }, degraded: false }
  }
  const { mode, overrides } = isRecord(value) ? value : {}
  const isKnownMode = mode === 'custom' || mode === 'platform_default'
  const entries = Object.entries(isRecord(overrides) ? overrides : {})
  const kept = entries.filter(
    (entry): entry is [string, boolean] =>
      typeof entry[1] === 'boolean' && parseBannedLexiconGroupKey(entry[0]) !== undefined,
  )
  return {
    config: { mode: isKnownMode ? mode : 'platform_default', overrides: Object.fromEntries(kept) },
    degraded: !isKnownMode || !isRecord(overrides) || kept.length < entries.length,
  }
}

export function resolveBannedLexiconSelection(config: BannedLexiconConfig | null): BannedLexiconSelection {
  const selection = platformDefaultSelection()
  for (const [key, isOn] of Object.entries(config?.overrides ?? {})) {
    const group = parseBannedLexiconGroupKey(key)
    if (!group) continue
    const { [group.level]: _, ...others } = selection[group.category] ?? {}
    const levels = isOn ? { ...others, [group.level]: true as const } : others
    if (Object.keys(levels).length > 0) selection[group.category] = levels
    else delete selection[group.category]
  }
  return selection
}

/** The setting in which one group is switched. Null where nothing is left that differs from what every novel gets. */
export function withBannedLexiconGroup(
  config: BannedLexiconConfig | null,
  group: BannedLexiconGroup,
  isOn: boolean,
): BannedLexiconConfig | null {
  const { [bannedLexiconGroupKey(group)]: _, ...others } = config?.overrides ?? {}
  const isUsual = (platformDefaultSelection()[group.category]?.[group.level] ?? false) === isOn
  const overrides = isUsual ? others : { ...others, [bannedLexiconGroupKey(group)]: isOn }
  return Object.keys(overrides).length > 0 ? { mode: 'custom', overrides } : null
}
