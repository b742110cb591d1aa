// An answer as pages show it, told from the journal of its run.
export * from './items.ts'
export * from './turn.ts'
