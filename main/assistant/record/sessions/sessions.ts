/*
 * Keeps the rows of ai_assistant_sessions: creating, reading, listing, grouping, pinning, titling
 * and the choice of model. Full rows are read through SELECT_SESSION, which adds values computed
 * from messages, runs and the latest checkpoint, and toSession turns them into the shared type.
 * Writers that return a conversation read it again after their update, so the caller gets the
 * stored state. Revoked conversations are kept out by requireSession and by authorSessionClause,
 * not by getAiAssistantSession itself. The title functions depend on each other: the default
 * titles and the provenance 'provisional' decide whether a title may still be replaced.
 */
import type {
  AiAssistantSession,
  AiAssistantSessionGroup,
  AssistantScope,
  ModelChoice,
} from '../../../../shared/assistant/index.ts'
import { AI_SESSION_LIMIT_MAX } from '../../../../shared/preferences/limits.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import { assistantRuntimeLanguage, type Connection, type Env, systemEnv } from '../../../runtime/index.ts'

/** More than a row of a list can show. */
const LAST_WORDS_LENGTH = 200

/**
 * Conversations. Those of subagents hang below the one that sent them out and are never listed; a revoked one is
 * about to be deleted and counts as gone.
 */
const SELECT_SESSION = `
  SELECT s.*, c.summary AS checkpoint_summary,
    (SELECT substr(json_extract(payload_json, '$.text'), 1, ${LAST_WORDS_LENGTH})
     FROM ai_assistant_message_parts p WHERE p.session_id = s.id AND p.kind = 'text'
     ORDER BY p.ordinal DESC LIMIT 1) AS last_words,
    (SELECT message_id FROM ai_assistant_message_parts p
     WHERE p.session_id = s.id AND p.ordinal <= c.covers_through_ordinal
     ORDER BY p.ordinal DESC LIMIT 1) AS checkpoint_anchor_message_id,
    c.id IS NOT NULL AND NOT EXISTS (
      SELECT 1 FROM ai_assistant_runs r JOIN ai_assistant_run_events e ON e.run_id = r.id
      WHERE r.session_id = s.id AND e.event_type = 'usage' AND e.created_at >= c.created_at
    ) AS checkpoint_context_pending
  FROM ai_assistant_sessions s
  LEFT JOIN ai_assistant_compaction_checkpoints c ON c.rowid = (
    SELECT rowid FROM ai_assistant_compaction_checkpoints
    WHERE session_id = s.id ORDER BY rowid DESC LIMIT 1
  )`

/**
 * The author's own conversations: no unit of a hosted batch, no subagent, and of those in which earlier versions read a book
 * only where the report is still to be written.
 */
export const authorSessionClause = (alias: string): string =>
  `${alias}.parent_session_id IS NULL AND ${alias}.revoked_at IS NULL AND ${alias}.hosted_batch_id IS NULL
   AND (${alias}.deconstruction_task_id IS NULL OR ${alias}.id IN (
     SELECT agent_session_id FROM deconstruction_tasks WHERE deleted_at IS NULL AND report_revision_id IS NULL))`

/**
 * Counts the closing ellipsis too.
 */
const TITLE_MAX_CODE_POINTS = 40
/**
 * Not only shown but compared: nameAfterFirstMessage replaces a title only while it equals one of
 * these. If a text changes here, conversations stored with the old one no longer match and keep
 * it.
 */
const TITLES = { 'zh-CN': '新对话', 'en-US': 'New conversation' }

interface SessionOptions {
  title?: string
  language?: string
  parentSessionId?: string
  approvalMode?: 'manual' | 'auto'
  hostedBatchId?: string
  deconstructionTaskId?: string
}

/** A page that asks twice under the same id gets the same conversation. */
export function createAiAssistantSession(
  connection: Connection,
  scope: AssistantScope,
  requestedId?: string,
  options: SessionOptions = {},
  env: Env = systemEnv,
): AiAssistantSession {
  // A conversation that exists comes back as it is stored: scope and options of this call are then
  // neither checked nor applied.
  const known = requestedId && getAiAssistantSession(connection, requestedId)
  if (known) return known
  // Null stands for the global scope, while a blank project id becomes an empty string, which the
  // next check refuses. Without that difference a project conversation could be stored with no
  // project.
  const projectId = scope.scopeType === 'project' ? scope.projectId.trim() : null
  if (projectId === '')
    throw new AppIpcError('VALIDATION_FAILED', 'Project id is required for a project assistant session.')
  const id = requestedId ?? env.uuid()
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO ai_assistant_sessions (id, scope_type, project_id, title, created_at, updated_at,
         parent_session_id, approval_mode, hosted_batch_id, deconstruction_task_id)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      scope.scopeType,
      projectId,
      options.title ?? TITLES[assistantRuntimeLanguage(options.language)],
      now,
      now,
      options.parentSessionId ?? null,
      options.approvalMode ?? 'manual',
      options.hostedBatchId ?? null,
      options.deconstructionTaskId ?? null,
    )
  // Read back rather than built from the arguments, because columns the insert leaves out, such as
  // title_provenance, get their values from the database.
  return getAiAssistantSession(connection, id)!
}

