// What was said and done in conversations, as it is stored. Knows no model and no tool.
export { connectRecordPorts } from './ports.ts'
export { countActiveRuns, countSessionsWithActiveRun } from './run-counts.ts'
