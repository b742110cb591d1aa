// A novel as pages and main process speak of it.
export * from './chapter-blocks.ts'
export * from './export-plan.ts'
export * from './file-requests.ts'
export * from './options.ts'
export * from './records.ts'
export * from './recovery.ts'
export * from './requests.ts'
export * from './snapshots.ts'
