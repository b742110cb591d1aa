export { registerExportHandlers } from './handlers.ts'
export { removeUnfinishedExports } from './unfinished-files.ts'
