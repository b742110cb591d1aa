/*
 * Answers a page that reads or changes preferences or sets its language. An update is checked for
 * shape, written, and only then announced through the ports, and the page gets the full record
 * back.
 */
import { z } from 'zod'
import { LANGUAGES } from '../../../shared/text/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor, rememberLanguage } from '../../runtime/index.ts'
import { preferencePorts } from './ports.ts'
import { getAppPreferences, patchAppPreferences } from './store.ts'

const overrides = z.record(z.string(), z.string().nullable())
/**
 * Null turns into undefined, which the store skips, so it leaves the switch as it is.
 */
const flag = z
  .boolean()
  .nullable()
  .optional()
  .transform((value) => value ?? undefined)

/**
 * An unknown name fails the entire request. Ranges are not checked here, as the field rules clamp
 * numbers later. Where null means "none", as for the skipped version, it is passed on.
 */
const patchSchema = z.strictObject({
  autoUpdateEnabled: flag,
  skippedUpdateVersion: z.string().max(64).nullable().optional(),
  keymapOverrides: overrides.optional(),
  cloudSyncEnabled: flag,
  showContextUsage: flag,
  aiSessionLimit: z.number().optional(),
  onboardingCompleted: flag,
  featureTourCompleted: flag,
  aiQualityGuideCompleted: flag,
  consistencyReviewEnabled: flag,
  cloudSyncNudgeDismissedAt: z.number().nullable().optional(),
  dailyWordTarget: z
    .number()
    .nullable()
    .optional()
    .transform((value) => value ?? undefined),
  lintSensitivity: z.enum(['low', 'medium', 'high']).optional(),
  customBannedWords: z.array(z.string()).optional(),
  globalMemoryEnabled: flag,
  modelWorkloadOverrides: overrides.optional(),
})

export function registerAppPreferencesHandlers(getDatabase: DatabaseAccessor): void {
  answer('appSpeakLanguage', z.strictObject({ language: z.enum(LANGUAGES) }), ({ language }) =>
    rememberLanguage(language),
  )
  const { read, write } = accessTo(getDatabase)
  answer('appPreferencesGet', noInput, () => read(getAppPreferences))
  answer('appPreferencesUpdate', patchSchema, async (patch) => {
    // Awaited before the ports are called, so a failed write announces nothing.
    const preferences = await write((db) => patchAppPreferences(db, patch))
    if (patch.cloudSyncEnabled !== undefined) preferencePorts.cloudSyncChanged()
    // Being named in the patch is enough, even with an unchanged value. The port gets the stored
    // result, not the value asked for.
    if (patch.autoUpdateEnabled !== undefined) {
      preferencePorts.reconcileAutomaticUpdates(preferences.autoUpdateEnabled)
    }
    return preferences
  })
}
