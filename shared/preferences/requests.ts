import type { Language } from '../text/index.ts'

export type LintSensitivity = 'low' | 'medium' | 'high'

/** The author's choices. Some belong to the account, some to this device; readers see one record. */
export interface AppPreferences {
  autoUpdateEnabled: boolean
  skippedUpdateVersion: string | null
  /** Command id to key chord; null takes the chord away. */
  keymapOverrides: Record<string, string | null>
  cloudSyncEnabled: boolean
  showContextUsage: boolean
  aiSessionLimit: number
  onboardingCompleted: boolean
  featureTourCompleted: boolean
  aiQualityGuideCompleted: boolean
  consistencyReviewEnabled: boolean
  cloudSyncNudgeDismissedAt: number | null
  dailyWordTarget: number
  lintSensitivity: LintSensitivity
  customBannedWords: string[]
  globalMemoryEnabled: boolean
  /** Workload profile id to model provider id. */
  modelWorkloadOverrides: Record<string, string>
}

/** Every field is optional; an override of null is taken away. */
export type AppPreferencesPatch = Partial<
  Omit<AppPreferences, 'modelWorkloadOverrides'> & { modelWorkloadOverrides: Record<string, string | null> }
>

export interface AppPreferencesRequests {
  appPreferencesGet: { input: void; result: AppPreferences }
  appPreferencesUpdate: { input: AppPreferencesPatch; result: AppPreferences }
  appSpeakLanguage: { input: { language: Language }; result: void }
}
