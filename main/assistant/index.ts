import type { Subsystem } from '../runtime/index.ts'
import { countActiveRuns, countSessionsWithActiveRun } from './record/index.ts'

export { connectAssistantPorts, type ToolScope } from './ports.ts'

export const assistantSubsystem: Subsystem = { countActiveRuns, countSessionsWithActiveRun }
