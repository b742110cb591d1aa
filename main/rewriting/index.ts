// Passages and chapters written anew: a page asks for other versions, and their author takes the best.
import type { Subsystem } from '../runtime/index.ts'
import { registerRewriteHandlers } from './handlers.ts'

export const rewritingSubsystem: Subsystem = { registerAgentHandlers: registerRewriteHandlers }