/**
 * Finds revoked conversations and those of subagents as well. Callers that must not see a revoked
 * one go through requireSession.
 */
export function getAiAssistantSession(connection: Connection, id: string): AiAssistantSession | null {
  const row = connection.prepare(`${SELECT_SESSION} WHERE s.id = ?`).get(id)
  return row ? toSession(row as SessionRow) : null
}

/** The conversations of one novel, or those outside of novels; the one in use last comes first. */
export function listAiAssistantSessions(connection: Connection, scope: AssistantScope): AiAssistantSession[] {
  // `IS ?` matches null as well, which `=` never does in SQL, so one query serves both a project
  // and the global scope. Pins play no part in this order.
  const rows = connection
    .prepare(
      `${SELECT_SESSION} WHERE s.scope_type = ? AND s.project_id IS ? AND ${authorSessionClause('s')}
       ORDER BY s.updated_at DESC, s.created_at DESC LIMIT 50`,
    )
    .all(scope.scopeType, scope.scopeType === 'project' ? scope.projectId : null)
  return (rows as SessionRow[]).map(toSession)
}

/**
 * The limit holds for all groups together, not for each. Rows arrive with the latest updated first
 * and a Map keeps the order of insertion, so groups stand in the order of their most recently
 * updated conversation.
 */
export function listAiAssistantSessionGroups(connection: Connection): AiAssistantSessionGroup[] {
  const rows = connection
    .prepare(
      `${SELECT_SESSION} WHERE ${authorSessionClause('s')}
       ORDER BY s.updated_at DESC, s.created_at DESC LIMIT ?`,
    )
    .all(AI_SESSION_LIMIT_MAX) as SessionRow[]
  // Raw rows are [id, title] pairs, just what the Map constructor takes. A project that has no row
  // here gets a null title.
  const titles = new Map(
    connection.prepare('SELECT id, title FROM projects').raw().all() as [string, string][],
  )
  const groups = new Map<string | null, AiAssistantSessionGroup>()
  for (const session of rows.map(toSession)) {
    const { projectId } = session
    const group = groups.get(projectId)
    if (group) group.sessions.push(session)
    else
      groups.set(projectId, {
        groupType: projectId ? 'project' : 'global',
        projectId,
        projectTitle: titles.get(projectId ?? '') ?? null,
        sessions: [session],
      })
  }
  // Sorted only after grouping: a pin lifts a conversation within its group but doesn't move the
  // group.
  for (const group of groups.values()) group.sessions.sort(compareSessionsPinnedFirst)
  return [...groups.values()]
}

/**
 * The latest pin comes first, and an unpinned conversation counts as 0. With pins at 100 and 300
 * the difference is 200, so the one pinned at 300 leads. Two unpinned ones give 0 and fall through
 * to the later updatedAt.
 */
export function compareSessionsPinnedFirst(one: AiAssistantSession, other: AiAssistantSession): number {
  return (other.pinnedAt ?? 0) - (one.pinnedAt ?? 0) || other.updatedAt - one.updatedAt
}

/**
 * Leaves updated_at alone, so a pin doesn't pass for use of the conversation. Pinning again renews
 * the time and brings it to the front of the pinned ones.
 */
export function setAiAssistantSessionPinned(
  connection: Connection,
  sessionId: string,
  pinned: boolean,
  env: Env = systemEnv,
): AiAssistantSession {
  connection
    .prepare('UPDATE ai_assistant_sessions SET pinned_at = ? WHERE id = ?')
    .run(pinned ? env.now() : null, sessionId)
  return requireSession(connection, sessionId)
}

/**
 * Asks for revoked_at separately, since the session type doesn't carry it. A revoked conversation
 * and an unknown id end in the same NOT_FOUND.
 */
export function requireSession(connection: Connection, sessionId: string): AiAssistantSession {
  const isRevoked = connection
    .prepare('SELECT 1 FROM ai_assistant_sessions WHERE id = ? AND revoked_at IS NOT NULL')
    .get(sessionId)
  const session = isRevoked ? null : getAiAssistantSession(connection, sessionId)
  if (!session) throw new AppIpcError('NOT_FOUND', 'Assistant session does not exist.')
  return session
}

/** For the next message. */
export function setSessionModel(
  connection: Connection,
  sessionId: string,
  { providerId, modelId }: ModelChoice,
): AiAssistantSession {
  // An unknown id changes no row here; the error comes from requireSession afterwards.
  connection
    .prepare('UPDATE ai_assistant_sessions SET model_provider_id = ?, model_id = ? WHERE id = ?')
    .run(providerId, modelId, sessionId)
  return requireSession(connection, sessionId)
}

