import type { AppPreferences, AppPreferencesPatch } from '../../../shared/preferences/index.ts'

/** Here "none" is a choice that clears the field; everywhere else it leaves the field as it is. */
const CLEARED_BY_NONE: ReadonlySet<string> = new Set([
  'skippedUpdateVersion',
  'cloudSyncNudgeDismissedAt',
] satisfies (keyof AppPreferences)[])

/** What the preferences will be once the main process has taken the patch. */
export function mergePreferences(preferences: AppPreferences, patch: AppPreferencesPatch): AppPreferences {
  const { modelWorkloadOverrides, ...others } = patch
  const changed = Object.entries(others).filter(
    ([name, value]) => value !== undefined && (value !== null || CLEARED_BY_NONE.has(name)),
  )
  return {
    ...preferences,
    ...Object.fromEntries(changed),
    modelWorkloadOverrides: withoutBlanks({
      ...preferences.modelWorkloadOverrides,
      ...modelWorkloadOverrides,
    }),
  }
}

/** A profile that is given nothing goes back to the general choice. */
function withoutBlanks(overrides: Record<string, string | null>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(overrides).filter((entry): entry is [string, string] => Boolean(entry[1]?.trim())),
  )
}
