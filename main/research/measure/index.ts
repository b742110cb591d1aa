// What the program itself counts in a book that was read, and whether a report quotes it word by word.
export { type ReadUnit, readReportSourceMaterial } from './material.ts'
export { measureReport } from './measure-in-thread.ts'
