/*
 * Builds the sync status of one chapter from the preferences, the journal's times and the last
 * sync failure, all read through the connection it is given.
 */
import type { ChapterSyncStatus } from '../../../../shared/sync/chapter-sync-status.ts'
import type { Connection } from '../../../runtime/index.ts'
import { getAppPreferences } from '../../../shell/index.ts'
import { novelPorts } from '../../ports.ts'
import { getChapterSyncTimes } from '../journal/sync-state.ts'

/** How far a chapter has come on its way to the cloud. */
export function buildChapterSyncStatus(
  connection: Connection,
  chapterId: string,
  loggedIn: boolean,
): ChapterSyncStatus {
  // Being signed out outranks the preference: with sync enabled but nobody signed in, the mode is
  // 'on' while the lifecycle and the blocked reason are 'signed_out'. Signed in with sync disabled
  // gives 'off', 'available_off' and null.
  const { cloudSyncEnabled } = getAppPreferences(connection)
  const times = getChapterSyncTimes(connection, chapterId)
  return {
    chapterId,
    syncFailure: novelPorts.readChapterSyncFailure(connection, chapterId),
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
