/*
 * Journals an update to a chapter's text and sorts out what a failure to do so means. The commit
 * checks first that the chapter is live and its body is the one expected, then appends to the
 * journal, and only for a new row raises the body revision and looks at the journal's size. It
 * opens no transaction itself, so a retry has to wrap the whole transaction from outside. Errors
 * may arrive wrapped in others, which is why the helpers that judge them walk the chain of causes
 * instead of testing the outermost one.
 */
import { type Connection, type Env, systemEnv } from '../../../runtime/index.ts'
import { exceedsJournalBounds, measureChapterJournal } from '../journal/bounds.ts'
import { appendJournal, isLiveChapter, JournalMismatchError, type JournalOrigin } from '../journal/journal.ts'
import { bumpBodyRevision, getBodyRevision } from '../journal/revision.ts'
import { COMMIT_BACKOFFS_MS, JOURNAL_MEASURE_INTERVAL } from '../limits.ts'

/** Who wrote: the author in an editor, the assistant, or another device. */
export type ChapterUpdateSource = 'local' | 'ai' | 'remote'

/** The body is not the one that the writer had read. */
export class ProseBaselineConflict extends Error {
  override name = 'ProseBaselineConflict'
  readonly chapterId: string
  readonly expectedBodyRevision: number
  readonly actualBodyRevision: number

  constructor(chapterId: string, expected: number, actual: number) {
    super(
      `Chapter ${chapterId} body changed during generation (expected revision ${expected}, found ${actual})`,
    )
    this.chapterId = chapterId
    this.expectedBodyRevision = expected
    this.actualBodyRevision = actual
  }
}

export class ChapterDeletedError extends Error {
  override name = 'ChapterDeletedError'
  constructor() {
    super('Chapter was deleted; its body cannot be written or revived.')
  }
}

export class ChapterMissingError extends Error {
  override name = 'ChapterMissingError'
  constructor(chapterId: string) {
    super(`Chapter does not exist: ${chapterId}`)
  }
}

interface ChapterCommit {
  chapterId: string
  clientUpdateId: string
  updateBytes: Uint8Array
  updateHash: string
  source: ChapterUpdateSource
  /**
   * When absent, the update is written whatever revision the body is at.
   */
  expectedBodyRevision?: number
  now: number
}

export interface ChapterCommitRow {
  bodyRevision: number
  journaledAt: number
  localSeq: number
  /** False for an update that was journaled before. */
  inserted: boolean
  /**
   * False also when this update's number was not one at which the journal is measured.
   */
  journalOverflow: boolean
}

/** Journals one update. Runs inside the caller's transaction, which decides whether it stays. */
export function commitChapterUpdateRows(
  connection: Connection,
  commit: ChapterCommit,
  env: Env = systemEnv,
): ChapterCommitRow {
  const { chapterId, source, expectedBodyRevision, now } = commit
  if (!isLiveChapter(connection, chapterId)) throw new ChapterDeletedError()
  // Stands before the append and in the same transaction, so a refusal comes before this call has
  // journaled anything.
  if (expectedBodyRevision !== undefined) {
    assertBodyRevision(chapterId, expectedBodyRevision, getBodyRevision(connection, chapterId))
  }
  // The assistant's words are local to the journal; only a remote update is stamped as synced on
  // arrival, the others start with null.
  const origin: JournalOrigin = source === 'remote' ? 'remote' : 'local'
  const { localSeq, inserted } = appendJournal(
    connection,
    {
      id: commit.clientUpdateId,
      chapterId,
      updateBytes: commit.updateBytes,
      updateHash: commit.updateHash,
      origin,
      syncedAt: source === 'remote' ? now : null,
      createdAt: now,
    },
    env,
  )
  // A repeated update leaves the revision alone and is not measured; `journaledAt` is then the
  // time of this call.
  if (!inserted) {
    const bodyRevision = getBodyRevision(connection, chapterId)
    return { bodyRevision, journaledAt: now, localSeq, inserted, journalOverflow: false }
  }
  const bodyRevision = bumpBodyRevision(connection, chapterId, origin)
  // The cheap test comes first and spares most updates the measuring: number 48 is measured, 49 is
  // not, and growth past the bounds at 49 goes unnoticed until 64.
  const journalOverflow =
    localSeq % JOURNAL_MEASURE_INTERVAL === 0 &&
    exceedsJournalBounds(measureChapterJournal(connection, chapterId))
  return { bodyRevision, journaledAt: now, localSeq, inserted, journalOverflow }
}

/**
 * A higher and a lower revision are refused alike: 7 expected and 8 found throws.
 */
export function assertBodyRevision(chapterId: string, expected: number, actual: number): void {
  if (actual !== expected) throw new ProseBaselineConflict(chapterId, expected, actual)
}

/** Tries again while the database is only busy. A refusal is an answer and is never repeated. */
export async function withCommitRetry<T>(
  operation: () => Promise<T>,
  env: Env = systemEnv,
  mayPass: (error: unknown) => boolean = isTransientDbError,
): Promise<T> {
  // Four waits make up to five attempts, with 1350 ms of waiting in all. The operation runs from
  // its start each time, so it must bear being repeated.
  for (const wait of COMMIT_BACKOFFS_MS) {
    try {
      return await operation()
    } catch (error) {
      if (!mayPass(error)) throw error
    }
    await env.sleep(wait)
  }
  // The last attempt stands outside the `try`: its error reaches the caller as it is, even a
  // passing one.
  return await operation()
}

const isTransientDbError = (error: unknown) =>
  /SQLITE_(BUSY|LOCKED)|database (table )?is locked/i.test(collectErrorText(error))

/** What an error and its causes say: the write queue wraps every failure in one of its own. */
function collectErrorText(error: unknown): string {
  const parts: string[] = []
  for (const link of causesOf(error)) {
    if (!(link instanceof Error)) {
      parts.push(String(link))
      break
    }
    parts.push(link.message)
    // The code may name the lock where the message does not, so both are searched.
    if ('code' in link && typeof link.code === 'string') parts.push(link.code)
  }
  return parts.join(' ')
}

export function findProseBaselineConflict(error: unknown): ProseBaselineConflict | undefined {
  return causesOf(error).find((link) => link instanceof ProseBaselineConflict)
}

/** Why an update can never be written, however often it is tried; nothing when it may succeed later. */
export function permanentRefusalOf(error: unknown): 'chapter-gone' | 'other-update' | undefined {
  // The outermost cause that matches decides. A busy database matches neither and gives undefined.
  for (const link of causesOf(error)) {
    if (link instanceof ChapterDeletedError || link instanceof ChapterMissingError) return 'chapter-gone'
    if (link instanceof JournalMismatchError) return 'other-update'
  }
  return undefined
}

/**
 * Counts the error itself, so four causes below it are looked at; the bound also ends a chain that
 * leads back to itself.
 */
const MAX_CAUSES = 5

function causesOf(error: unknown): unknown[] {
  const links: unknown[] = []
  for (let link = error; link !== undefined && link !== null && links.length < MAX_CAUSES;) {
    links.push(link)
    // Anything thrown that is not an `Error` is kept as the last link.
    link = link instanceof Error ? link.cause : undefined
  }
  return links
}
