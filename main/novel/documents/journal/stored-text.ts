import { type Connection, statement } from '../../../runtime/index.ts'
import { getBodyRevision } from './revision.ts'
import { getSyncState } from './sync-state.ts'

/** What a chapter's row says of its text, or nothing while the journal holds words that it lacks. */
export function readStoredText(connection: Connection, chapterId: string) {
  const { checkpointSeq, nextLocalSeq } = getSyncState(connection, chapterId)
  if (nextLocalSeq > checkpointSeq + 1) return undefined
  const row = statement(
    connection,
    `SELECT coalesce(plain_text, '') AS plainText, coalesce(word_count, 0) AS wordCount
     FROM chapters WHERE id = ? AND deleted_at IS NULL`,
  ).get(chapterId) as { plainText: string; wordCount: number } | undefined
  return row && { ...row, bodyRevision: getBodyRevision(connection, chapterId) }
}
