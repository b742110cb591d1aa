import type { ChapterCommitAck, ChapterConnectHandshake } from '../../../../shared/document/index.ts'
import type { Page } from '../../../ipc/index.ts'
import { systemEnv, warnErrorMetadata } from '../../../runtime/index.ts'
import type { ChapterDocumentService } from '../live/service.ts'
import type { ChapterDurability } from '../spool/durability.ts'
import { setChapterTombstoneHandler } from './cloud-slots.ts'
import type { ChapterCollabRegistry } from './registry.ts'

class ConnectionStaleError extends Error {
  override name = 'ConnectionStaleError'
  readonly code = 'CHAPTER_CONNECTION_STALE'
  constructor() {
    super('Connection token is not registered for this chapter.')
  }
}

/** Opens a chapter in an editor, with everything the author has ever typed in it. */
export async function handleConnect(
  service: ChapterDocumentService,
  registry: ChapterCollabRegistry,
  chapterId: string,
  page: Pick<Page, 'windowId' | 'push'>,
  spool?: ChapterDurability,
): Promise<ChapterConnectHandshake> {
  // What waits here may not be committable just now; that is no reason to keep the chapter closed.
  await spool?.replayPendingUpdates({ chapterId }).catch((error: unknown) =>
    warnErrorMetadata('[chapter-durability] a chapter opens without what waits for it', error, {
      ids: { chapterId },
    }),
  )
  await service.awaitText(chapterId, 'writing')
  const connectionToken = systemEnv.uuid()
  const { windowId } = page
  await service.acquire(chapterId, { kind: 'connection', token: connectionToken, windowId })
  try {
    const stateUpdate = await service.runOnQueue(chapterId, (live) =>
      service.openOnQueue(live, () => {
        registry.register(chapterId, {
          connectionToken,
          windowId,
          openedAt: live.encodeStateVector(),
          push: (channel, payload) => page.push(channel, payload),
        })
      }),
    )
    return { connectionToken, stateUpdate }
  } catch (error) {
    handleDisconnect(service, registry, chapterId, connectionToken)
    throw error
  }
}

/** Only an editor that is still connected may stage; one that was replaced or closed has to connect again. */
export async function handleStageUpdate(
  service: ChapterDocumentService,
  spool: ChapterDurability,
  resolveProjectId: (chapterId: string) => string | undefined,
  update: { chapterId: string; connectionToken: string; clientUpdateId: string; updateBytes: Uint8Array },
): Promise<{ clientUpdateId: string }> {
  const { chapterId, connectionToken, clientUpdateId, updateBytes } = update
  if (!service.hasConnectionLease(chapterId, connectionToken)) throw new ConnectionStaleError()
  const projectId = requireProjectId(resolveProjectId, chapterId)
  return await spool.stageUpdate({ chapterId, projectId, clientUpdateId, updateBytes })
}

/** Whatever was staged in time may be committed, even when its editor has been closed since. */
export async function handleCommitUpdate(
  spool: ChapterDurability,
  resolveProjectId: (chapterId: string) => string | undefined,
  update: { chapterId: string; connectionToken: string; clientUpdateId: string },
): Promise<ChapterCommitAck> {
  const { chapterId, connectionToken, clientUpdateId } = update
  const projectId = requireProjectId(resolveProjectId, chapterId)
  return await spool.commitStagedUpdate({
    chapterId,
    projectId,
    clientUpdateId,
    editingSessionId: connectionToken,
  })
}

function requireProjectId(
  resolveProjectId: (chapterId: string) => string | undefined,
  chapterId: string,
): string {
  const projectId = resolveProjectId(chapterId)
  if (projectId === undefined) throw new Error('Chapter does not exist.')
  return projectId
}

export function handleDisconnect(
  service: ChapterDocumentService,
  registry: ChapterCollabRegistry,
  chapterId: string,
  connectionToken: string,
): void {
  registry.unregister(chapterId, connectionToken)
  service.release(chapterId, connectionToken)
}

/**
 * Closes a chapter everywhere once it has been deleted, here or on another device. The news comes from inside
 * the write that deletes it, so the work waits until that is over, and is not done when the write was taken back.
 */
export function installChapterTombstoneClosure({
  docService,
  registry,
  schedule = queueMicrotask,
}: {
  docService: ChapterDocumentService
  registry: ChapterCollabRegistry
  schedule?: (task: () => void) => void
}): () => void {
  return setChapterTombstoneHandler(({ chapterId, isRevived }) =>
    schedule(() => {
      if (!isRevived && docService.isLiveChapter(chapterId)) return
      registry.closeChapter(chapterId, 'deleted')
      docService.discardChapter(chapterId)
    }),
  )
}
