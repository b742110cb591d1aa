// Books taken apart: authors bring them, the assistant reads them, and a report on how they work is what stays.
import { onRunEnd } from '../assistant/index.ts'
import { logErrorMetadata, type Subsystem } from '../runtime/index.ts'
import { clearReferenceStages, registerBookHandlers, releaseRunImportMaterials } from './books/index.ts'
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
  registerCreativeReferenceHandlers: registerBookHandlers,
  registerDeconstructionHandlers: registerReportHandlers,
  async initializeCreativeReferences(database) {
    try {
      await database.writeTransaction((db) => clearReferenceStages(db))
    } catch (error) {
      // Every novel waits for this step, and none of them needs it.
      logErrorMetadata('[research] What the last start left of books could not be cleared', error)
    }
  },
}
