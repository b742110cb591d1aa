// A novel and everything that makes it up: the stores that every subject after this one reads and writes.
export * from './chapters/index.ts'
export * from './goals/index.ts'
export * from './open-state/index.ts'
export * from './outline/index.ts'
export { connectNovelPorts, type NovelPorts } from './ports.ts'
export * from './projects/index.ts'
export * from './recovery/index.ts'
export { novelSubsystem } from './subsystem.ts'
