import type { Subsystem } from '../../runtime/index.ts'
import {
  disposeChapterDocumentServices,
  getChapterCollabRegistry,
  getChapterDocumentService,
  getChapterDurability,
  tryGetChapterDurability,
} from './account.ts'
import { registerChapterYjsCollabHandlers } from './connections/handlers.ts'
import { installChapterTombstoneClosure } from './connections/protocol.ts'

/** What the chapter documents do when an account is mounted and when it leaves. */
export const chapterDocumentSteps = {
  registerChapterYjsCollabHandlers,
  installChapterTombstoneClosure: (database) => {
    installChapterTombstoneClosure({
      docService: getChapterDocumentService(database),
      registry: getChapterCollabRegistry(),
    })
  },
  replayChapterSpool: (database, paths) =>
    getChapterDurability(database, paths.accountDataRoot).replayPendingUpdates(),
  flushChapterRecoverySpool,
  disposeChapterDocumentServices,
} satisfies Subsystem

/** Commits every edit that is still in the spool, or says in time that some are left. They stay there. */
async function flushChapterRecoverySpool(timeoutMs: number): Promise<void> {
  const spool = tryGetChapterDurability()
  if (!spool) return
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error('CHAPTER_SPOOL_FLUSH_TIMEOUT')), timeoutMs).unref()
  })
  const flush = async () => {
    await spool.replayPendingUpdates()
    if ((await spool.countPendingRecords()) > 0) throw new Error('CHAPTER_SPOOL_NOT_DRAINED')
  }
  try {
    await Promise.race([flush(), timeout])
  } finally {
    clearTimeout(timer)
  }
}
