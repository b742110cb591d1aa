import type { AppPreferences } from './requests.ts'

/** What an author who has chosen nothing gets, and what a page assumes until it has been told. */
export const DEFAULT_PREFERENCES: AppPreferences = {
  autoUpdateEnabled: true,
  skippedUpdateVersion: null,
  keymapOverrides: {},
  cloudSyncEnabled: false,
  showContextUsage: false,
  aiSessionLimit: 100,
  onboardingCompleted: false,
  featureTourCompleted: false,
  aiQualityGuideCompleted: false,
  consistencyReviewEnabled: true,
  cloudSyncNudgeDismissedAt: null,
  dailyWordTarget: 2000,
  lintSensitivity: 'medium',
  customBannedWords: [],
  globalMemoryEnabled: true,
  modelWorkloadOverrides: {},
}
