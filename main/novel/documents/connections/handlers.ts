import { z } from 'zod'
import type { ChapterSyncStatus } from '../../../../shared/sync/chapter-sync-status.ts'
import { parseIpcInput, registerAllowedIpcHandler } from '../../../ipc/index.ts'
import {
  accountRuntime,
  type Connection,
  type DatabaseAccessor,
  localDataPaths,
} from '../../../runtime/index.ts'
import { getAppPreferences } from '../../../shell/index.ts'
import {
  getChapterCollabRegistry,
  getChapterDocumentService,
  getChapterDurability,
  projectOfChapter,
} from '../account.ts'
import { getChapterSyncTimes } from '../journal/sync-state.ts'
import { SAFE_ID } from '../spool/durability.ts'
import { ChapterConnectQueue } from './connect-queue.ts'
import { handleCommitUpdate, handleConnect, handleDisconnect, handleStageUpdate } from './protocol.ts'

const chapter = z.object({ chapterId: z.string().min(1) })
const fromEditor = chapter.extend({ connectionToken: z.string().min(1) })
const named = fromEditor.extend({ clientUpdateId: z.string().regex(SAFE_ID) })
const staged = named.extend({ updateBytes: z.instanceof(Uint8Array) })

/** What editors ask of the chapter they have open. */
export function registerChapterYjsCollabHandlers(getDatabase: DatabaseAccessor): void {
  const registry = getChapterCollabRegistry()
  const connects = new ChapterConnectQueue()
  /** Takes back the listeners to pages, by connection. */
  const stopWatching = new Map<string, () => void>()
  const service = () => getChapterDocumentService(getDatabase())
  const spool = () => getChapterDurability(getDatabase(), localDataPaths().accountDataRoot)
  const resolveProjectId = (chapterId: string) => projectOfChapter(getDatabase(), chapterId)

  registerAllowedIpcHandler('chapterYjsConnect', async ({ page }, input) => {
    const { chapterId } = parseIpcInput(chapter, input)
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
  registerAllowedIpcHandler('chapterYjsStageUpdate', (_event, input) =>
    handleStageUpdate(service(), spool(), resolveProjectId, parseIpcInput(staged, input)),
  )
  registerAllowedIpcHandler('chapterYjsCommitUpdate', (_event, input) =>
    handleCommitUpdate(spool(), resolveProjectId, parseIpcInput(named, input)),
  )
  registerAllowedIpcHandler('chapterYjsDisconnect', (_event, input) => {
    const { chapterId, connectionToken } = parseIpcInput(fromEditor, input)
    stopWatching.get(connectionToken)?.()
    stopWatching.delete(connectionToken)
    handleDisconnect(service(), registry, chapterId, connectionToken)
  })
  registerAllowedIpcHandler('chapterGetSyncStatus', (_event, input) => {
    const { chapterId } = parseIpcInput(chapter, input)
    return getDatabase().read((connection) =>
      readSyncStatus(connection, chapterId, accountRuntime.userId !== null),
    )
  })
}

/** How far a chapter has come on its way to the cloud, as far as this device can tell by itself. */
function readSyncStatus(connection: Connection, chapterId: string, loggedIn: boolean): ChapterSyncStatus {
  const { cloudSyncEnabled } = getAppPreferences(connection)
  const times = getChapterSyncTimes(connection, chapterId)
  return {
    chapterId,
    syncFailure: null,
    cloudSyncEnabled,
    loggedIn,
    lastLocalSaveAt: times.lastLocalEditAt,
    lastSyncedAt: times.lastPushedAt,
    pendingPushCount: times.pendingPushCount,
    cloudSyncMode: cloudSyncEnabled ? 'on' : 'off',
    cloudLifecycle: !loggedIn ? 'signed_out' : cloudSyncEnabled ? 'active' : 'available_off',
    blockedReason: loggedIn ? null : 'signed_out',
    retentionExpiresAt: null,
  }
}
