/*
 * Answers two requests about book readings kept in the deconstruction tables: one page of a task's
 * reading plan, and the recorded events of a single run. Each request passes a strict schema and
 * then works on the connection that the read callback hands over. The plan request matches the
 * chapter ids in the stored plan against the chapters of the book's source. The events request
 * first has one query tie task, session and run together, and lists events only if that succeeds.
 */
import { z } from 'zod'
import { isRecord, listOf, parsedRecord } from '../../../shared/json.ts'
import { type ReadingPlanPage } from '../../../shared/research/index.ts'
import { listRunEvents } from '../../assistant/record/index.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type Connection, type DatabaseAccessor, statement } from '../../runtime/index.ts'
import { readTaskSource } from '../books/index.ts'

/**
 * Chapters in one answer. With 70 planned chapters the offsets 0, 30 and 60 give 30, 30 and 10,
 * and total stays 70 on each page.
 */
const PAGE_CHAPTERS = 30
const id = z.string().min(1).max(128)

/** How an earlier version went about a book: what it meant to read, and what its runs did. */
export function answerEarlierReadings(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  answer(
    'deconstructionPlan',
    z.strictObject({ taskId: z.uuid(), offset: z.int().min(0).max(1_000_000) }),
    ({ taskId, offset }) => read((connection) => readDeconstructionPlan(connection, taskId, offset)),
  )
  answer(
    'deconstructionAgentEvents',
    z.strictObject({ taskId: id, sessionId: id, runId: id, afterSequence: z.int().min(0).optional() }),
    ({ afterSequence, ...place }) =>
      read((connection) => {
        // This has to come before the listing: listRunEvents receives the run id alone, so nothing
        // after this line compares the run with the task or the session.
        if (!mayBeSeen(connection, place)) throw new Error('Deconstruction agent progress is unavailable.')
        return listRunEvents(connection, place.runId, afterSequence)
      }),
  )
}

export function readDeconstructionPlan(
  connection: Connection,
  taskId: string,
  offset: number,
): ReadingPlanPage | null {
  const json = statement(
    connection,
    'SELECT plan_json FROM deconstruction_tasks WHERE id = ? AND deleted_at IS NULL',
  )
    .pluck()
    .get(taskId) as string | null | undefined
  // An unknown task, a deleted one, one without a plan and one without a source all end in the
  // same null.
  const source = json ? readTaskSource(connection, taskId) : null
  if (!json || !source) return null
  const { plannedChapterIds, catalogComplete, windows } = parsedRecord(json)
  // Filtering the source's chapters by this set keeps them in the source's order, counts a
  // repeated id once and drops planned ids that the source does not have.
  const planned = new Set(listOf(plannedChapterIds))
  const chapters = source.chapters.filter((chapter) => planned.has(chapter.id))
  return {
    total: chapters.length,
    catalogComplete: catalogComplete === true,
    windows: listOf(windows)
      .filter(isRecord)
      .map(({ kind, chapterIds }) => ({ kind: String(kind), chapters: listOf(chapterIds).length })),
    chapters: chapters
      .slice(offset, offset + PAGE_CHAPTERS)
      .map(({ id: chapterId, ordinal, title, available }) => ({ id: chapterId, ordinal, title, available })),
  }
}

interface Place {
  taskId: string
  sessionId: string
  runId: string
}

/** The run that works on the book now, or one of the conversation that was made for it, or of a helper of that. */
const mayBeSeen = (connection: Connection, place: Place): boolean =>
  statement(
    connection,
    `SELECT EXISTS (
       SELECT 1 FROM deconstruction_tasks t
       JOIN ai_assistant_sessions s ON s.id = @sessionId AND s.revoked_at IS NULL
       JOIN ai_assistant_runs r ON r.id = @runId AND r.session_id = s.id
       WHERE t.id = @taskId AND t.deleted_at IS NULL
         AND t.id NOT IN (SELECT task_id FROM research_task_deletions WHERE state = 'pending')
         AND (EXISTS (SELECT 1 FROM research_run_owners WHERE task_id = t.id AND session_id = s.id AND run_id = r.id)
           OR s.deconstruction_task_id = t.id AND EXISTS (
             SELECT 1 FROM ai_assistant_sessions a
             WHERE a.id = t.agent_session_id AND a.deconstruction_task_id = t.id AND a.revoked_at IS NULL
               AND (a.id = s.id OR s.parent_session_id = a.id AND EXISTS (
                 SELECT 1 FROM ai_assistant_subagent_activations n JOIN ai_assistant_runs p ON p.id = n.parent_run_id
                 WHERE n.child_run_id = r.id AND p.session_id = a.id)))))`,
  )
    .pluck()
    .get(place) === 1
