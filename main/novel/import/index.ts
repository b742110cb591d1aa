export { registerImportHandlers } from './handlers.ts'
