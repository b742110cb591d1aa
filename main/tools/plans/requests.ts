/*
 * Answers two requests from pages: for the plan now in force in a conversation, and for the plan
 * that a given tool call committed. The first puts current names to the stored ids, while the
 * second returns what was prepared and stored with the call itself. Where there is no such plan,
 * both answer null.
 */
import { z } from 'zod'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import { storedToolIntent } from '../../assistant/calls/index.ts'
import {
  getActivePlanSet,
  novelOfSession,
  readToolInstance,
  readToolResult,
  requireSession,
} from '../../assistant/record/index.ts'
import { answer } from '../../ipc/index.ts'
import type { Connection, DatabaseAccessor } from '../../runtime/index.ts'
import type { PreparedPlan } from './change.ts'
import { nameWritingPlan } from './names.ts'

const id = z.string().min(1).max(128)

/** What pages show of a conversation's plan, and of one that a call has made earlier. */
export function answerPlans(getDatabase: DatabaseAccessor): void {
  answer('aiAssistantGetActivePlan', z.object({ sessionId: id }), ({ sessionId }) =>
    getDatabase().read((connection) => {
      const plan = getActivePlanSet(connection, sessionId)
      const projectId = projectOf(connection, sessionId)
      if (!plan || !projectId) return null
      const { batchId } = plan
      // Compared by batchId, so a batch that took over another plan of this session does not mark
      // the present one.
      const handedToHostedBatch = wasHandedToHostedBatch(connection, sessionId, batchId)
      return { sessionId, batchId, handedToHostedBatch, ...nameWritingPlan(connection, projectId, plan) }
    }),
  )
  answer(
    'aiAssistantGetCommittedPlan',
    z.object({ sessionId: id, toolInstanceId: id }),
    async ({ sessionId, toolInstanceId }) => {
      const call = getDatabase().read((connection) => readToolInstance(connection, toolInstanceId))
      // Covers an unknown call as well as one from another conversation: in both cases the session
      // ids differ.
      if (call?.sessionId !== sessionId) return null
      if (call.toolName === 'write_chapter_plan') {
        // Loaded on demand, as just calls under this tool name keep their plan in the older form.
        const { describeCommittedPlan } = await import('./earlier/committed-plan.ts')
        return getDatabase().read((connection) =>
          describeCommittedPlan(connection, call, projectOf(connection, sessionId)),
        )
      }
      if (call.toolName !== 'manage_chapter_plans') return null
      return getDatabase().read((connection) => {
        const isCommitted = asObject(readToolResult(connection, call.id))?.status === 'committed'
        // The fallback makes one null out of several cases: a call not committed gives false, one
        // without a stored intent gives undefined, and a cleared plan has no after.
        return (isCommitted && storedToolIntent<PreparedPlan>(connection, call)?.change.after) || null
      })
    },
  )
}

/**
 * May yield nothing for a session without a novel; the handler for the active plan then answers
 * null instead of looking up names.
 */
const projectOf = (connection: Connection, sessionId: string) =>
  novelOfSession(connection, { sessionId, projectId: requireSession(connection, sessionId).projectId })

/** Whoever plans anew after such a batch has stopped has a plan of their own again. */
const wasHandedToHostedBatch = (connection: Connection, sessionId: string, planId: string): boolean =>
  connection
    .prepare(
      `SELECT 1 FROM hosted_batches
       WHERE origin_session_id = ? AND json_valid(plan_snapshot_json) AND plan_snapshot_json ->> '$.batchId' = ?`,
    )
    .get(sessionId, planId) !== undefined
