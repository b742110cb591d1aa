/*
 * English texts for clearing all of the app's data from this computer: the settings entry, the
 * confirmation, the reasons for refusing, the screen during the reset, and the notice about how it
 * went. The device.busy texts name work in progress and fit under refusedIntro, which ends in a
 * colon and so needs a list after it.
 */
import type { device as source } from '../zh-CN/device.ts'

/**
 * Resetting cannot be undone for data that was never synced, so the wording must stay exact.
 * phraseLabel with confirmPhrase reads: Type “clear this computer” to confirm. facts takes four
 * numbers, as in novels 3, accounts 2, changes 5, pictures 1; factsUnavailable replaces it when
 * they cannot be counted, and warns that everything would still be cleared. Each blocked text says
 * that nothing was cleared or changed. keywords is a list of words split by spaces, with synonyms
 * such as "wipe" that the title lacks.
 */
export const device = {
  'settings.tab.local': 'This computer',
  'settings.dataReset.title': 'Reset the app on this device',
  'settings.dataReset.description':
    'Clears the novels and settings of every account on this computer. What is in the cloud stays.',
  'settings.dataReset.uninstallNote': 'Uninstalling the app does not clear them.',
  'settings.dataReset.keywords': 'clear erase delete wipe local data uninstall reset computer',
  'settings.dataReset.action': 'Reset…',
  'settings.dataReset.confirmTitle': 'Reset the app on this device?',
  'settings.dataReset.confirmIntro': 'The app clears all data on this computer, then restarts.',
  'settings.dataReset.confirmAction': 'Reset',
  'settings.dataReset.confirmPhrase': 'clear this computer',
  'settings.dataReset.phraseLabel': 'Type “{phrase}” to confirm',
  'settings.dataReset.bullet.everything': 'The novels, pictures and settings of every account are cleared.',
  'settings.dataReset.bullet.cloud': 'Novels that were synced stay in the cloud. Sign in to get them back.',
  'settings.dataReset.bullet.neverSynced': 'What was never synced cannot come back.',
  'settings.dataReset.facts':
    'On this computer: novels {projects}, accounts {accounts}. Changes not synced yet: {pending}. Pictures kept only on this computer: {media}.',
  'settings.dataReset.factsUnavailable':
    'The novels on this computer could not be counted. All of them would be cleared.',
  'settings.dataReset.refusedTitle': 'The reset cannot begin yet',
  'settings.dataReset.refusedIntro': 'Stop this work first, then try again:',
  'settings.dataReset.failedTitle': 'The reset did not begin',
  'settings.dataReset.blocked.unknown':
    'Something went wrong, and nothing was cleared. Please try again later.',
  'settings.dataReset.blocked.ending': 'The app is quitting or updating. Nothing was cleared.',
  'settings.dataReset.blocked.folder':
    'The data folder is a link or a disk of its own, which the app cannot clear. Nothing was changed.',
  'settings.dataReset.blocked.unsaved':
    'The text in one window could not be saved, so nothing was cleared. Save it, then try again.',
  'settings.dataReset.terminalTitle': 'Resetting',
  'settings.dataReset.terminalBody': 'Stopping all work. The app restarts in a moment.',
  'settings.dataReset.notice.title': 'Reset the app on this device',
  'settings.dataReset.notice.completed':
    'The data on this computer was cleared. Sign in to get back the novels that are in the cloud.',
  'settings.dataReset.notice.revokeUnconfirmed':
    'The sign-in in the cloud may still be valid. If you are giving this computer away, check your account on another one.',
  'settings.dataReset.notice.trashPending': 'The old files are still being deleted, which may take a while.',
  'settings.dataReset.notice.failed':
    'Nothing was cleared, and your novels are all here. If the bookshelf is empty, sign in to see them.',
  'device.busy.assistantRun': 'The AI assistant is at work',
  'device.busy.waitingForAuthor': 'The AI assistant is waiting for your answer',
  'device.busy.generationStream': 'Another version is being written',
  'device.busy.consistencyReview': 'A chapter is being reviewed',
  'device.busy.voiceCapture': 'Dictation is on',
  'device.busy.export': 'A novel is being exported',
} satisfies Record<keyof typeof source, string>
