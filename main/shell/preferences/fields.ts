/*
 * Holds, for each preference, the rule that makes a stored value valid and the rule that applies a
 * patch. The store runs `read` on raw rows and then `patch` on the result, so both must accept
 * values of any type. Small builders cover the common cases, and the type of the table demands an
 * entry for every preference.
 */
import { type AppPreferences, DEFAULT_PREFERENCES as DEFAULTS } from '../../../shared/preferences/index.ts'
import {
  clampAiSessionLimit,
  clampDailyWordTarget,
  mergeModelWorkloadOverrides,
  sanitizeCustomBannedWords,
  sanitizeKeymapOverrides,
  sanitizeLintSensitivity,
  sanitizeModelWorkloadOverrides,
} from './sanitize.ts'

/** How one preference is read from whatever was stored, and how a patch changes it. */
interface Field<T> {
  /**
   * Gets undefined when nothing is stored under the name, and must still return a valid value.
   */
  read(stored: unknown): T
  patch(current: T, wanted: unknown): T
}

/**
 * Only real booleans count: a stored "true" reads as the fallback, and a null in a patch leaves
 * the current value.
 */
const flag = (fallback: boolean): Field<boolean> => ({
  read: (stored) => (typeof stored === 'boolean' ? stored : fallback),
  patch: (current, wanted) => (typeof wanted === 'boolean' ? wanted : current),
})

/**
 * A number out of range is clamped rather than refused; another type gives the fallback when read
 * and changes nothing when patched.
 */
const amount = (fallback: number, clamp: (value: number) => number): Field<number> => ({
  read: (stored) => (typeof stored === 'number' ? clamp(stored) : fallback),
  patch: (current, wanted) => (typeof wanted === 'number' ? clamp(wanted) : current),
})

/** A patch replaces the value, whatever it was. */
const replaced = <T>(read: (stored: unknown) => T): Field<T> => ({
  read,
  // An unusable value is not ignored here but becomes what `read` makes of it, so null clears an
  // optional text.
  patch: (_current, wanted) => read(wanted),
})

/**
 * Zero is a valid time; negative numbers and NaN become null.
 */
const time = (stored: unknown) => (typeof stored === 'number' && stored >= 0 ? stored : null)
const optionalText = (stored: unknown) => (typeof stored === 'string' ? stored : null)

/**
 * Keymap overrides are replaced as a whole, so a patch must carry every entry that should stay.
 * Model overrides are merged by profile instead.
 */
export const PREFERENCE_FIELDS: { [Name in keyof AppPreferences]: Field<AppPreferences[Name]> } = {
  autoUpdateEnabled: flag(DEFAULTS.autoUpdateEnabled),
  skippedUpdateVersion: replaced(optionalText),
  keymapOverrides: replaced(sanitizeKeymapOverrides),
  cloudSyncEnabled: flag(DEFAULTS.cloudSyncEnabled),
  showContextUsage: flag(DEFAULTS.showContextUsage),
  aiSessionLimit: amount(DEFAULTS.aiSessionLimit, clampAiSessionLimit),
  onboardingCompleted: flag(DEFAULTS.onboardingCompleted),
  featureTourCompleted: flag(DEFAULTS.featureTourCompleted),
  aiQualityGuideCompleted: flag(DEFAULTS.aiQualityGuideCompleted),
  consistencyReviewEnabled: flag(DEFAULTS.consistencyReviewEnabled),
  cloudSyncNudgeDismissedAt: replaced(time),
  dailyWordTarget: amount(DEFAULTS.dailyWordTarget, clampDailyWordTarget),
  lintSensitivity: replaced(sanitizeLintSensitivity),
  customBannedWords: replaced(sanitizeCustomBannedWords),
  globalMemoryEnabled: flag(DEFAULTS.globalMemoryEnabled),
  modelWorkloadOverrides: { read: sanitizeModelWorkloadOverrides, patch: mergeModelWorkloadOverrides },
}

/** What belongs to this device rather than to the account that happens to be signed in. */
export const DEVICE_PREFERENCE_KEYS: readonly (keyof AppPreferences)[] = [
  'autoUpdateEnabled',
  'skippedUpdateVersion',
  'keymapOverrides',
]
