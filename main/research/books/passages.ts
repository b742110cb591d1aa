/*
 * Cuts stretches out of chapters for runs, and tells which chapters a task has. Titles and
 * ordinals come from the database, the words from texts held in memory, so a chapter can be found
 * whose text is gone. A task has either the revision of a book that was brought or, without one,
 * pages that were read on the web, and both task functions branch on that. Reading a book's text
 * goes through claimRunImportMaterial, which also enters the run as a reader.
 */
import { sliceToolResultText } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { readPageText } from '../pages/held-pages.ts'
import { hasRunImportMaterial, readRunImportChapter } from './held-texts.ts'
import { CHAPTER_TITLE, getReferenceSource } from './library.ts'

export interface ReferencePassage {
  revisionId: string
  chapterId: string
  title: string
  start: number
  end: number
  totalChars: number
  text: string
}

/**
 * Holds for readReferencePassage; readTaskPassage gives as much as it is asked for.
 */
const MAX_PASSAGE_CHARS = 20_000

/** A passage for the run that reads the book; null when the text is gone, or there is no such chapter. */
export function readReferencePassage(
  connection: Connection,
  {
    revisionId,
    chapterId,
    runId,
    start = 0,
    length = 10_000,
  }: { revisionId: string; chapterId: string; runId?: string; start?: number; length?: number },
): ReferencePassage | null {
  // The chapter must belong to the revision that was named, and the book must not be deleted. An
  // id from another revision finds nothing.
  const chapter = connection
    .prepare(
      `SELECT c.ordinal, ${CHAPTER_TITLE} AS title FROM reference_source_chapters c
       JOIN reference_source_revisions r ON r.id = c.revision_id JOIN reference_sources s ON s.id = r.source_id
       WHERE c.id = ? AND c.revision_id = ? AND s.deleted_at IS NULL`,
    )
    .get(chapterId, revisionId) as { ordinal: number; title: string } | undefined
  if (!chapter || !runId) return null
  // Undefined when the run has ended, the text was dropped or the held text has no such ordinal.
  // An empty chapter is an empty string and still counts as found, hence the comparison with
  // undefined.
  const body = readRunImportChapter(connection, { revisionId, ordinal: chapter.ordinal, runId })
  if (body === undefined) return null
  // At least one character and at most 20,000: a length of 0 asks for 1, and 50,000 asks for
  // 20,000.
  const wanted = Math.min(MAX_PASSAGE_CHARS, Math.max(1, length))
  // The offset is taken from the slice and not from the request, so start and end fit the text
  // that is returned. A start behind the end of the chapter is first moved to its end.
  const { offset, text } = sliceToolResultText(body, Math.min(start, body.length), wanted)
  return {
    revisionId,
    chapterId,
    title: chapter.title,
    start: offset,
    end: offset + text.length,
    totalChars: body.length,
    text,
  }
}

/**
 * Without a revision the task reads the web. The join is a left one, so a task that no run owns
 * still has its row, with null for the run.
 */
interface TaskRow {
  revisionId: string | null
  runId: string | null
}

/** What a research task reads, and the run that works on it now. */
const findTask = (connection: Connection, taskId: string): TaskRow | undefined =>
  connection
    .prepare(
      `SELECT t.source_revision_id AS revisionId, o.run_id AS runId
       FROM deconstruction_tasks t LEFT JOIN research_run_owners o ON o.task_id = t.id WHERE t.id = ?`,
    )
    .get(taskId) as TaskRow | undefined

export interface TaskSource {
  revisionId: string
  /** Whether all chapters of the book are known. */
  catalogComplete: boolean
  chapters: {
    id: string
    ordinal: number
    title: string
    charCount: number
    available: boolean
    reason: 'material_expired' | null
    /** A page of the web, with all that stands on it. */
    readingUnit?: 'page'
    /** The page says more than was read. */
    sourceTruncated?: boolean
  }[]
}

