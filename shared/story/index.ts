// The story world as pages and main process speak of it: the assets of a novel, and what its ledger says of them.
export * from './asset-details.ts'
export * from './assets.ts'
export * from './ledger.ts'
export * from './limits.ts'
export * from './memories.ts'
export * from './plotlines.ts'
export * from './timeline.ts'
