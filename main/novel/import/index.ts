export { registerImportHandlers } from './handlers.ts'
export { parseReferenceInWorker } from './parse-reference.ts'