/** The chapters of the book that a task takes apart. */
export function readTaskSource(connection: Connection, taskId: string): TaskSource | null {
  // An unknown task has neither, so it takes the way of the web too and ends there with null.
  const { revisionId, runId } = findTask(connection, taskId) ?? {}
  if (!revisionId) return readWebSource(connection, taskId)
  const source = getReferenceSource(connection, revisionId)
  if (!source) return null
  // A book is held as a whole, so one answer holds for all its chapters. Asking also counts the
  // run among the readers, which keeps the text from growing old meanwhile.
  const available = Boolean(runId && hasRunImportMaterial(connection, revisionId, runId))
  const reason = available ? null : 'material_expired'
  return {
    revisionId,
    catalogComplete: true,
    chapters: source.chapters.map((chapter) => ({ ...chapter, available, reason })),
  }
}

/** The pages that were read so far. Nobody knows how many the book has. */
function readWebSource(connection: Connection, taskId: string): TaskSource | null {
  const revisionId = connection
    .prepare('SELECT source_revision_id FROM deconstruction_acquisitions WHERE task_id = ?')
    .pluck()
    .get(taskId) as string | null | undefined
  if (!revisionId) return null
  const pages = connection
    .prepare(
      `SELECT id, ordinal, title, char_count AS charCount, source_truncated AS isTruncated
       FROM deconstruction_acquired_chapters WHERE task_id = ? AND status = 'acquired' ORDER BY ordinal`,
    )
    .all(taskId) as (Pick<TaskSource['chapters'][0], 'id' | 'ordinal' | 'title' | 'charCount'> & {
    isTruncated: number
  })[]
  return {
    revisionId,
    catalogComplete: false,
    chapters: pages.map(({ isTruncated, ...page }) => {
      // Pages are held one by one, so some chapters of the same task can be available while others
      // have expired.
      const available = readPageText(page.id) !== undefined
      return {
        ...page,
        available,
        reason: available ? null : 'material_expired',
        readingUnit: 'page',
        sourceTruncated: isTruncated === 1,
      }
    }),
  }
}

/** Exactly this stretch of a chapter, as the run that owns the task can read it; all of it without a length. */
export function readTaskPassage(
  connection: Connection,
  taskId: string,
  chapterId: string,
  start = 0,
  length?: number,
): ReferencePassage | null {
  const chapter = findChapterText(connection, taskId, chapterId)
  if (!chapter) return null
  const { revisionId, title, body } = chapter
  // Both ends are kept within the body. In a chapter of 50 characters, start 40 with length 30
  // gives 40 to 50, and start 60 gives an empty passage at 50, not null.
  const from = Math.min(body.length, Math.max(0, start))
  const end = length === undefined ? body.length : Math.min(body.length, from + Math.max(0, length))
  return {
    revisionId,
    chapterId,
    title,
    start: from,
    end,
    totalChars: body.length,
    text: body.slice(from, end),
  }
}

function findChapterText(
  connection: Connection,
  taskId: string,
  chapterId: string,
): { revisionId: string; title: string; body: string } | null {
  // The run comes from the task and not from the caller. Without one nothing is read, not even a
  // page of the web.
  const { revisionId, runId } = findTask(connection, taskId) ?? {}
  if (!runId) return null
  if (!revisionId) {
    const page = connection
      .prepare(
        `SELECT a.source_revision_id AS revisionId, c.title FROM deconstruction_acquired_chapters c
         JOIN deconstruction_acquisitions a ON a.task_id = c.task_id
         WHERE c.task_id = ? AND c.id = ? AND c.status = 'acquired'`,
      )
      .get(taskId, chapterId) as { revisionId: string; title: string } | undefined
    // The body is undefined when there is no such page or when its text is gone. Where there is a
    // body there is a row as well, on which the assertion below relies.
    const body = page && readPageText(chapterId)
    return body === undefined ? null : { ...page!, body }
  }
  const chapter = connection
    .prepare(
      `SELECT c.ordinal, ${CHAPTER_TITLE} AS title FROM reference_source_chapters c
       JOIN reference_source_revisions r ON r.id = c.revision_id WHERE c.id = ? AND r.id = ?`,
    )
    .get(chapterId, revisionId) as { ordinal: number; title: string } | undefined
  const body = chapter && readRunImportChapter(connection, { revisionId, ordinal: chapter.ordinal, runId })
  return body === undefined ? null : { revisionId, title: chapter!.title, body }
}
