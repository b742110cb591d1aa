import type { Subsystem } from '../runtime/index.ts'

/** What the story world does when the program reaches its steps. */
export const storySubsystem: Subsystem = {}
