// Passages and chapters written anew: a page asks for other versions, and their author takes the best.
import type { Subsystem } from '../runtime/index.ts'
import { registerForkHandlers } from './chapters/handlers.ts'
import { registerRewriteHandlers } from './handlers.ts'

export const rewritingSubsystem: Subsystem = {
  registerAgentHandlers(getDatabase) {
    registerRewriteHandlers(getDatabase)
    registerForkHandlers(getDatabase)
  },
}
