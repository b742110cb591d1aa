import { z } from 'zod'
import type { ToolReview } from '../../../shared/assistant/index.ts'
import { documentFailure } from '../../assistant/calls/index.ts'
import { toolScopeOf } from '../../assistant/index.ts'
import { readToolInstance, type ToolInstance } from '../../assistant/record/index.ts'
import { answer, AppIpcError } from '../../ipc/index.ts'
import type { DatabaseAccessor, LocalDatabase } from '../../runtime/index.ts'
import { createAssistantTools } from '../catalogue/registry.ts'
import type { BoundTool } from '../execution/bind.ts'

const id = z.string().min(1).max(128)
const storedCall = z.object({ sessionId: id, runId: id, toolInstanceId: id })
type StoredCall = z.infer<typeof storedCall>

/** What the refusal of a call says about the thing that it is about. */
const OUTDATED: Partial<Record<string, 'conflict' | 'gone' | 'novelGone'>> = {
  CONFLICT: 'conflict',
  BASE_REVISION_CONFLICT: 'conflict',
  DOCUMENT_NOT_FOUND: 'gone',
  OBJECT_UNAVAILABLE: 'gone',
  chapter_not_found: 'gone',
  PROJECT_UNAVAILABLE: 'novelGone',
}

/** What a card asks of the tool whose call it shows. */
export function answerReviews(getDatabase: DatabaseAccessor): void {
  answer('aiAssistantGetChapterToolPreview', storedCall, async (which): Promise<ToolReview> => {
    const { tool, call } = await toolOf(getDatabase(), which)
    try {
      return (await tool?.review(call)) ?? { status: 'unavailable' }
    } catch (error) {
      // What can't be done any longer can't be shown either, but its author should know why.
      const refused = documentFailure(error)
      if (refused) return { status: OUTDATED[refused.code] ?? 'unavailable' }
      throw error
    }
  })
  answer('aiAssistantUndoToolWrite', storedCall, async (which) => {
    const { tool, call } = await toolOf(getDatabase(), which)
    try {
      await tool?.undo(call)
    } catch (error) {
      const refused = documentFailure(error)
      throw refused ? new AppIpcError(refused.code, refused.message) : error
    }
  })
}

async function toolOf(
  database: LocalDatabase,
  { sessionId, runId, toolInstanceId }: StoredCall,
): Promise<{ tool: BoundTool | undefined; call: ToolInstance }> {
  const call = database.read((connection) => readToolInstance(connection, toolInstanceId))
  if (call?.runId !== runId || call.sessionId !== sessionId)
    throw new AppIpcError('NOT_FOUND', 'This run has no such call.')
  const tools = await createAssistantTools(toolScopeOf(database, runId))
  return { tool: tools.find(({ name }) => name === call.toolName), call }
}