/** Its server doesn't know it, perhaps for a letter. No other server hears of the conversation for that. */
export function forgetSessionModel(
  connection: Connection,
  { sessionId, providerId, modelId }: ModelChoice & { sessionId: string },
): void {
  // Provider and model must both still match: if another model was chosen while the request was
  // under way, that choice stays. Only model_id is cleared, and the provider remains.
  connection
    .prepare(
      `UPDATE ai_assistant_sessions SET model_id = NULL
       WHERE id = ? AND model_provider_id = ? AND model_id = ?`,
    )
    .run(sessionId, providerId, modelId)
}

/** Keeps the conversation among those in use. */
export function touchSession(connection: Connection, sessionId: string, now: number): void {
  // Lists order by updated_at, so this is what moves a conversation to the top.
  connection.prepare('UPDATE ai_assistant_sessions SET updated_at = ? WHERE id = ?').run(now, sessionId)
}

/** Until it has a title, a conversation is called by what the author said first. */
export function nameAfterFirstMessage(connection: Connection, sessionId: string, content: string): void {
  // Array.from splits by code points, so the cut below can't tear a surrogate pair apart. Line
  // breaks and runs of spaces become single spaces.
  const words = Array.from(content.trim().replaceAll(/\s+/g, ' '))
  // A message of nothing but white space leaves the default title, and a later message can still
  // name the conversation.
  if (words.length === 0) return
  // 40 code points stay whole; of 41, the first 39 are kept and the ellipsis makes 40.
  const title =
    words.length > TITLE_MAX_CODE_POINTS
      ? `${words.slice(0, TITLE_MAX_CODE_POINTS - 1).join('')}…`
      : words.join('')
  // Changes nothing once the title differs from both defaults, so calling it for later messages is
  // harmless. The provenance stays 'provisional', which lets resetTitle take the name back.
  connection
    .prepare(
      `UPDATE ai_assistant_sessions SET title = ?
       WHERE id = ? AND title_provenance = 'provisional' AND title IN (?, ?)`,
    )
    .run(title, sessionId, TITLES['zh-CN'], TITLES['en-US'])
}

/** Its first message is about to be another one. A title that the author or a model has found stays. */
export function resetTitle(connection: Connection, sessionId: string): void {
  // The claim is dropped in every case, title and attempts only while provisional. The English
  // default serves every language, because nameAfterFirstMessage accepts either one.
  connection
    .prepare(
      `UPDATE ai_assistant_sessions SET title_generation_claim_id = NULL,
         title = iif(title_provenance = 'provisional', @title, title),
         title_generation_attempts = iif(title_provenance = 'provisional', 0, title_generation_attempts)
       WHERE id = @sessionId`,
    )
    .run({ sessionId, title: TITLES['en-US'] })
}

/**
 * Columns of the table, followed by those that SELECT_SESSION computes. A new computed column has
 * to be added there, here and in toSession.
 */
interface SessionRow {
  id: string
  scope_type: 'global' | 'project'
  project_id: string | null
  active_command_project_id: string | null
  title: string
  title_provenance: AiAssistantSession['titleProvenance']
  title_generation_attempts: number
  latest_marker_message_id: string | null
  created_at: number
  updated_at: number
  pinned_at: number | null
  model_provider_id: string | null
  model_id: string | null
  checkpoint_summary: string | null
  last_words: string | null
  /**
   * The message holding the last part that the latest checkpoint covers; null without a
   * checkpoint, as a comparison with null finds no row.
   */
  checkpoint_anchor_message_id: string | null
  /**
   * SQLite has no booleans: 1 while a checkpoint exists and no usage event has been recorded at or
   * after its creation, otherwise 0.
   */
  checkpoint_context_pending: number
}

function toSession(row: SessionRow): AiAssistantSession {
  // madeProjectId is left out altogether when the column is null, since spreading false adds no
  // key; the other nullable columns are passed on as null.
  return {
    id: row.id,
    scopeType: row.scope_type,
    projectId: row.project_id,
    ...(row.active_command_project_id !== null && { madeProjectId: row.active_command_project_id }),
    title: row.title,
    titleProvenance: row.title_provenance,
    titleGenerationAttempts: row.title_generation_attempts,
    latestSummary: row.checkpoint_summary,
    lastWords: row.last_words,
    contextUsagePending: row.checkpoint_context_pending === 1,
    latestMarkerMessageId: row.latest_marker_message_id,
    summaryCoversUntilMessageId: row.checkpoint_anchor_message_id,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    pinnedAt: row.pinned_at,
    modelProviderId: row.model_provider_id,
    modelId: row.model_id,
  }
}
