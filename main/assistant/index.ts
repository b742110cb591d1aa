import type { Subsystem } from '../runtime/index.ts'
import { countActiveRuns, countSessionsWithActiveRun } from './run-counts.ts'

export const assistantSubsystem: Subsystem = { countActiveRuns, countSessionsWithActiveRun }
