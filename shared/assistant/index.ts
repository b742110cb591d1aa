// What pages and main process know of the assistant. The tables stand in files of their own: a page that only needs
// types does not load them.
export * from './attachments.ts'
export type { DocumentKind } from './document-kinds.ts'
export * from './plans.ts'
export * from './records.ts'
export * from './references.ts'
export * from './requests.ts'
export * from './run-errors.ts'
export * from './run-role.ts'
export * from './tools.ts'
export * from './world-changes.ts'
