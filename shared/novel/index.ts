// A novel as pages and main process speak of it. The schemas of its inputs stand in `inputs.ts`, which only
// the main process loads.
export * from './options.ts'
export * from './records.ts'
export * from './requests.ts'
export * from './snapshots.ts'
