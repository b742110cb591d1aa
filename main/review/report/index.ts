// How a chapter reads: its beats, its texture, its ending, and the opening of the book.
export { abortBeatAnnotations } from './annotate.ts'
export { registerReportHandlers } from './handlers.ts'
