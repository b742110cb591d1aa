// Every text that a model reads from the program, apart from what tools say of themselves: those stand with the tools.
export * from './draft-copy.ts'
export * from './fill-copy.ts'
export * from './novel-copy.ts'
export * from './run-copy.ts'
export * from './summary-copy.ts'
export * from './system-copy.ts'
export * from './title-copy.ts'
