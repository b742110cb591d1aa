/*
 * Ties the handlers of the novel's parts to the steps that a `Subsystem` offers. Two steps cover
 * several parts and pass the same `getDatabase` on to each; the others are the parts' own
 * functions. `chapterDocumentSteps` is spread in last, so a step it defines would replace one of
 * the same name above it.
 */
import type { Subsystem } from '../runtime/index.ts'
import { registerChapterHandlers } from './chapters/index.ts'
import { registerCoverHandlers } from './covers/index.ts'
import { chapterDocumentSteps } from './documents/index.ts'
import { registerExportHandlers } from './export/index.ts'
import { registerDashboardHandlers, registerWritingStatsHandlers } from './goals/index.ts'
import { registerImportHandlers } from './import/index.ts'
import { registerOutlineHandlers, registerWritingTaskHandlers } from './outline/index.ts'
import { registerProjectHandlers } from './projects/index.ts'
import { registerPurgeHandlers } from './purge/index.ts'
import { registerRecoveryHandlers } from './recovery/index.ts'
import { registerRevisionHandlers } from './revisions/index.ts'

/** What the novels do when the program reaches its steps. */
export const novelSubsystem: Subsystem = {
  registerProjectHandlers: (getDatabase) => {
    registerProjectHandlers(getDatabase)
    registerPurgeHandlers(getDatabase)
    registerImportHandlers(getDatabase)
    registerCoverHandlers(getDatabase)
  },
  // Revisions and recovery have no entry of their own in this object, so a handler group dropped
  // here would never be registered by it.
  registerChapterHandlers: (getDatabase) => {
    registerChapterHandlers(getDatabase)
    registerRevisionHandlers(getDatabase)
    registerRecoveryHandlers(getDatabase)
  },
  registerExportHandlers,
  registerOutlineHandlers,
  registerWritingTaskHandlers,
  registerDashboardHandlers,
  registerWritingStatsHandlers,
  ...chapterDocumentSteps,
}
