// Books taken apart: authors bring them, the assistant reads them, and a report on how they work is what stays.
import { connectAssistantPorts, onRunEnd } from '../assistant/index.ts'
import { connectRecordPorts } from '../assistant/record/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { connectToolPorts, registerDocuments, registerTools } from '../tools/index.ts'
import { registerBookHandlers, releaseRunImportMaterials } from './books/index.ts'
import {
  initializeCreativeReferences,
  recoverDeconstructionTasks,
  registerDeletionHandlers,
} from './deletion/index.ts'
import { answerEarlierReadings } from './earlier/requests.ts'
import './earlier/notes.ts'
import { heldValues, isResearchRun, seesBook, weighOwnWords, whatMayBeStored } from './material/index.ts'
import { describeResearch } from './references.ts'
import { registerReportHandlers } from './reports/handlers.ts'
import { registerLibraryHandlers } from './reports/library.ts'

export { isResearchRun, rememberReadText } from './material/index.ts'
export { forgetReadPage, recordReadPage } from './pages/index.ts'
export { connectResearchPorts } from './ports.ts'
export { retainOfficialReport } from './reports/official.ts'
export { listReportNotes } from './reports/notes.ts'
export { delegateReading } from './tasks/index.ts'
export { officialItem, ownItem, readArgumentsOf } from './tools/report-choice.ts'
export { getResearchReport, insertResearchReport, readPersonalReports } from './reports/reports.ts'

// These calls run as soon as this module is imported, before the subsystem's register methods can
// be called. They pass functions of research into the assistant, its record and the tools.
connectAssistantPorts({ describeResearch, seesBorrowedWords: seesBook, weighOwnWords })
connectRecordPorts({ whatMayBeStored, readsBook: isResearchRun, realValues: heldValues })
// Turned round on purpose: a run that counts as research gets false here and may read no files.
connectToolPorts({ mayReadFiles: (connection, runId) => !isResearchRun(connection, runId) })
// Tools and report documents are given as functions with a dynamic import, so their modules are
// loaded when the function is called and not together with this one.
registerTools(async () => (await import('./tools/index.ts')).researchTools)
registerDocuments(async () => [(await import('./reports/report-documents.ts')).reportTexts])
// Import materials are released by run id, when that run ends.
onRunEnd(({ runId }) => releaseRunImportMaterials(runId))

/**
 * The register methods only pass the database accessor on to the handlers.
 */
export const researchSubsystem: Subsystem = {
  registerCreativeReferenceHandlers(getDatabase) {
    registerBookHandlers(getDatabase)
    registerDeletionHandlers(getDatabase)
  },
  // Requests about earlier readings are registered here, beside those for reports and the library.
  registerDeconstructionHandlers(getDatabase) {
    registerReportHandlers(getDatabase)
    registerLibraryHandlers(getDatabase)
    answerEarlierReadings(getDatabase)
  },
  initializeCreativeReferences,
  recoverDeconstructionTasks,
}
