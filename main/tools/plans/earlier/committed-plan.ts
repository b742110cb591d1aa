import { asObject } from '../../../../shared/assistant/tool-input/index.ts'
import { documentFailure } from '../../../assistant/calls/index.ts'
import {
  type ActivePlanSet,
  parsePlanSet,
  readToolResult,
  type ToolInstance,
} from '../../../assistant/record/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { parseDocumentYaml } from '../../yaml/parse.ts'

const MAX_CHARS = 1_000_000

/** The plan that a call of an earlier version has made: it stands in a draft, of which the call knew the address alone. */
export function readCommittedPlan(connection: Connection, call: ToolInstance): ActivePlanSet | null {
  const { ok, status, draftPath, draftRevision } = asObject(readToolResult(connection, call.id)) ?? {}
  if (ok !== true || status !== 'committed' || typeof draftPath !== 'string') return null
  const content = connection
    .prepare(
      `SELECT content FROM agent_document_drafts
       WHERE session_id = ? AND kind = 'plan-set' AND status = 'committed' AND revision = ? AND instr(?, id)`,
    )
    .pluck()
    .get(call.sessionId, draftRevision, draftPath) as string | undefined
  if (content === undefined) return null
  try {
    return parsePlanSet(parseDocumentYaml(content, MAX_CHARS))
  } catch (error) {
    if (documentFailure(error)) return null
    throw error
  }
}
