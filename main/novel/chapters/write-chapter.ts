/*
 * Adds chapters to a novel and changes their title, plan, volume and viewpoint. New chapters are
 * inserted with provisional numbers, and one renumbering then makes the numbers of the whole novel
 * consecutive. A change first checks the version that the caller saw, compares the normalized
 * input with the stored row and returns early when nothing differs. A move to another volume works
 * out its number before the row is written and renumbers afterwards. What is written is also
 * recorded in the sync outbox.
 */
import type {
  ChapterDetail,
  CreateChapterInput,
  PovType,
  SetChapterPovInput,
  UpdateChapterInput,
} from '../../../shared/novel/index.ts'
import { requireSeen } from '../../ipc/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreates, recordRaisedVersion } from '../../sync/outbox/index.ts'
import { emptyChapterYjsState, type FinishedBody, journalFinishedBody } from '../documents/index.ts'
import { requireText, toPlannedWords } from '../given-values.ts'
import { applyDailyWordDelta, logActivity } from '../goals/index.ts'
import { resolveChapterVolumeId } from '../outline/index.ts'
import { requireProject } from '../projects/index.ts'
import { closeGap, readNeighbours } from '../recovery/index.ts'
import { hashChapterContent, NO_TEXT } from './chapter-row.ts'
import { findPlace, notePlace, numberAmongMoved } from './left-places.ts'
import { nextNumberIn, renumberChapters, reorderChapters } from './numbering.ts'
import { EMPTY_CONTENT, readChapter, requireChapter } from './read-chapters.ts'

/** Known to the gateway, which answers the page with a conflict. */
export const CHAPTER_STALE_WRITE_CODE = 'CHAPTER_STALE_WRITE'

/** The refusal of a change that was made on an older version of the chapter. */
export class StaleChapterWriteError extends Error {
  override name = 'StaleChapterWriteError'
  readonly code = CHAPTER_STALE_WRITE_CODE
  readonly chapterId: string
  readonly expectedVersion: number
  readonly actualVersion: number

  constructor(chapterId: string, expectedVersion: number, actualVersion: number) {
    super('Chapter was updated elsewhere since it was read.')
    this.chapterId = chapterId
    this.expectedVersion = expectedVersion
    this.actualVersion = actualVersion
  }
}

interface NewChapter extends CreateChapterInput {
  povType?: PovType
  povAssetId?: string | null
}

interface NewChapterOptions {
  reservedId?: string
  /** What the chapter says from its first moment on; without it there is one empty line. */
  body?: FinishedBody
}

/** Adds a chapter behind the last one of its volume. */
export function createChapter(
  connection: Connection,
  input: NewChapter,
  options: NewChapterOptions = {},
  env: Env = systemEnv,
): ChapterDetail {
  const [id = ''] = createChapters(connection, input.projectId, [{ ...input, ...options }], env)
  const chapter = readChapter(connection, id)
  if (!chapter) throw new Error('Created chapter could not be read back.')
  return chapter
}

/**
 * Adds chapters, in their order, each behind the last one of its volume, and answers their ids. What they share is looked
 * up once.
 */
