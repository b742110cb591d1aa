import { DocumentError } from '../assistant/calls/index.ts'
import { NOT_STORABLE, recordPorts } from '../assistant/record/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../runtime/index.ts'
import { helperKind } from './kinds.ts'
import { findSubagent, isAtWork, type Subagent } from './store.ts'

/** How much a helper and whoever has sent it out may write to each other, over all of its activations. */
export const SUBAGENT_COMMUNICATION_POLICY = {
  /** Of the mail that one request brings. */
  requestBytes: 16 * 1024,
  totalMessages: 60,
  /** Unread, for one of the two. */
  pendingMessages: 10,
  questions: 10,
  messageChars: 2000,
  /** Counts only while the assistant is at work in its conversation. */
  parentWaitMs: 10 * 60_000,
}

export interface Mail {
  eventId: string
  sequence: number
  subagentId: string
  kind: 'message' | 'question' | 'reply'
  recipientSessionId: string
  childRunId: string
  content: string
  replyTo: string | null
  createdAt: number
  handledRunId: string | null
  closedReason: string | null
}

const SELECT = `
  SELECT event_id AS eventId, sequence, subagent_id AS subagentId, kind, recipient_session_id AS recipientSessionId,
    child_run_id AS childRunId, content, reply_to AS replyTo, created_at AS createdAt,
    handled_run_id AS handledRunId, closed_reason AS closedReason
  FROM ai_assistant_subagent_events WHERE kind <> 'terminal'`
const PENDING = 'handled_run_id IS NULL AND closed_reason IS NULL'

export const listMail = (connection: Connection, subagentId: string): Mail[] =>
  statement(connection, `${SELECT} AND subagent_id = ? ORDER BY sequence`).all(subagentId) as Mail[]

/** A helper goes on once this has its answer. */
export const findPendingQuestion = (connection: Connection, subagentId: string): Mail | undefined =>
  statement(connection, `${SELECT} AND subagent_id = ? AND kind = 'question' AND ${PENDING}`).get(
    subagentId,
  ) as Mail | undefined

export const findMail = (connection: Connection, eventId: string): Mail | undefined =>
  statement(connection, `${SELECT} AND event_id = ?`).get(eventId) as Mail | undefined

/** What waits for a run: a helper reads only what its present activation was sent. Questions are answered, not delivered. */
export const listUnread = (connection: Connection, sessionId: string, runId: string): Mail[] =>
  statement(
    connection,
    `${SELECT} AND recipient_session_id = ? AND kind <> 'question' AND ${PENDING}
       AND (parent_session_id = recipient_session_id OR child_run_id = ?) ORDER BY sequence`,
  ).all(sessionId, runId) as Mail[]

export const noteRead = (connection: Connection, { eventId }: Pick<Mail, 'eventId'>, runId: string) =>
  statement(connection, 'UPDATE ai_assistant_subagent_events SET handled_run_id = ? WHERE event_id = ?').run(
    runId,
    eventId,
  )

/** What nobody will read any more. What the helper has written still reaches the assistant. */
export const closeMail = (connection: Connection, { id, childSessionId }: Subagent) =>
  connection
    .prepare(
      `UPDATE ai_assistant_subagent_events SET closed_reason = 'activation_ended'
       WHERE subagent_id = ? AND kind <> 'terminal' AND ${PENDING}
         AND (kind = 'question' OR recipient_session_id = ?)`,
    )
    .run(id, childSessionId)

/** The helper goes on in another run, with what it had not read and what it had asked. */
export const reopenMail = (connection: Connection, { id, childRunId }: Subagent, nextRunId: string) =>
  connection
    .prepare(
      `UPDATE ai_assistant_subagent_events SET closed_reason = NULL, child_run_id = ?
       WHERE subagent_id = ? AND child_run_id = ? AND kind <> 'terminal' AND handled_run_id IS NULL`,
    )
    .run(nextRunId, id, childRunId)

/** What a helper on the web reads there could ask it for whatever else it knew. */
export function assertMayHear(
  connection: Connection,
  { id, grant, instructions, parentSessionId }: Subagent,
  content: string,
): void {
  if (helperKind(grant?.profile)?.role !== 'web_helper') return
  const own = listMail(connection, id).filter((mail) => mail.recipientSessionId === parentSessionId)
  if (![instructions, ...own.map((mail) => mail.content)].some((text) => text.includes(content)))
    throw new DocumentError(
      'BRIEF_ONLY',
      'This helper knows nothing of the novel: quote its brief or its own message. For anything new, send out another one.',
    )
}

interface NewMail {
  senderRunId: string
  subagentId: string
  from: 'parent' | 'child'
  kind: 'message' | 'question'
  content: string
}

/** What the assistant writes while its helper waits for an answer is the answer. */
export function sendMail(
  connection: Connection,
  { senderRunId, subagentId, from, kind, content }: NewMail,
  env: Env = systemEnv,
): Mail {
  const helper = findSubagent(connection, subagentId)
  if (!helper || !isAtWork(helper))
    throw new DocumentError(
      'HELPER_ENDED',
      'This helper has ended. Send it back to its task with kind "continue".',
    )
  const { parentSessionId, childSessionId, childRunId, rootRunId, activation } = helper
  const all = listMail(connection, subagentId)
  if (from === 'parent') assertMayHear(connection, helper, content)
  const question = findPendingQuestion(connection, subagentId)
  const isReply = from === 'parent' && question !== undefined
  const [sender, recipient] =
    from === 'parent' ? [parentSessionId, childSessionId] : [childSessionId, parentSessionId]
  if (kind === 'question') {
    if (question)
      throw new DocumentError('QUESTION_OPEN', 'Your last question has no answer yet. Ask one at a time.')
    const { questions } = SUBAGENT_COMMUNICATION_POLICY
    if (all.filter((mail) => mail.kind === 'question').length >= questions)
      throw new DocumentError(
        'QUESTIONS_SPENT',
        'You have asked all your questions. Decide, and say so in your report.',
      )
  }
  // A question keeps the place of its answer free.
  const reserved = isReply ? 0 : Number(question !== undefined || kind === 'question')
  const unread = all.filter(
    ({ recipientSessionId, handledRunId, closedReason }) =>
      recipientSessionId === recipient && !handledRunId && !closedReason,
  )
  const { totalMessages, pendingMessages } = SUBAGENT_COMMUNICATION_POLICY
  if (!isReply && (all.length + reserved >= totalMessages || unread.length >= pendingMessages))
    throw new DocumentError(
      'MAILBOX_FULL',
      'No more messages fit. Put the rest into your report, or wait until they are read.',
    )
  const kept = recordPorts.whatMayBeStored(connection, { runId: senderRunId, kind: 'mail' }, content)
  if (!kept) throw new DocumentError(NOT_STORABLE.code, NOT_STORABLE.message)
  const eventId = env.uuid()
  connection
    .prepare(
      `INSERT INTO ai_assistant_subagent_events (event_id, subagent_id, parent_session_id, parent_run_id,
         child_session_id, child_run_id, created_at, kind, sender_session_id, recipient_session_id, sender_run_id,
         activation, content, reply_to) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      eventId,
      subagentId,
      parentSessionId,
      rootRunId,
      childSessionId,
      childRunId,
      env.now(),
      isReply ? 'reply' : kind,
      sender,
      recipient,
      senderRunId,
      activation,
      kept,
      isReply ? question.eventId : null,
    )
  if (isReply) noteRead(connection, question, senderRunId)
  return findMail(connection, eventId)!
}
