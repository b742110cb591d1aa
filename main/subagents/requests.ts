/*
 * Answers two requests from pages: the helpers that a conversation has sent out, newest first, and
 * one helper with its mail. Each answer is put together inside a single database read, and nothing
 * here writes. Stored helpers and mails pass through pure mappings, which add what the helper's
 * row lacks: a pending question, and the run's start, error code and quoted error.
 */
import { z } from 'zod'
import { isRunErrorCode } from '../../shared/assistant/run-errors.ts'
import type { SubagentMessage, SubagentSummary } from '../../shared/subagents/index.ts'
import { cutText } from '../../shared/text/index.ts'
import { findRun } from '../assistant/record/index.ts'
import { answer } from '../ipc/index.ts'
import { type Connection, type DatabaseAccessor, statement } from '../runtime/index.ts'
import { findPendingQuestion, listMail, type Mail } from './mailbox.ts'
import { deliveryStatusOf, findSubagent, isAtWork, listSentOut, type Subagent } from './store.ts'

const id = z.string().min(1).max(128)
const PREVIEW_LENGTH = 300

/** What pages show of the helpers of a conversation. */
export function answerHelpers(getDatabase: DatabaseAccessor): void {
  answer('aiAssistantSubagentsList', z.object({ parentSessionId: id }), ({ parentSessionId }) =>
    getDatabase().read((db) => listSentOut(db, parentSessionId).map((helper) => summaryOf(db, helper))),
  )
  answer('aiAssistantSubagentConversation', z.object({ subagentId: id }), ({ subagentId }) =>
    getDatabase().read((db) => {
      const helper = findSubagent(db, subagentId)
      if (!helper) return null
      const { parentSessionId, instructions } = helper
      const messages = listMail(db, subagentId).map((mail) => messageOf(helper, mail))
      return { ...summaryOf(db, helper), parentSessionId, instructions, messages }
    }),
  )
}

function summaryOf(connection: Connection, helper: Subagent): SubagentSummary {
  const {
    id: subagentId,
    label,
    childSessionId,
    childRunId,
    parentRunId,
    delivery,
    errorMessage,
    createdAt,
  } = helper
  // The store reports a stored 'waiting_parent' as 'running', so waiting has to be derived from an
  // open question.
  const isWaiting = isAtWork(helper) && findPendingQuestion(connection, subagentId) !== undefined
  // With ||, an empty conclusion also gives way to the error message. Sending a helper back clears
  // both columns, so the preview is null until that activation ends.
  const said = delivery?.conclusion || errorMessage
  const run = findRun(connection, childRunId)
  const errorCode = helper.status === 'error' ? run?.errorCode : null
  // Left behind means interrupted although the run that last sent it out or back has completed.
  return {
    id: subagentId,
    label,
    status: isWaiting ? 'waiting_parent' : helper.status,
    deliveryStatus: deliveryStatusOf(helper),
    childSessionId,
    childRunId,
    parentRunId,
    resultPreview: said ? cutText(said, PREVIEW_LENGTH) : null,
    errorCode: isRunErrorCode(errorCode) ? errorCode : null,
    errorQuote: helper.status === 'error' ? readQuote(connection, childRunId) : null,
    isLeftBehind: helper.status === 'interrupted' && findRun(connection, parentRunId)?.status === 'completed',
    createdAt,
    startedAt: run?.startedAt ?? createdAt,
  }
}

/**
 * A JSON true comes out of ->> as 1 and a missing isQuote as NULL, so only events flagged as
 * quotes match.
 */
function readQuote(connection: Connection, runId: string): string | null {
  const said = statement(
    connection,
    `SELECT payload_json ->> 'message' FROM ai_assistant_run_events
     WHERE run_id = ? AND event_type = 'error' AND payload_json ->> 'isQuote'`,
  )
    .pluck()
    .get(runId) as string | undefined
  return said ? cutText(said, PREVIEW_LENGTH) : null
}

/**
 * A closing reason outranks a handling run: mail that has both shows as 'closed', not 'read'.
 */
const messageOf = (
  { childSessionId }: Subagent,
  { eventId, kind, content, createdAt, recipientSessionId, handledRunId, closedReason }: Mail,
): SubagentMessage => ({
  eventId,
  kind,
  content,
  createdAt,
  fromParent: recipientSessionId === childSessionId,
  state: closedReason ? 'closed' : handledRunId ? 'read' : 'sent',
})
