export { registerExportHandlers } from './handlers.ts'
