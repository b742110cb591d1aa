// Books taken apart: authors bring them, the assistant reads them, and a report on how they work is what stays.
import { onRunEnd } from '../assistant/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { registerBookHandlers, releaseRunImportMaterials } from './books/index.ts'
import {
  initializeCreativeReferences,
  recoverDeconstructionTasks,
  registerDeletionHandlers,
} from './deletion/index.ts'
import { registerReportHandlers } from './reports/handlers.ts'

export { listReportNotes } from './reports/notes.ts'
export {
  getResearchReport,
  insertResearchReport,
  type PersonalReport,
  readPersonalReports,
} from './reports/reports.ts'

onRunEnd(({ runId }) => releaseRunImportMaterials(runId))

export const researchSubsystem: Subsystem = {
  registerCreativeReferenceHandlers(getDatabase) {
    registerBookHandlers(getDatabase)
    registerDeletionHandlers(getDatabase)
  },
  registerDeconstructionHandlers: registerReportHandlers,
  initializeCreativeReferences,
  recoverDeconstructionTasks,
}
