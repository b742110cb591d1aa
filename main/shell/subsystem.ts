/*
 * Gathers the handlers and background jobs of the shell into the one object that the runtime
 * expects as a subsystem. Entries written out as functions supply arguments that the caller does
 * not pass, such as the account services or the voice state.
 */
import type { Subsystem } from '../runtime/index.ts'
import { accountServices, registerAccountDeletionHandlers, registerAuthHandlers } from './account/index.ts'
import { registerAppHandlers } from './application/handlers.ts'
import {
  collectAssistantImages,
  registerAssistantImageHandlers,
  sweepStaleStagedMedia,
} from './media/index.ts'
import { registerNotificationHandlers } from './notifications/index.ts'
import { registerAppPreferencesHandlers } from './preferences/handlers.ts'
import { registerLocalDataResetHandlers } from './reset/index.ts'
import { registerLocalStorageHandlers, startStorageMaintenance } from './storage/index.ts'
import { registerUnsavedTextHandlers } from './unsaved/unsaved-texts.ts'
import { registerUpdateHandlers, resumeUpdateChecks } from './updates/index.ts'
import { voiceSteps } from './voice/handlers.ts'

/**
 * The voice steps are spread first, so an entry below would win over one of the same name.
 */
export const shellSubsystem: Subsystem = {
  ...voiceSteps,
  registerAppHandlers,
  registerLocalDataResetHandlers,
  registerLocalStorageHandlers,
  // Maintenance asks the voice check before every turn, so a recording that begins during a batch
  // stops further turns.
  startStorageMaintenance: (database, paths) =>
    startStorageMaintenance(database, paths, voiceSteps.isVoiceCapturing),
  registerAuthHandlers: () => registerAuthHandlers(accountServices()),
  registerAccountDeletionHandlers: () => registerAccountDeletionHandlers(accountServices()),
  registerAppPreferencesHandlers,
  registerUnsavedTextHandlers,
  registerUpdateHandlers,
  resumeUpdateChecks,
  registerNotificationHandlers,
  registerAssistantImageHandlers,
  collectAssistantImages,
  // Awaited without a return, so the caller learns when the sweep has ended but gets no value from
  // it.
  sweepStaleStagedMedia: async (paths) => {
    await sweepStaleStagedMedia(undefined, paths)
  },
}
