import type { WritingPlan } from '../../../../shared/assistant/index.ts'
import { asObject } from '../../../../shared/assistant/tool-input/index.ts'
import { readToolResult, type ToolInstance } from '../../../assistant/record/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { describePlanDraft } from '../../documents/earlier/kinds/plans.ts'

/** The plan that a call of an earlier version has made: it stands in a draft, of which the call knew the address alone. */
export function describeCommittedPlan(
  connection: Connection,
  call: ToolInstance,
  projectId: string | null,
): WritingPlan | null {
  const { ok, status, draftPath, draftRevision } = asObject(readToolResult(connection, call.id)) ?? {}
  if (ok !== true || status !== 'committed' || typeof draftPath !== 'string') return null
  const content = connection
    .prepare(
      `SELECT content FROM agent_document_drafts
       WHERE session_id = ? AND kind = 'plan-set' AND status = 'committed' AND revision = ? AND instr(?, id)`,
    )
    .pluck()
    .get(call.sessionId, draftRevision, draftPath) as string | undefined
  return content === undefined ? null : describePlanDraft(connection, { content, projectId })
}
