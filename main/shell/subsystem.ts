import type { Subsystem } from '../runtime/index.ts'
import { accountServices, registerAccountDeletionHandlers, registerAuthHandlers } from './account/index.ts'
import {
  collectAssistantImages,
  registerAssistantImageHandlers,
  sweepStaleStagedMedia,
} from './media/index.ts'
import { registerNotificationHandlers } from './notifications/index.ts'
import { createAppPreferencesHandlers } from './preferences/handlers.ts'

const nothing = () => {}

export const shellSubsystem: Subsystem = {
  registerAuthHandlers: () => registerAuthHandlers(accountServices()),
  registerAccountDeletionHandlers: () => registerAccountDeletionHandlers(accountServices()),
  registerAppPreferencesHandlers: createAppPreferencesHandlers({
    cloudSyncChanged: nothing,
    automaticUpdatesChanged: nothing,
  }),
  registerNotificationHandlers,
  registerAssistantImageHandlers,
  collectAssistantImages,
  sweepStaleStagedMedia: async (paths) => {
    await sweepStaleStagedMedia(undefined, paths)
  },
}
