import type { ChapterDetail } from '../../../shared/novel/index.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type LocalDatabase, LocalDataWriteError } from '../../runtime/index.ts'
import { readChapter, updateChapter } from '../chapters/index.ts'
import type { ChapterDocuments } from '../documents/index.ts'
import { writeOverLatestText } from './latest-text.ts'
import {
  prepareRevisionRestore,
  readRevision,
  RevisionNotFoundError,
  RevisionRestoreConflictError,
} from './revisions.ts'

interface RestoreRevisionInput {
  revisionId: string
  /** Undoes a write of the assistant's: the hash of the text that the write left. */
  contentHash?: string
  /** The same for a write of an earlier version, which kept only how often the text had been changed by then. */
  bodyRevision?: number
  /** In the transaction that stores the text. */
  alsoWrite?: (connection: Connection) => void
}

/** Makes a chapter what it was, after copying what it is now to the last key. */
export async function restoreChapterRevision(
  database: LocalDatabase,
  documents: ChapterDocuments,
  { revisionId, contentHash, bodyRevision, alsoWrite }: RestoreRevisionInput,
): Promise<ChapterDetail> {
  const revision = database.read((connection) => readRevision(connection, revisionId))
  const { chapterId, content } = revision
  const isUndo = contentHash !== undefined || bodyRevision !== undefined
  await writeOverLatestText(documents, chapterId, async (expectedBodyRevision) => {
    if (bodyRevision !== undefined && bodyRevision !== expectedBodyRevision)
      throw new RevisionRestoreConflictError(chapterId)
    await documents.applyProseEditInTransaction(
      chapterId,
      { mode: 'replace', content, writer: 'author', expectedBodyRevision },
      ({ commit }) =>
        database.writeTransaction((connection) => {
          const plan = prepareRevisionRestore(connection, revision, { contentHash, isUndo })
          commit(connection)
          updateChapter(connection, { id: chapterId, ...plan })
          alsoWrite?.(connection)
        }),
    )
  })
  const chapter = database.read((connection) => readChapter(connection, chapterId))
  if (!chapter) throw new Error(`Chapter does not exist: ${chapterId}`)
  return chapter
}

/** Rethrows the failure of a restore in the form that a page can tell apart. */
export function refuseRevisionRestore(error: unknown): never {
  const reason = error instanceof LocalDataWriteError ? (error.cause ?? error) : error
  if (reason instanceof RevisionRestoreConflictError) {
    throw new AppIpcError('CONFLICT', IPC_ERROR_TOKENS.conflict, { chapterId: reason.chapterId })
  }
  if (reason instanceof RevisionNotFoundError) throw new AppIpcError('NOT_FOUND', IPC_ERROR_TOKENS.notFound)
  throw error
}
