import { setImmediate as nextTurn } from 'node:timers/promises'
import { type Connection, type LocalDatabase, warnMetadata, statement } from '../../../runtime/index.ts'
import { documentOf, seedYjsStateFromContent } from '../body/states.ts'
import { listReplayJournal } from '../journal/journal.ts'
import { getSyncState } from '../journal/sync-state.ts'
import { ChapterMissingError } from './commit.ts'
import { LiveChapterDocument } from './live-document.ts'

/** Builds a chapter's document from its stored state and the updates journaled since. */
export async function loadLiveDocFromDb(
  database: LocalDatabase,
  chapterId: string,
): Promise<LiveChapterDocument> {
  await nextTurn()
  let stored = database.read((connection) => readStoredBody(connection, chapterId))
  if (!stored.state && stored.content?.trim()) {
    const seed = seedYjsStateFromContent(stored.content)
    // Whatever is written next builds on the seed, so nothing may be written before it is stored.
    await database.enqueueWrite((connection) =>
      statement(
        connection,
        'UPDATE chapters SET yjs_state = ? WHERE id = ? AND coalesce(length(yjs_state), 0) = 0',
      ).run(seed, chapterId),
    )
    stored = database.read((connection) => readStoredBody(connection, chapterId))
  }
  const updates = [...(stored.state ? [stored.state] : []), ...stored.journal.map((row) => row.updateBytes)]
  const doc = documentOf(...updates)
  if (doc.store.pendingStructs) {
    // It stays in the document, unseen, until the missing one arrives from the spool or the cloud.
    warnMetadata('[chapter-documents] an update waits for one that is missing', { ids: { chapterId } })
  }
  return new LiveChapterDocument(chapterId, doc, {
    lastAppliedLocalSeq: stored.journal.at(-1)?.localSeq ?? stored.checkpointSeq,
    isAheadOfStore: stored.journal.length > 0,
    encodedBytes: updates.reduce((sum, update) => sum + update.byteLength, 0),
  })
}

function readStoredBody(connection: Connection, chapterId: string) {
  const row = statement(connection, 'SELECT yjs_state AS state, content FROM chapters WHERE id = ?').get(
    chapterId,
  ) as { state: Uint8Array | null; content: string | null } | undefined
  if (!row) throw new ChapterMissingError(chapterId)
  return {
    state: row.state?.length ? row.state : null,
    content: row.content,
    journal: listReplayJournal(connection, chapterId),
    checkpointSeq: getSyncState(connection, chapterId).checkpointSeq,
  }
}
