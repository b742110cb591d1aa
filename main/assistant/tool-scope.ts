import type { RunRole } from '../../shared/assistant/index.ts'
import { assistantRuntimeLanguage, type LocalDatabase, type NarrativeLanguage } from '../runtime/index.ts'
import { readRunTurnContext, requireRun, requireSession } from './record/index.ts'

/** Whose tools are wanted, and for which conversation. */
export interface ToolScope {
  database: LocalDatabase
  sessionId: string
  scopeType: 'global' | 'project'
  projectId: string | null
  role: RunRole
  /** Of what the program tells the model. */
  language: NarrativeLanguage
  /** Of the author's screen. */
  interfaceLanguage: string
  /** How much the model reads at once, in tokens. Null where no model is asked, or nobody knows. */
  windowTokens: number | null
  /** Without a run the list only tells what would be offered. */
  runId: string | null
  /** Whoever writes another version only looks on: what it reads doesn't count as shown to the conversation. */
  isOnlooker?: true
}

/** As the run's row tells it: the same for the turn that calls a tool and for a page that asks about the call later. */
export const toolScopeOf = (database: LocalDatabase, runId: string): ToolScope =>
  database.read((db) => {
    const { sessionId, role } = requireRun(db, runId)
    const { scopeType, projectId } = requireSession(db, sessionId)
    const interfaceLanguage = readRunTurnContext(db, runId)?.language ?? ''
    const language = assistantRuntimeLanguage(interfaceLanguage)
    return {
      database,
      sessionId,
      scopeType,
      projectId,
      role,
      language,
      interfaceLanguage,
      windowTokens: null,
      runId,
    }
  })
