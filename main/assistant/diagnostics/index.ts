// What a run's requests took and how they ended. What they said, only while somebody records the conversation.
export { DiagnosticArchive } from './archive.ts'
export { diagnosticsOf, diagnosticsSaved, keepDiagnostics, recordRunDiagnosticEvent } from './runs.ts'
