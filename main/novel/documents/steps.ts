import type { Subsystem } from '../../runtime/index.ts'
import {
  disposeChapterDocumentServices,
  getChapterCollabRegistry,
  getChapterDocumentService,
  getChapterDurability,
  tryGetChapterDocumentService,
  tryGetChapterDurability,
} from './account.ts'
import { registerChapterYjsCollabHandlers } from './connections/handlers.ts'
import { installChapterTombstoneClosure } from './connections/protocol.ts'

let uninstallTombstoneClosure = () => {}

/** What the chapter documents do when an account is mounted and when it leaves. */
export const chapterDocumentSteps = {
  registerChapterYjsCollabHandlers,
  installChapterTombstoneClosure: (database) => {
    uninstallTombstoneClosure = installChapterTombstoneClosure({
      docService: getChapterDocumentService(database),
      registry: getChapterCollabRegistry(),
    })
  },
  replayChapterSpool: (database, paths) =>
    getChapterDurability(database, paths.accountDataRoot).replayPendingUpdates(),
  flushChapterRecoverySpool,
  disposeChapterDocumentServices: () => {
    uninstallTombstoneClosure()
    disposeChapterDocumentServices()
  },
} satisfies Subsystem

/**
 * Commits every edit that is still in the spool, or says in time that some are left; they stay there. Then the
 * stored texts catch up, so that the next start shows today's words. What of that does not fit into the time is no
 * failure: whoever reads them next brings them up to date.
 */
async function flushChapterRecoverySpool(timeoutMs: number): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<'late'>((resolve) => {
    timer = setTimeout(() => resolve('late'), timeoutMs).unref()
  })
  try {
    if ((await Promise.race([emptySpool(), timeout])) === 'late')
      throw new Error('CHAPTER_SPOOL_FLUSH_TIMEOUT')
    await Promise.race([tryGetChapterDocumentService()?.flushAll(), timeout])
  } finally {
    clearTimeout(timer)
  }
}

async function emptySpool(): Promise<void> {
  const spool = tryGetChapterDurability()
  await spool?.replayPendingUpdates()
  if (spool && (await spool.countPendingRecords()) > 0) throw new Error('CHAPTER_SPOOL_NOT_DRAINED')
}
