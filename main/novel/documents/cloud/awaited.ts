import { IPC_ERROR_TOKENS } from '../../../../shared/requests/index.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import { type LocalDatabase, statement } from '../../../runtime/index.ts'
import { novelPorts } from '../../ports.ts'

/**
 * Rows of chapters come from the cloud before their texts. Such a chapter is not empty: whoever wants to read it or write in
 * it waits here for its text, and is refused when it cannot be had. An editor also opens one whose text another computer has
 * yet to send: both begin with the same paragraph.
 */
export async function awaitChapterTexts(
  db: LocalDatabase,
  chapterIds: readonly string[],
  { mayBeUnsent = false } = {},
): Promise<void> {
  const awaited = db.read((connection) =>
    statement(
      connection,
      `SELECT id FROM chapters
       WHERE id IN (SELECT value FROM json_each(?)) AND yjs_state IS NULL AND content IS NULL AND deleted_at IS NULL
         AND NOT EXISTS (SELECT 1 FROM chapter_yjs_journal WHERE chapter_id = chapters.id)`,
    )
      .pluck()
      .all(JSON.stringify(chapterIds)),
  ) as string[]
  if (awaited.length === 0 || (await novelPorts.pullChapterTexts(awaited, mayBeUnsent))) return
  throw new AppIpcError('NETWORK', IPC_ERROR_TOKENS.network, { reason: 'text_awaited' })
}
