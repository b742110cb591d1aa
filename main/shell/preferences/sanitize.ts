/*
 * Turns values of unknown type into valid preferences: unusable entries are dropped and numbers
 * are brought into range. The same functions serve stored rows and patches, so a value meets the
 * same rule on both ways in.
 */
import { isRecord } from '../../../shared/json.ts'
import { isModelWorkloadProfile } from '../../../shared/models/workload-profiles.ts'
import {
  AI_SESSION_LIMIT_MAX,
  AI_SESSION_LIMIT_MIN,
  CUSTOM_BANNED_WORD_LENGTH,
  CUSTOM_BANNED_WORDS_MAX,
  DAILY_WORD_TARGET_MAX,
  DAILY_WORD_TARGET_MIN,
  type LintSensitivity,
} from '../../../shared/preferences/index.ts'

/**
 * NaN would pass through min and max unchanged, so it becomes the least value; infinities end at a
 * bound. With a least of 100, a 5 becomes 100.
 */
const clamp = (value: number, least: number, most: number) =>
  Number.isNaN(value) ? least : Math.round(Math.min(most, Math.max(least, value)))

export const clampAiSessionLimit = (value: number) => clamp(value, AI_SESSION_LIMIT_MIN, AI_SESSION_LIMIT_MAX)
export const clampDailyWordTarget = (value: number) =>
  clamp(value, DAILY_WORD_TARGET_MIN, DAILY_WORD_TARGET_MAX)

/**
 * Anything but the two other levels, a missing value included, is medium.
 */
export function sanitizeLintSensitivity(value: unknown): LintSensitivity {
  return value === 'low' || value === 'high' ? value : 'medium'
}

/** Trimmed words in the order of their first occurrence, without repeats. */
export function sanitizeCustomBannedWords(value: unknown): string[] {
  if (!Array.isArray(value)) return []
  const kept = new Set<string>()
  for (const element of value) {
    const word = typeof element === 'string' ? element.trim() : ''
    // Length is measured after trimming, and a word that is too long is dropped, not cut. Case
    // counts, so 'a' and 'A' are two words.
    if (word && word.length <= CUSTOM_BANNED_WORD_LENGTH) kept.add(word)
    // The limit applies to words kept, so blanks and repeats use up none of it.
    if (kept.size === CUSTOM_BANNED_WORDS_MAX) break
  }
  return [...kept]
}

/** A command keeps its entry while it has a chord, or null where the author took its chord away. */
export function sanitizeKeymapOverrides(value: unknown): Record<string, string | null> {
  // An empty command name is dropped, as is a chord of another type: { find: null, bad: 5 } keeps
  // only find.
  const kept = entriesOf(value).filter(
    ([command, chord]) => command && (chord === null || typeof chord === 'string'),
  )
  return Object.fromEntries(kept) as Record<string, string | null>
}

export function sanitizeModelWorkloadOverrides(value: unknown): Record<string, string> {
  // An empty array drops the entry; the doubled brackets survive flatMap as one pair.
  const kept = entriesOf(value).flatMap(([profile, provider]) => {
    const id = typeof provider === 'string' ? provider.trim() : ''
    return isModelWorkloadProfile(profile) && id ? [[profile, id]] : []
  })
  return Object.fromEntries(kept) as Record<string, string>
}

/** A patch names the profiles that it changes; null or a blank id takes an override away. */
export function mergeModelWorkloadOverrides(
  current: Record<string, string>,
  patch: unknown,
): Record<string, string> {
  // Blank and null values are put in first and taken out by the last step. With p1 for
  // daily_driver and p2 for easy, a patch of '   ' for easy leaves only daily_driver. A value of
  // another type, such as a number, is skipped, so the current override stays.
  const merged: Record<string, unknown> = { ...current }
  for (const [profile, provider] of entriesOf(patch)) {
    if (isModelWorkloadProfile(profile) && (provider === null || typeof provider === 'string')) {
      merged[profile] = provider
    }
  }
  return sanitizeModelWorkloadOverrides(merged)
}

/**
 * Lets callers treat a value that is no record as an empty one.
 */
function entriesOf(value: unknown): [string, unknown][] {
  return isRecord(value) ? Object.entries(value) : []
}