export function createChapters(
  connection: Connection,
  givenProjectId: string,
  chapters: readonly (Omit<NewChapter, 'projectId'> & NewChapterOptions)[],
  env: Env = systemEnv,
): string[] {
  const projectId = givenProjectId.trim()
  requireProject(connection, projectId)
  const insert = statement(
    connection,
    `INSERT INTO chapters (
       id, project_id, title, content, plain_text, text_hash, yjs_state, order_index, word_count, volume_id,
       outline_summary, estimated_word_count, pov_type, pov_asset_id, created_at, updated_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  // Keyed by the volume as requested, with one key for no request, so resolveChapterVolumeId runs
  // once for each distinct request.
  const volumes = new Map<string, string>()
  const volumeOf = (requested = '') => {
    const known = volumes.get(requested) ?? resolveChapterVolumeId(connection, projectId, requested, env)
    volumes.set(requested, known)
    return known
  }

  let last = { volumeId: '', orderIndex: 0 }

  const ids = chapters.map((chapter) => {
    const { reservedId: id = env.uuid(), body, povType = 'unset' } = chapter
    const volumeId = volumeOf(chapter.volumeId ?? undefined)
    // In a run of chapters for one volume only the first needs a query. With chapters 1 to 3 in
    // volume A and 4 and 5 in B, two added to A get 4 and 5, which B's chapters still hold. The
    // renumbering below moves those to 6 and 7, because it orders by volume before number.
    const orderIndex =
      volumeId === last.volumeId ? last.orderIndex + 1 : nextNumberIn(connection, projectId, volumeId)
    last = { volumeId, orderIndex }
    // The default title keeps this number as plain text; later renumbering does not touch titles.
    const title = chapter.title?.trim() || `Chapter ${orderIndex}`
    const now = env.now()
    insert.run(
      id,
      projectId,
      title,
      body?.content ?? EMPTY_CONTENT,
      body?.plainText ?? '',
      body ? hashChapterContent(body.plainText) : NO_TEXT,
      body?.yjsState ?? emptyChapterYjsState(id),
      orderIndex,
      body?.wordCount ?? 0,
      volumeId,
      chapter.outlineSummary?.trim() || null,
      toPlannedWords(chapter.estimatedWordCount ?? 0),
      povType,
      viewpoint(povType, chapter.povAssetId),
      now,
      now,
    )
    if (body) journalFinishedBody(connection, id, body.yjsState, env)
    logActivity(
      connection,
      { projectId, activityType: 'create_chapter', title: 'Created a new chapter', detail: title },
      env,
    )
    return id
  })
  recordEntityCreates(connection, 'chapters', ids, env)
  // Appending leaves the older chapters in the same order among themselves, so this only
  // renumbers, without the rebuild of story projections that reorderChapters adds.
  renumberChapters(connection, projectId, env)
  // No words yet, but from now on the day has a goal.
  applyDailyWordDelta(connection, projectId, 0, env)
  return ids
}

/** Changes what a chapter is called and planned to be; its text is written by its document alone. */
export function updateChapter(
  connection: Connection,
  input: UpdateChapterInput,
  env: Env = systemEnv,
): ChapterDetail {
  const id = requireChapterId(input.id)
  assertChapterWriteBaseline(connection, id, input.expectedVersion)
  const current = requireChapter(connection, id)
  requireSeen(input.before, current)
  // A blank title keeps the old one, while a blank summary or note empties its field.
  const next = {
    title: input.title?.trim() || current.title,
    volumeId:
      input.volumeId === undefined
        ? current.volumeId
        : resolveChapterVolumeId(connection, current.projectId, input.volumeId, env),
    outlineSummary: trimmedOr(input.outlineSummary, current.outlineSummary),
    estimatedWordCount: toPlannedWords(input.estimatedWordCount ?? current.estimatedWordCount),
    authorNote: trimmedOr(input.authorNote, current.authorNote),
  }
  const fields = Object.keys(next) as (keyof typeof next)[]
  // Nothing differs after trimming, so the version is not raised and baselines held elsewhere stay
  // valid.
  if (fields.every((field) => next[field] === current[field])) return current
  const isMoved = next.volumeId !== current.volumeId
  let orderIndex = current.orderIndex
  if (isMoved) {
    // The neighbours are read while the chapter still stands in its old volume, since closeGap and
    // notePlace both need them as they were before the move.
    const neighbours = readNeighbours(connection, current.projectId, id)
    closeGap(connection, id, neighbours)
    const { volumeId } = current
    // A known place in the target volume wins. Say A holds 1 to 6 and B holds 7 and 8. Chapter 5
    // goes to B with its own number, stands first there and becomes 6, and its place behind 4 is
    // noted. Moved back, findPlace finds 4 and answers 5. This must run before the UPDATE, because
    // numberAmongMoved looks for the chapter among the live ones of its old volume.
    orderIndex =
      findPlace(connection, id, next.volumeId) ?? numberAmongMoved(connection, current, next.volumeId)
    notePlace(
      connection,
      { chapterId: id, volumeId, follows: neighbours.follows_chapter_id ?? volumeId },
      env,
    )
  }

  connection
    .prepare(
      `UPDATE chapters SET title = ?, volume_id = ?, order_index = ?, outline_summary = ?, estimated_word_count = ?,
         author_note = ?, updated_at = ?, version = version + 1
       WHERE id = ?`,
    )
    .run(
      next.title,
      next.volumeId,
      orderIndex,
      next.outlineSummary || null,
      next.estimatedWordCount,
      next.authorNote || null,
      env.now(),
      id,
    )
  recordRaisedVersion(connection, 'chapters', id, 'update', env)
  // Passing the id puts the chapter before another one of the same number: back in A with 5, it
  // goes before the present 5, which becomes 6. The reading order has changed, so the story
  // projections are rebuilt too.
  if (isMoved) reorderChapters(connection, current.projectId, env, id)
  // Read after the renumbering, which may have changed the number and raised the version once
  // more, so the caller gets the version to send next time.
  const chapter = readChapter(connection, id)
  if (!chapter) throw new Error('Updated chapter could not be read back.')
  if (chapter.title !== current.title) {
    const detail = `Renamed from: ${current.title} to: ${chapter.title}`
    const { projectId } = chapter
    logActivity(
      connection,
      { projectId, activityType: 'edit_chapter', title: 'Renamed a chapter', detail },
      env,
    )
  }
  return chapter
}

/** Says through whose eyes the chapter is told. */
export function setChapterPov(
  connection: Connection,
  input: SetChapterPovInput,
  env: Env = systemEnv,
): ChapterDetail {
  const id = requireChapterId(input.chapterId)
  assertChapterWriteBaseline(connection, id, input.expectedVersion)
  const current = requireChapter(connection, id)
  // Normalized before the comparison, so an asset id sent with a type other than single does not
  // count as a change.
  const povAssetId = viewpoint(input.povType, input.povAssetId)
  if (input.povType === current.povType && povAssetId === current.povAssetId) return current
  connection
    .prepare(
      'UPDATE chapters SET pov_type = ?, pov_asset_id = ?, updated_at = ?, version = version + 1 WHERE id = ?',
    )
    .run(input.povType, povAssetId, env.now(), id)
  const chapter = readChapter(connection, id)
  if (!chapter) throw new Error('Chapter could not be read back after POV update.')
  recordRaisedVersion(connection, 'chapters', id, 'update', env)
  return chapter
}

/** Refuses a change whose author saw another version. Safe because every write runs alone on its queue. */
export function assertChapterWriteBaseline(
  connection: Connection,
  chapterId: string,
  expectedVersion: number | undefined,
): void {
  if (expectedVersion === undefined) return
  const actual = connection
    .prepare('SELECT version FROM chapters WHERE id = ? AND deleted_at IS NULL')
    .pluck()
    .get(chapterId) as number | undefined
  // A caller that read version 3 is refused once the row has 4. A missing chapter passes here, and
  // requireChapter then refuses it in updateChapter and setChapterPov.
  if (actual !== undefined && actual !== expectedVersion) {
    throw new StaleChapterWriteError(chapterId, expectedVersion, actual)
  }
}

const requireChapterId = (id: string) => requireText(id, 'Chapter ID is required.')

/** Only a chapter told by one character keeps that character. */
function viewpoint(povType: PovType, povAssetId: string | null | undefined): string | null {
  // For single, a missing or blank id becomes null, so the type can be stored before a character
  // is chosen.
  return povType === 'single' ? povAssetId?.trim() || null : null
}

/** Null and blank text empty a field, an absent one keeps it. */
function trimmedOr(given: string | null | undefined, current: string): string {
  return given === undefined ? current : (given?.trim() ?? '')
}
