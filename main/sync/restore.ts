/*
 * Pulls the account's rows first and its chapter texts second, both through one session opened for
 * the restore. The two steps share one PulledNews, from which the row count is read at the end. An
 * error in either step reaches the caller, but only after the session has been revoked.
 */
import type { CloudRestore } from '../../shared/sync/health.ts'
import { requireCloudTexts } from '../novel/index.ts'
import type { LocalDatabase } from '../runtime/index.ts'
import { getActiveCloudSyncSessionManager } from './install.ts'
import { restoreRows } from './rows/cycle.ts'
import { PulledNews } from './rows/news.ts'
import { ChapterTextCycle } from './texts/cycle.ts'

/** Brings everything that the account has in the cloud to this computer, also while sync is off. Nothing is sent. */
export async function restoreCloudBackupNow(database: LocalDatabase): Promise<CloudRestore> {
  const manager = getActiveCloudSyncSessionManager()
  const session = await manager?.openRestoreSession()
  if (!manager || !session) return { isRefused: true, rows: 0, chapters: 0, failedChapters: 0 }
  const news = new PulledNews(database)
  try {
    await manager.runAfterCycle('metadata', () => restoreRows(session, { db: database, news }))
    const texts = new ChapterTextCycle({
      db: database,
      documents: requireCloudTexts(),
      openChapterIds: () => [],
      news,
    })
    const { fetched, failed } = await texts.fetchAll(session)
    return { isRefused: false, rows: news.rowCount, chapters: fetched, failedChapters: failed }
  } finally {
    session.revoke()
    // Runs after a failure too, as some rows may already have been taken in by then.
    news.tellSoon()
  }
}
