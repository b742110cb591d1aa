import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  buildChapterSyncStatus,
  getChapterCollabRegistry,
  requireCloudTexts,
  setChapterYjsPushSignal,
} from '../../novel/index.ts'
import { type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { notePreparation } from '../health/health.ts'
import { getVaultOwner } from '../outbox/index.ts'
import type { PulledNews } from '../rows/news.ts'
import type { CloudSyncSessionManager } from '../session/manager.ts'
import type { CloudSyncSession } from '../session/session.ts'
import { ChapterTextCycle } from './cycle.ts'
import { CHAPTER_SYNC_INTERVAL_MS, PUSH_DEBOUNCE_MS, WAIT_FOR_TEXT_MS } from './limits.ts'
import { hasNeverPulled, owesWholeTexts } from './targets.ts'

let pullNow = async (_chapterIds: readonly string[]): Promise<boolean> => true

/**
 * Brings texts for which somebody waits. False when that takes too long or fails, and without a session if one was never
 * here. Where nobody has ever synced, none is missing.
 */
export const pullChapterTexts = (chapterIds: readonly string[]): Promise<boolean> => pullNow(chapterIds)

const CHAPTER_YJS_CYCLE_MUTEX_KEY = 'chapter-texts'

/** Syncs the texts of chapters now and then, and soon after something was typed. Answers what stops that. */
export function startChapterYjsSync(
  manager: CloudSyncSessionManager,
  { database, news }: { database: LocalDatabase; news: PulledNews },
): () => void {
  const openChapterIds = () => getChapterCollabRegistry().connectedChapterIds()
  const cycle = new ChapterTextCycle({ db: database, documents: requireCloudTexts(), openChapterIds, news })
  const run = async (session: CloudSyncSession) => {
    try {
      await cycle.run(session)
      await database.enqueueWrite((connection) => notePreparation(connection, session.userId))
    } finally {
      for (const chapterId of openChapterIds()) {
        const status = database.read((connection) => buildChapterSyncStatus(connection, chapterId, true))
        broadcastToAllWindows('chapterYjsSyncStatus', status)
      }
    }
  }
  const stopCycle = manager.driveSessionCycle({
    intervalMs: CHAPTER_SYNC_INTERVAL_MS,
    mutexKey: CHAPTER_YJS_CYCLE_MUTEX_KEY,
    run,
    shouldContinue: ({ userId }) =>
      database.read((connection) => owesWholeTexts(connection, { owner: userId, now: Date.now() })),
  })

  let timer: NodeJS.Timeout | undefined
  const signal = () => {
    if (!manager.getCurrentSession()) return
    timer ??= setTimeout(() => {
      timer = undefined
      const session = manager.getCurrentSession()
      if (!session) return
      let hasRun = false
      const body = () => {
        hasRun = true
        return run(session)
      }
      manager
        .runExclusiveCycle(CHAPTER_YJS_CYCLE_MUTEX_KEY, body)
        // One that was on its way already may have missed these words.
        .then(() => hasRun || signal())
        // The cycle keeps how it went.
        .catch(() => {})
    }, PUSH_DEBOUNCE_MS)
  }
  const stopListening = setChapterYjsPushSignal(signal)
  const nobodyWaits = pullNow
  pullNow = async (chapterIds) => {
    const session = manager.getCurrentSession()
    if (!session)
      return database.read(
        (connection) => getVaultOwner(connection) === null || !hasNeverPulled(connection, chapterIds),
      )
    const pulled = cycle.pull(session, chapterIds).then(
      () => true,
      () => false,
    )
    return Promise.race([pulled, systemEnv.sleep(WAIT_FOR_TEXT_MS).then(() => false)])
  }
  return () => {
    pullNow = nobodyWaits
    stopListening()
    clearTimeout(timer)
    stopCycle()
  }
}
