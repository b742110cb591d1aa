/*
 * Answers what an editor page asks about a chapter: connecting, staging an update, committing it,
 * disconnecting and reading the sync status. A connect hands out a token, and the later requests
 * of that editor carry it back. Staging needs that connection to be still open, while a commit
 * goes by the staged update's id alone.
 */
import { z } from 'zod'
import { answer } from '../../../ipc/index.ts'
import { accountRuntime, type DatabaseAccessor, localDataPaths } from '../../../runtime/index.ts'
import {
  getChapterCollabRegistry,
  getChapterDocumentService,
  getChapterDurability,
  projectOfChapter,
} from '../account.ts'
import { SAFE_ID } from '../spool/record-folders.ts'
import { ChapterConnectQueue } from './connect-queue.ts'
import { handleCommitUpdate, handleConnect, handleDisconnect, handleStageUpdate } from './protocol.ts'
import { buildChapterSyncStatus } from './sync-status.ts'

const chapter = z.object({ chapterId: z.string().min(1) })
const fromEditor = chapter.extend({ connectionToken: z.string().min(1) })
/**
 * The pattern is checked here, before an id gets as far as the spool.
 */
const named = fromEditor.extend({ clientUpdateId: z.string().regex(SAFE_ID) })
const staged = named.extend({ updateBytes: z.instanceof(Uint8Array) })

/** What editors ask of the chapter they have open. */
export function registerChapterYjsCollabHandlers(getDatabase: DatabaseAccessor): void {
  const registry = getChapterCollabRegistry()
  const connects = new ChapterConnectQueue()
  /** Takes back the listeners to pages, by connection. */
  const stopWatching = new Map<string, () => void>()
  // Looked up again for each request, so that none is served from a database that getDatabase() no
  // longer returns.
  const service = () => getChapterDocumentService(getDatabase())
  const spool = () => getChapterDurability(getDatabase(), localDataPaths().accountDataRoot)
  const resolveProjectId = (chapterId: string) => projectOfChapter(getDatabase(), chapterId)

  answer('chapterYjsConnect', chapter, async ({ chapterId }, { page }) => {
    // Kept for the whole connection: when the page goes, the lease has to be given back to the
    // very service that granted it.
    const documents = service()
    const handshake = await connects.run(chapterId, () =>
      handleConnect(documents, registry, chapterId, page, spool()),
    )
    const { connectionToken } = handshake
    // A reload ends the connection as well: nobody is left who knows its token.
    const stop = page.onGone(() => {
      stopWatching.delete(connectionToken)
      handleDisconnect(documents, registry, chapterId, connectionToken)
    })
    stopWatching.set(connectionToken, stop)
    return handshake
  })
  answer('chapterYjsStageUpdate', staged, (update) =>
    handleStageUpdate(service(), spool(), resolveProjectId, update),
  )
  answer('chapterYjsCommitUpdate', named, (update) => handleCommitUpdate(spool(), resolveProjectId, update))
  answer('chapterYjsDisconnect', fromEditor, ({ chapterId, connectionToken }) => {
    // Takes back the page listener first, or the page's end would disconnect the same token a
    // second time. A token without a listener passes through here unharmed.
    stopWatching.get(connectionToken)?.()
    stopWatching.delete(connectionToken)
    handleDisconnect(service(), registry, chapterId, connectionToken)
  })
  answer('chapterGetSyncStatus', chapter, ({ chapterId }) => {
    const isSignedIn = accountRuntime.userId !== null
    return getDatabase().read((connection) => buildChapterSyncStatus(connection, chapterId, isSignedIn))
  })
}
