import type { ChapterSyncStatus, SyncRunFailure } from '../../../../shared/sync/chapter-sync-status.ts'
import type { Connection } from '../../../runtime/index.ts'
import { getAppPreferences } from '../../../shell/index.ts'
import { getChapterSyncTimes } from '../journal/sync-state.ts'

type ReadFailure = (connection: Connection, chapterId: string) => SyncRunFailure | null

let readFailure: ReadFailure = () => null

/** Cloud sync tells here how its last run of a chapter failed; until it is there, none has. */
export function setChapterSyncFailureReader(read: ReadFailure): void {
  readFailure = read
}

/** How far a chapter has come on its way to the cloud. */
export function buildChapterSyncStatus(
  connection: Connection,
  chapterId: string,
  loggedIn: boolean,
): ChapterSyncStatus {
  const { cloudSyncEnabled } = getAppPreferences(connection)
  const times = getChapterSyncTimes(connection, chapterId)
  return {
    chapterId,
    syncFailure: readFailure(connection, chapterId),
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
