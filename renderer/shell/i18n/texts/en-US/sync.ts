/*
 * Words cloud sync from the first offer to turn it on, through progress and failures, to bringing
 * novels back and clearing deleted ones from the cloud. The failure texts are keyed by the reason
 * for the failure, with a general one for an unknown reason. Where words or pictures could seem
 * lost, the texts tend to say that they are kept on this computer. The offer has its own texts for
 * turning on, success, failure and novels that belong to another account.
 */
import type { sync as source } from '../zh-CN/sync.ts'

/**
 * Failure texts promise a new attempt only for passing troubles such as a timeout or a lost
 * network. Others name a step for the writer, such as signing in again or updating the program, so
 * a reason must not be moved from one kind to the other without checking how it is handled. In the
 * text for a finished restore each number chooses its own form: 1 chapter and 4 rows give “1
 * chapter checked, 4 entries new or changed”. A partly finished restore counts the chapters still
 * missing instead, and asks for another try. Hyphens in keys such as storage-limit are part of the
 * key.
 */
export const sync = {
  'sync.collapse': 'Hide',
  'sync.feedback.preparing': 'Preparing the first sync. You can keep writing.',
  'sync.feedback.recovered': 'Syncing what is left…',
  'sync.feedback.complete': 'Everything is synced.',
  'sync.feedback.recoveredComplete': 'Everything is synced now.',
  'sync.health.failure.storage-limit':
    'Cloud storage is full. What you write now is not synced yet. It is kept on this computer.',
  'sync.feedback.pictureWithoutRoom': 'Cloud storage is full. The picture stays here for now.',
  'sync.health.failure.metadata-limit':
    'The cloud has no room for more entries. New ones are not synced yet. They are kept on this computer.',
  'sync.health.failure.document-limit':
    'The cloud has no room for more chapters. New ones are not synced yet. They are kept on this computer.',
  'sync.health.failure.history-limit':
    'The history in the cloud is full. What you write now is not synced yet. It is kept on this computer.',
  'sync.health.failure.payload-limit': 'One entry is too long to sync. It is kept on this computer.',
  'sync.health.failure.resource-limit': 'The cloud is busy. Sync will try again by itself.',
  'sync.health.failure.timeout': 'The cloud does not answer. Sync will try again by itself.',
  'sync.health.failure.fence':
    'The cloud is being tidied up and cannot sync for now. Your words are kept on this computer.',
  'sync.health.failure.cancelled': 'Sync was interrupted. It will try again by itself.',
  'sync.health.failure.network': 'The cloud is out of reach. Sync will try again by itself.',
  'sync.health.failure.invalid': 'The cloud refuses one entry. It is kept on this computer.',
  'sync.health.failure.conflict': 'Something was changed differently on two computers.',
  'sync.health.failure.permission': 'The cloud refuses this account. Sign out, then sign in again.',
  'sync.health.failure.newer-version':
    'A chapter was written on another computer with a newer version. Update this program, and it is synced again. What you write is kept here.',
  'sync.health.failure.unknown':
    'Cloud sync ran into a problem and will try again by itself. Your words are kept on this computer.',
  'dashboard.cloudSyncNudge.title': 'Keep writing on another computer',
  'dashboard.cloudSyncNudge.body':
    'Cloud sync keeps your novels in your account. Sign in elsewhere and go on where you left off.',
  'dashboard.cloudSyncNudge.cloudTitle': 'You have {count} {count|novel|novels} in the cloud',
  'dashboard.cloudSyncNudge.cloudBody': 'Turn on cloud sync to get them here and keep writing.',
  'dashboard.cloudSyncNudge.enable': 'Turn on cloud sync',
  'dashboard.cloudSyncNudge.enabling': 'Turning on…',
  'dashboard.cloudSyncNudge.dismiss': 'Don’t remind me again',
  'dashboard.cloudSyncNudge.failedBody': 'Cloud sync was not turned on. Your novels are on this computer.',
  'dashboard.cloudSyncNudge.retry': 'Try again',
  'dashboard.cloudSyncNudge.enabledBody':
    'Cloud sync is on. Sign in on another computer to keep writing there.',
  'dashboard.cloudSyncNudge.mismatchTitle': 'The novels on this computer belong to another account',
  'dashboard.cloudSyncNudge.mismatchBody': 'To sync them, sign in with that account.',
  'sync.health.failure.picture': 'A picture could not be synced. It is kept on this computer.',
  'sync.health.working': 'Syncing…',
  'sync.health.rest': 'Everything else is synced.',
  'sync.health.storage': 'Cloud storage',
  'sync.restore': 'Bring novels back from the cloud',
  'sync.restore.about': 'They come to this computer, and nothing is sent.',
  'sync.restore.action': 'Bring back',
  'sync.restore.done':
    'Every novel in your account is on this computer. {chapters} {chapters|chapter|chapters} checked, {rows} {rows|entry|entries} new or changed.',
  'sync.restore.partly': 'The text of {count} {count|chapter|chapters} is still missing. Please try again.',
  'sync.restore.failed': 'Unable to bring your novels back from the cloud. Please try again.',
  'sync.cleanup.title': 'Still to be deleted in the cloud',
  'sync.cleanup.queued': 'Waiting',
  'sync.cleanup.underway': 'Being deleted',
  'sync.look': 'Look at it',
} satisfies Record<keyof typeof source, string>
