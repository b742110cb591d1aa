// The story world: who is where, who knows what, and which promise is still open, at any chapter of the book.
export * from './memories/index.ts'
export { storySubsystem } from './subsystem.ts'
