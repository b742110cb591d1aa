// Who works on which book, what of it was read, and what is written down before there is a report.
export { isSameAddress } from './addresses.ts'
export * from './authority.ts'
export * from './drafts.ts'
export * from './readers.ts'
export * from './reading-scope.ts'
export * from './spans.ts'
export * from './workspace.ts'
