/*
 * Holds the English wording for dialogs, exported novels, settlement lines and skill names as one
 * plain object without logic. Names in braces are places for values, in the form that fillCopy
 * replaces. The object is registered under 'en-US' beside the other languages and has the shape
 * that the Chinese texts set.
 */
import type { Texts } from './index.ts'

/**
 * The type makes a missing or misspelt key fail the type check, but it can't look inside a string.
 * The names in braces therefore need care: with a count of 2, '{count} session(s)' becomes '2
 * session(s)', while a name for which fillCopy gets no value stays in the text, braces and all.
 * The order of buttons is not checked either, so swapping two labels compiles but moves each to
 * another position. Some pieces carry their own spaces, such as ': ' and ' (by chapter
 * {chapter})'; trimming them would run words together when they are joined to others.
 */
const texts: Texts = {
  startFailure: {
    title: 'Unable to open Larkspindle',
    full: {
      message:
        'The disk is full, so the data on this computer cannot be opened. Your novels were not changed.',
      detail: 'Please free some disk space, then start the app again.',
    },
    'read-only': {
      message:
        'The data folder cannot be written to, so the data on this computer cannot be opened. Your novels were not changed.',
      detail: 'Please check that the disk and the folder allow writing, then start the app again.',
    },
    damaged: {
      message:
        'The data on this computer is damaged and cannot be opened. The app did not change these files.',
      detail: 'Please back up the data folder first, then contact us.',
    },
    closed: {
      message: 'The data on this computer cannot be opened. Your novels were not changed.',
      detail: 'Please start the app again. If this keeps happening, back up the data folder and contact us.',
    },
    package: {
      message: 'The Windows package is configured incorrectly. Your novels were not changed.',
      detail: 'Please reinstall the app.',
    },
    other: {
      message: 'Something went wrong while starting. Your novels were not changed.',
      detail: 'Please start the app again. If this keeps happening, back up the data folder and contact us.',
    },
    leave:
      'You can also sign out and write with another account. The data of this account stays on this computer as it is.',
    quit: 'Quit',
    signOut: 'Sign out',
  },
  dataLoss: {
    novels: {
      message: 'The novels of this account could not be read, so the bookshelf is empty.',
      detail:
        'The data files are damaged. Nothing was deleted, and the novels can perhaps be rescued: please contact us before you write on.',
    },
    'last-words': {
      message: 'Some of what you wrote last could not be read.',
      detail:
        'A data file is damaged in one place. Please check the chapters you wrote last. Nothing was deleted, and the text can perhaps be rescued: please contact us.',
    },
    damage: {
      message: 'The data on this computer is damaged.',
      detail: 'You can still write, but please export your novels soon, then contact us.',
    },
    deleted: {
      message: 'The file with your novels was deleted while the program was running.',
      detail:
        'It has been written again, with everything in it. Perhaps a program that cleans up or syncs folders has deleted it: please find out which, and make a backup of your novels.',
    },
    unsaved: {
      message: 'The file with your novels was deleted while the program was running.',
      detail:
        'It could not be written again, and your novels are only in the running program. Please export all of them before you quit.',
    },
    kept: 'The files as they were found are kept in:',
    understood: 'Got it',
    show: 'Open folder',
  },
  unsaved: {
    title: 'Some text is not saved yet',
    message: 'The last changes in the editor could not be saved.',
    detail: 'Keep writing to let Larkspindle try again. If you close now, these changes may be lost.',
    buttons: ['Keep writing', 'Close anyway'],
  },
  quit: {
    title: 'An Agent is still running',
    message: '{count} session(s) still have an Agent running or waiting for your input.',
    detail:
      'Quitting now interrupts those runs. Generated content is kept, but unfinished tool calls and approvals are marked interrupted.',
    buttons: ['Quit anyway', 'Wait for Agent', 'Cancel'],
  },
  accountSwitch: {
    title: 'Account switch could not finish',
    message: 'The workspace is locked. Local data was retained. Please restart the app.',
    buttons: ['OK'],
  },
  updateFailure: {
    title: 'The update was not installed',
    SHUTDOWN_FAILED: 'The app could not stop all work in time, so the update was not installed.',
    INSTALL_FAILED: 'The installer could not start, so the update was not installed.',
    detail: 'The app restarts. Your novels and settings are all here, and you can install the update later.',
    restart: 'Restart',
  },
  resetFailure: {
    title: 'Reset was not performed',
    detail:
      'No local data was cleared and your cloud sign-in was not revoked. The app will restart; your novels and settings are still here.',
    QUIESCE_TIMED_OUT: 'Background work did not stop in time, so nothing was cleared.',
    QUIESCE_FAILED: 'Stopping background work failed, so nothing was cleared.',
    RESET_JOURNAL_WRITE_FAILED: 'The reset record could not be written, so nothing was cleared.',
    restart: 'Restart',
  },
  resetUnclear: {
    title: 'Cannot start safely',
    detail:
      'The state of the last "reset the app on this device" could not be determined, so the app opened no data rather than risk removing the wrong copy. Nothing was changed. Restart the app; if this keeps happening, contact support.',
    quit: 'Quit',
  },
  deletion: {
    purge_project: {
      message: 'Delete “{title}” forever?',
      detail:
        'Its chapters, outline and story world go with it and cannot come back. Copies of chapters that you deleted before stay until they expire.',
      buttons: ['Delete forever', 'Cancel'],
    },
    empty_recycle_bin: {
      message: 'Delete every novel in the trash forever?',
      detail:
        'Their chapters, outlines and story worlds go with them and cannot come back. Copies of chapters that you deleted before stay until they expire.',
      buttons: ['Delete all', 'Cancel'],
    },
    reset_all_data: {
      message: 'Clear all data on this computer?',
      detail:
        'The novels and settings of every account go, and what was never synced cannot come back. The app then restarts.',
      buttons: ['Clear everything', 'Cancel'],
    },
    everywhere:
      'Cloud sync is on, so the same happens on your other computers. A novel that has new words there comes back to the trash.',
    onlyHere:
      'Cloud sync is off, so this concerns only this computer. What the cloud still has comes back when you turn sync on again.',
  },
  signedIn: 'Go back to Larkspindle. You can close this page.',
  exportTitle: 'Export the novel',
  novel: {
    untitled: 'Untitled novel',
    titleLine: '{title}',
    byline: 'by {author}',
    contents: 'Contents',
    chapter: 'Chapter {number}',
    firstVolume: 'Volume One',
    preamble: 'Opening',
    pointOfView: 'Point of view: ',
    aboutNotes:
      'This file keeps the author’s notes as well. To publish one, use the platform’s own field for it, and leave it out of the prose.',
    authorNote: 'Author’s note (for your records, not part of the prose)',
  },
  settlement: {
    colon: ': ',
    comma: ', ',
    event: 'Event',
    knew: ' (saw it)',
    noLonger: 'no longer so',
    believes: 'believes',
    suspects: 'suspects',
    rejects: 'does not believe',
    unknown: 'no longer knows',
    learns: 'learns of',
    forgets: 'no longer knows of',
    resolve: 'resolved',
    reopen: 'reopened',
    promise: 'promises',
    due: ' (by chapter {chapter})',
    pays: 'pays off',
    appearing: 'Appearing',
    nobody: 'nobody',
    warnings: {
      dependents:
        'Other chapters still speak of the event "{name}", which was taken back: {chapters}. Settling them again clears it up.',
      records: 'chapter {chapter} ({count})',
      reused: '"{requested}" says the same as "{known}", which the novel had already.',
      reopened: 'The promise "{promise}" is open again.',
      dangling: '{count} records of this chapter speak of something that is gone.',
      missing: '{count} of those who appear are no longer in the novel.',
    },
  },
  skills: {
    'create-novel': 'Create a novel',
    'create-novel-from-template': 'Novel from a template',
    'create-skill': 'Create a skill',
    deconstruct: 'Deconstruct a book',
    'extract-template': 'Extract a writing template',
    'chapter-plan': 'Chapter plan',
    'chapter-sync': 'Update the story record',
    'implement-chapter-plan': 'Write a chapter',
    'prose-craft': 'Prose craft',
    'revision-critic': 'Critique and revise',
    'story-architect': 'Story structure',
    'style-voice-keeper': 'Keep the voice',
    'style-hardboiled-crisp': 'Hardboiled',
    'style-plain-realism': 'Plain realism',
    'style-cinematic-montage': 'Cinematic montage',
    'style-classical-refined': 'Classical',
    'style-lyrical-flowing': 'Lyrical',
    'style-web-novel-fast': 'Fast web novel',
  },
}

/**
 * index.ts imports this as `english`, so it is loaded together with the other languages and not on
 * demand. All users share this one object. The Readonly on the TEXTS map covers only its language
 * entries, so the type doesn't stop a write to a text inside, and such a write would show wherever
 * that text is used.
 */
export default texts
