import type { AiAssistantSession } from '../../../../shared/assistant/index.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import { isLiveProject, requireProject } from '../../../novel/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../../runtime/index.ts'
import { findDelegation } from '../helpers.ts'
import { readRunTurnContext } from '../runs/turn-context.ts'
import { requireSession } from '../sessions/sessions.ts'
import { consumeIntoProject } from './briefs.ts'

/** What a conversation is at work on at the author's command, and the novel that came of it. */
interface ActiveAgentCommand {
  name: string
  projectId: string | null
}

export const CREATE_NOVEL = 'create-novel'

interface CommandState {
  name: string | null
  projectId: string | null
}

const readState = (connection: Connection, sessionId: string): CommandState | undefined =>
  connection
    .prepare(
      'SELECT active_command AS name, active_command_project_id AS projectId FROM ai_assistant_sessions WHERE id = ?',
    )
    .get(sessionId) as CommandState | undefined

function requireState(connection: Connection, sessionId: string): CommandState {
  const state = readState(connection, sessionId)
  if (!state) throw new AppIpcError('NOT_FOUND', `Session '${sessionId}' not found.`, { sessionId })
  return state
}

const conflict = (sessionId: string, what: string) =>
  new AppIpcError('CONFLICT', `Session '${sessionId}' has no ${what}`, { sessionId })

export function getActiveAgentCommand(connection: Connection, sessionId: string): ActiveAgentCommand | null {
  const { name = null, projectId = null } = readState(connection, sessionId) ?? {}
  return name === null ? null : { name, projectId }
}

/**
 * The commands by which a run works: the one that its author began it with, and its conversation's. A helper works by those of
 * whoever has sent it out.
 */
export function listFollowedCommands(
  connection: Connection,
  { sessionId, runId }: { sessionId: string; runId: string | null },
): string[] {
  const ofSession = connection
    .prepare(
      `SELECT coalesce(parent.active_command, own.active_command) FROM ai_assistant_sessions own
         LEFT JOIN ai_assistant_sessions parent ON parent.id = own.parent_session_id
       WHERE own.id = ?`,
    )
    .pluck()
    .get(sessionId) as string | null | undefined
  const senderRunId = runId && (findDelegation(connection, runId)?.senderRunId ?? runId)
  const ofRun = senderRunId && readRunTurnContext(connection, senderRunId)?.commandInvocation?.slug
  return [ofRun, ofSession].filter((name) => typeof name === 'string')
}

/** The novel that a conversation has made last, and on which it works ever since; null when its author has deleted it. */
export function findMadeProjectId(connection: Connection, sessionId: string): string | null {
  const { projectId = null } = readState(connection, sessionId) ?? {}
  return projectId !== null && isLiveProject(connection, projectId) ? projectId : null
}

/** The novel that a conversation is about: the one to which it belongs, or the one that it has made. */
export const novelOfSession = (
  connection: Connection,
  { sessionId, projectId }: { sessionId: string; projectId: string | null },
): string | null => projectId ?? findMadeProjectId(connection, sessionId)

/** Begun again, a command goes on with the novel that it has made. */
export function beginAgentCommand(
  connection: Connection,
  sessionId: string,
  name: string,
): ActiveAgentCommand {
  const state = requireState(connection, sessionId)
  if (state.name === name) return { name, projectId: state.projectId }
  connection.prepare('UPDATE ai_assistant_sessions SET active_command = ? WHERE id = ?').run(name, sessionId)
  return { name, projectId: null }
}

/** What the command was for is done. Another one that was typed since goes on. */
export function endAgentCommand(connection: Connection, sessionId: string, name: string): void {
  connection
    .prepare('UPDATE ai_assistant_sessions SET active_command = NULL WHERE id = ? AND active_command = ?')
    .run(sessionId, name)
}

/**
 * A command goes with the message in which it was typed, unless an earlier one has it, too. Call it before its run goes. A
 * novel that is being made is there all the same.
 */
