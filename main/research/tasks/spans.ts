import { createHash } from 'node:crypto'
import type { ToolInstance } from '../../assistant/record/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import type { ResearchAuthority } from './authority.ts'

// Every passage that was read leaves its place and a digest, never its words. A report may say of a book only what they cover.

export interface ReadSpan {
  id: string
  chapterId: string
  start: number
  end: number
}

interface ReadPassage {
  chapterId: string
  start: number
  end: number
  text: string
}

const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex')

/** By which it is noticed that a chapter is another one than was read. */
const FINGERPRINT = `coalesce(
  (SELECT content_hash FROM deconstruction_acquired_chapters
   WHERE id = @chapterId AND task_id = @taskId AND status = 'acquired'),
  (SELECT r.content_hash FROM deconstruction_tasks t
     JOIN reference_source_revisions r ON r.id = t.source_revision_id
     JOIN reference_source_chapters c ON c.revision_id = r.id AND c.id = @chapterId
   WHERE t.id = @taskId))`

/** Call it in the write that checks the authority. The span counts once its call, which may be a helper's, has succeeded. */
export function recordResearchReadSpan(
  connection: Connection,
  { taskId }: ResearchAuthority,
  { chapterId, start, end, text }: ReadPassage,
  { id: callId, sessionId, runId }: Pick<ToolInstance, 'id' | 'sessionId' | 'runId'>,
  env: Env = systemEnv,
): ReadSpan {
  if (end <= start || text.length !== end - start) {
    throw new Error('The returned source span does not match the task-owned prose.')
  }
  const fingerprint = statement(connection, `SELECT ${FINGERPRINT}`).pluck().get({ taskId, chapterId })
  if (!fingerprint) throw new Error('The source fingerprint is unavailable.')
  const textHash = sha256(text)
  const identity = [taskId, sessionId, runId, chapterId, start, end, textHash]
  const id = `span_${sha256(JSON.stringify(identity)).slice(0, 32)}`
  statement(
    connection,
    `INSERT INTO research_read_spans (id, task_id, session_id, run_id, chapter_id, start_offset, end_offset,
       text_hash, source_fingerprint, requires_delivery, created_at)
     VALUES (@id, @taskId, @sessionId, @runId, @chapterId, @start, @end, @textHash, @fingerprint, 1, @now)
     ON CONFLICT DO NOTHING`,
  ).run({
    id,
    taskId,
    sessionId,
    runId,
    chapterId,
    start,
    end,
    textHash,
    fingerprint,
    now: env.now(),
  })
  statement(
    connection,
    'INSERT INTO research_span_deliveries (span_id, instance_id) VALUES (?, ?) ON CONFLICT DO NOTHING',
  ).run(id, callId)
  return { id, chapterId, start, end }
}

/** Helpers that read for the task count once their report was read. */
const IS_REPORTED = `EXISTS (
  SELECT 1 FROM research_reader_delegations d
    JOIN ai_assistant_subagent_events e ON e.child_session_id = d.child_session_id AND e.kind = 'terminal'
  WHERE d.child_session_id = s.session_id AND d.task_id = s.task_id AND d.parent_session_id = @sessionId
    AND e.child_run_id = s.run_id AND e.transport_ack_run_id IS NOT NULL
    AND json_extract(e.delivery_json, '$.status') IN ('complete', 'partial'))`

/**
 * What the conversation has read for a task, in all of its runs, as far as the text still is the same. Of a message that was
 * taken back the calls are gone, not what they have read: the draft still rests on it.
 */
export const verifiedResearchSpans = (
  connection: Connection,
  { taskId, sessionId }: Pick<ResearchAuthority, 'taskId' | 'sessionId'>,
): ReadSpan[] =>
  statement(
    connection,
    `SELECT s.id, s.chapter_id AS chapterId, s.start_offset AS start, s.end_offset AS end
     FROM research_read_spans s
     WHERE s.task_id = @taskId AND (s.session_id = @sessionId OR ${IS_REPORTED})
       AND (s.requires_delivery = 0 OR EXISTS (
         SELECT 1 FROM research_span_deliveries d LEFT JOIN ai_assistant_message_parts p ON p.id = d.instance_id
         WHERE d.span_id = s.id AND coalesce(p.lifecycle_status, 'completed') = 'completed'))
       AND s.source_fingerprint = ${FINGERPRINT.replaceAll('@chapterId', 's.chapter_id')}
     ORDER BY s.chapter_id, s.start_offset, s.end_offset`,
  ).all({ taskId, sessionId }) as ReadSpan[]
