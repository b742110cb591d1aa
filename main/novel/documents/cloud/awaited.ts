import { IPC_ERROR_TOKENS } from '../../../../shared/requests/index.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import { type Connection, type LocalDatabase, statement } from '../../../runtime/index.ts'
import { MAY_HOLD_WORDS } from '../../chapters/chapter-row.ts'
import { latestFirst, placeOf } from '../../chapters/place.ts'
import { novelPorts, type TextUse } from '../../ports.ts'

/** Nothing of its text has ever been here. */
const LACKS_TEXT = `yjs_state IS NULL AND content IS NULL AND deleted_at IS NULL
  AND NOT EXISTS (SELECT 1 FROM chapter_yjs_journal WHERE chapter_id = chapters.id)`

/** How many words a chapter has elsewhere, until they are counted here. */
export function noteAwaitedLength(connection: Connection, chapterId: string, wordCount: number): void {
  const note = `UPDATE chapters SET word_count = ? WHERE id = ? AND ${LACKS_TEXT}`
  statement(connection, note).run(wordCount, chapterId)
}

/**
 * Rows of chapters come from the cloud before their texts. Such a chapter is not empty: whoever wants to read it or write in
 * it waits here for its text, and is refused when it cannot be had. An editor also opens one of which no words are known and
 * whose text another computer has yet to send: both begin with the same paragraph.
 */
export async function awaitChapterTexts(
  db: LocalDatabase,
  chapterIds: readonly string[],
  use?: TextUse,
): Promise<void> {
  if (await fetchChapterTexts(db, chapterIds, use)) return
  throw new AppIpcError('NETWORK', IPC_ERROR_TOKENS.network, { reason: 'text_awaited' })
}

/** The same for whoever can do without them. Answers whether they are here. */
export async function fetchChapterTexts(
  db: LocalDatabase,
  chapterIds: readonly string[],
  use: TextUse = 'reading',
): Promise<boolean> {
  const awaited = db.read((connection) =>
    statement(
      connection,
      `SELECT id FROM chapters WHERE id IN (SELECT value FROM json_each(?)) AND ${LACKS_TEXT}`,
    )
      .pluck()
      .all(JSON.stringify(chapterIds)),
  ) as string[]
  return awaited.length === 0 || novelPorts.pullChapterTexts(awaited, use)
}

const NEARBY = 3

/** Brings the texts that lead up to a chapter, as far as they can be had. */
export async function fetchTextsBefore(
  db: LocalDatabase,
  { projectId, chapterId }: { projectId: string; chapterId: string },
): Promise<void> {
  const ids = db.read((connection) =>
    statement(
      connection,
      `SELECT id FROM chapters
       WHERE project_id = @projectId AND deleted_at IS NULL AND ${MAY_HOLD_WORDS}
         AND (${placeOf('chapters')}) < (SELECT ${placeOf('own')} FROM chapters AS own WHERE own.id = @chapterId)
       ORDER BY ${latestFirst('chapters')} LIMIT ${NEARBY}`,
    )
      .pluck()
      .all({ projectId, chapterId }),
  ) as string[]
  await fetchChapterTexts(db, ids, 'writing')
}