export function takeCommandBack(
  connection: Connection,
  { sessionId, turnSequence }: { sessionId: string; turnSequence: number },
): void {
  const { name, projectId } = requireState(connection, sessionId)
  if (name === null || (name === CREATE_NOVEL && projectId !== null)) return
  const typedFirst = connection
    .prepare(
      `SELECT min(turn_sequence) FROM ai_assistant_runs
       WHERE session_id = ? AND json_valid(turn_context_json)
         AND json_extract(turn_context_json, '$.commandInvocation.slug') = ?`,
    )
    .pluck()
    .get(sessionId, name) as number | null
  if (typedFirst !== null && typedFirst >= turnSequence) endAgentCommand(connection, sessionId, name)
}

export function setActiveCommandProject(connection: Connection, sessionId: string, projectId: string): void {
  const { name } = requireState(connection, sessionId)
  if (name === null) throw conflict(sessionId, 'active command; cannot set project.')
  requireProject(connection, projectId)
  connection
    .prepare('UPDATE ai_assistant_sessions SET active_command_project_id = ? WHERE id = ?')
    .run(projectId, sessionId)
}

/** Commands that are done once there is a novel. */
const MAKES_NOVEL: ReadonlySet<string> = new Set([CREATE_NOVEL, 'create-novel-from-template'])

/**
 * A novel that was made whole becomes the conversation's own. A book that is being taken apart meanwhile is not done with
 * that.
 */
export function takeOnNovel(
  connection: Connection,
  sessionId: string,
  projectId: string,
  env: Env = systemEnv,
): void {
  const { name } = requireState(connection, sessionId)
  requireProject(connection, projectId)
  connection
    .prepare(
      `UPDATE ai_assistant_sessions SET active_command = ?, active_command_project_id = ?, updated_at = ?
       WHERE id = ?`,
    )
    .run(name !== null && MAKES_NOVEL.has(name) ? null : name, projectId, env.now(), sessionId)
  // A conversation may well have made its novel without a pitch.
  consumeIntoProject(connection, { sessionId, projectId }, env)
}

/** The novel of which this run has made the last part that was missing, or one that broke off and that it goes on with. */
export const findNovelSetUpBy = (connection: Connection, runId: string): string | null =>
  (connection
    .prepare(
      `SELECT s.active_command_project_id FROM ai_assistant_runs r JOIN ai_assistant_sessions s ON s.id = r.session_id
       WHERE r.id = @runId AND EXISTS (
         SELECT 1 FROM ai_assistant_message_parts p
         WHERE p.run_id IN (
             SELECT id FROM ai_assistant_runs WHERE session_id = r.session_id AND turn_sequence <= r.turn_sequence
               AND turn_sequence > (
                 SELECT coalesce(max(turn_sequence), 0) FROM ai_assistant_runs
                 WHERE session_id = r.session_id AND turn_sequence < r.turn_sequence
                   AND status NOT IN ('interrupted', 'error')))
           AND p.tool_name = 'manage_outline_nodes'
           AND json_extract(p.payload_json, '$.result.modelView.isSetUp'))`,
    )
    .pluck()
    .get({ runId }) as string | null | undefined) ?? null

/** The novel that a conversation has made last is no longer its own: an earlier one is again, or none. */
export function returnToNovel(connection: Connection, sessionId: string, projectId: string | null): void {
  connection
    .prepare(
      `UPDATE ai_assistant_sessions
       SET active_command = iif(@projectId IS NULL, NULL, active_command), active_command_project_id = @projectId
       WHERE id = @sessionId`,
    )
    .run({ sessionId, projectId })
}

/** The novel stands, and its pitch becomes its archive. The conversation goes on working on it. */
export function completeCreateNovelCommand(
  connection: Connection,
  sessionId: string,
  env: Env = systemEnv,
): AiAssistantSession {
  return runInTransaction(connection, () => {
    const { name, projectId } = requireState(connection, sessionId)
    if (name === null) throw conflict(sessionId, 'active command to complete.')
    if (projectId === null) throw conflict(sessionId, 'pending project to complete the create-novel command.')
    takeOnNovel(connection, sessionId, projectId, env)
    return requireSession(connection, sessionId)
  })
}
