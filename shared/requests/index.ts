// What pages and main process say to each other.
export * from './account.ts'
export * from './data-change.ts'
export * from './error-record.ts'
export { type RefusalReason } from './refusals.ts'
export { PUSHES, type PushKey, type RequestKey, type RequestRule, REQUESTS } from './table.ts'
export type { RequestInput, RequestResult } from './types.ts'
export type { UnsavedText } from './unsaved.ts'
