import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  buildChapterSyncStatus,
  getChapterCollabRegistry,
  requireCloudTexts,
  setChapterYjsPushSignal,
  type TextUse,
} from '../../novel/index.ts'
import { type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { notePreparation } from '../health/health.ts'
import { getVaultOwner } from '../outbox/index.ts'
import type { PulledNews } from '../rows/news.ts'
import type { CloudSyncSessionManager } from '../session/manager.ts'
import type { CloudSyncSession } from '../session/session.ts'
import { ChapterTextCycle } from './cycle.ts'
import { CHAPTER_SYNC_INTERVAL_MS, WAIT_FOR_TEXT_MS } from './limits.ts'
import { awaitsWords, hasNeverPulled, lacksText, owesWholeTexts } from './targets.ts'

const IS_AWAITED = { reading: lacksText, writing: awaitsWords, deletion: hasNeverPulled }

let pullNow = async (_chapterIds: readonly string[], _use: TextUse): Promise<boolean> => true

/**
 * Brings texts for which somebody waits. False when that takes too long or fails, or when the cloud has none yet and one is
 * needed. Without a session it is known from the last pull. Where nobody has ever synced, none is missing.
 */
export const pullChapterTexts = (chapterIds: readonly string[], use: TextUse): Promise<boolean> =>
  pullNow(chapterIds, use)

export const CHAPTER_YJS_CYCLE_MUTEX_KEY = 'chapter-texts'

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

  const [noteWriting, stopWriting] = manager.runWhenWritten({ mutexKey: CHAPTER_YJS_CYCLE_MUTEX_KEY, run })
  const stopListening = setChapterYjsPushSignal(noteWriting)
  const nobodyWaits = pullNow
  pullNow = async (chapterIds, use) => {
    const isHere = () => !database.read((connection) => IS_AWAITED[use](connection, chapterIds))
    const session = manager.getCurrentSession()
    if (!session) return database.read(getVaultOwner) === null || isHere()
    const pulled = cycle.pull(session, chapterIds).then(isHere, () => false)
    return Promise.race([pulled, systemEnv.sleep(WAIT_FOR_TEXT_MS).then(() => false)])
  }
  return () => {
    pullNow = nobodyWaits
    stopListening()
    stopWriting()
    stopCycle()
  }
}
