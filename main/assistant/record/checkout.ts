import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { listTemplateNovels, rewindTemplateApplications } from '../../templates/index.ts'
import { forgetHeard, listHelperSessions } from './helpers.ts'
import { returnToNovel, takeCommandBack } from './pitch/index.ts'
import { clearActivePlanSet } from './plans.ts'
import { forgetNotificationsOfGoneRuns } from './runs/notification.ts'
import { deleteSessionTree } from './sessions/session-trees.ts'
import { resetTitle } from './sessions/sessions.ts'

/** What is taken back with a message: everything of the conversation from its place on. */
interface CheckoutAnchor {
  /** Among the messages. */
  sequence: number
  turnSequence: number
  /** Of its first part. */
  ordinal: number
}

/** Only a message with which a run began can be taken back. */
export function requireCheckoutMessage(
  connection: Connection,
  sessionId: string,
  messageId: string,
): CheckoutAnchor {
  const anchor = connection
    .prepare(
      `SELECT m.sequence, r.turn_sequence AS turnSequence, min(p.ordinal) AS ordinal
       FROM ai_assistant_messages m
       JOIN ai_assistant_runs r ON r.id = m.run_id AND r.user_message_id = m.id AND r.session_id = m.session_id
       JOIN ai_assistant_message_parts p ON p.message_id = m.id
       WHERE m.id = ? AND m.session_id = ? AND m.role = 'user' GROUP BY m.id`,
    )
    .get(messageId, sessionId) as CheckoutAnchor | undefined
  if (!anchor) throw new AppIpcError('NOT_FOUND', 'The authored message is no longer available.')
  return anchor
}

/** The conversations of helpers that are at the service of runs which go with a message. */
export const listHelpersTakenBack = (
  connection: Connection,
  sessionId: string,
  messageId: string,
): string[] =>
  listHelperSessions(
    connection,
    { sessionId, turnSequence: requireCheckoutMessage(connection, sessionId, messageId).turnSequence },
    'active_parent_run_id',
  )

interface Beginning {
  toolName: 'create_project' | 'manage_chapter_plans'
  ordinal: number
  projectId: string | null
}

/** Calls that have given the conversation something to work on. What was only proposed has not. */
const listBeginnings = (connection: Connection, sessionId: string): Beginning[] =>
  connection
    .prepare(
      `SELECT tool_name AS toolName, ordinal, json_extract(payload_json, '$.result.projectId') AS projectId
       FROM ai_assistant_message_parts
       WHERE session_id = ? AND tool_name IN ('create_project', 'manage_chapter_plans')
         AND id IN (SELECT tool_instance_id FROM tool_write_receipts)
       ORDER BY ordinal`,
    )
    .all(sessionId) as Beginning[]

/**
 * Takes a conversation back to before one of the author's messages, in the transaction that stores another one in its place.
 * What the runs have written stays written. A summary of what was said before it still holds.
 */
export function checkoutMessage(
  connection: Connection,
  sessionId: string,
  messageId: string,
  env: Env = systemEnv,
): void {
  const anchor = requireCheckoutMessage(connection, sessionId, messageId)
  const given = { sessionId, ...anchor, now: env.now() }
  const run = (sql: string) => connection.prepare(sql).run(given)
  const begun = listBeginnings(connection, sessionId)
  const isTakenBack = (tool: Beginning['toolName']) =>
    begun.some(({ toolName, ordinal }) => toolName === tool && ordinal >= anchor.ordinal)
  const first = connection
    .prepare("SELECT min(sequence) FROM ai_assistant_messages WHERE session_id = ? AND role = 'user'")
    .pluck()
    .get(sessionId)
  if (first === anchor.sequence) resetTitle(connection, sessionId)

  run('DELETE FROM agent_loaded_skills WHERE session_id = @sessionId')
  run(
    `DELETE FROM ai_assistant_compaction_checkpoints
     WHERE session_id = @sessionId AND covers_through_ordinal >= @ordinal`,
  )
  for (const helper of listHelperSessions(connection, given, 'parent_run_id'))
    deleteSessionTree(connection, helper)
  forgetHeard(connection, given)
  takeCommandBack(connection, given)
  run('DELETE FROM ai_assistant_messages WHERE session_id = @sessionId AND sequence >= @sequence')
  run('DELETE FROM ai_assistant_runs WHERE session_id = @sessionId AND turn_sequence >= @turnSequence')
  forgetNotificationsOfGoneRuns(connection)
  run(
    `UPDATE ai_assistant_sessions
     SET latest_marker_message_id = NULL, last_seen_terminal_run_id = NULL, updated_at = @now
     WHERE id = @sessionId`,
  )
  if (isTakenBack('manage_chapter_plans')) clearActivePlanSet(connection, sessionId)
  const letGo = rewindTemplateApplications(connection, sessionId)
  if (!isTakenBack('create_project') && letGo.length === 0) return
  const made = begun.flatMap(({ toolName, ordinal, projectId }) =>
    toolName === 'create_project' && ordinal < anchor.ordinal ? (projectId ?? []) : [],
  )
  const left = [...made, ...listTemplateNovels(connection, sessionId)]
  returnToNovel(connection, sessionId, findNewest(connection, left))
}

const findNewest = (connection: Connection, projectIds: readonly string[]): string | null =>
  (connection
    .prepare(
      `SELECT id FROM projects WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       ORDER BY created_at DESC, rowid DESC LIMIT 1`,
    )
    .pluck()
    .get(JSON.stringify(projectIds)) as string | undefined) ?? null
