/*
 * Answers what a card asks about a stored call: what it would change or has changed, and to undo
 * it. Both requests first go through toolOf, which finds the call and rebuilds the tools of its
 * run, and then hand the call to the tool of the same name.
 */
import { z } from 'zod'
import { documentFailure } from '../../assistant/calls/index.ts'
import { toolScopeOf } from '../../assistant/index.ts'
import { readToolInstance, type ToolInstance } from '../../assistant/record/index.ts'
import { answer, AppIpcError } from '../../ipc/index.ts'
import type { DatabaseAccessor, LocalDatabase } from '../../runtime/index.ts'
import { createAssistantTools } from '../catalogue/registry.ts'
import type { BoundTool } from '../execution/bind.ts'
import { reviewOrProposal } from './proposal.ts'

const id = z.string().min(1).max(128)
const storedCall = z.object({ sessionId: id, runId: id, toolInstanceId: id })
type StoredCall = z.infer<typeof storedCall>

/** What a card asks of the tool whose call it shows. */
export function answerReviews(getDatabase: DatabaseAccessor): void {
  answer('aiAssistantGetChapterToolPreview', storedCall, async (which) => {
    const { tool, call } = await toolOf(getDatabase(), which)
    // A tool that no longer exists gives undefined, which reviewOrProposal shows as unavailable.
    return reviewOrProposal(() => tool?.review(call))
  })
  answer('aiAssistantUndoToolWrite', storedCall, async (which) => {
    const { tool, call } = await toolOf(getDatabase(), which)
    try {
      await tool?.undo(call)
    } catch (error) {
      // Known document failures keep their code on the way to the window; anything else is thrown
      // on as it is.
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
  // A missing call fails the first comparison, since undefined is not a run id. The ids must fit
  // together, so a call can't be reached through another run or session.
  if (call?.runId !== runId || call.sessionId !== sessionId)
    throw new AppIpcError('NOT_FOUND', 'This run has no such call.')
  const tools = await createAssistantTools(toolScopeOf(database, runId))
  return { tool: tools.find(({ name }) => name === call.toolName), call }
}
