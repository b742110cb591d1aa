// Skills: packages of instructions that the assistant loads when it needs them.
export * from './marketplace.ts'
export * from './records.ts'
export * from './requests.ts'
export * from './rules.ts'
