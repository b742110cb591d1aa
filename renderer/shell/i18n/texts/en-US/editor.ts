/*
 * Gives the English wording for the chapter editor: opening and deleting a chapter, warnings when
 * writing to disk fails, finding and replacing, and handing work to the AI. The Chinese table is
 * imported as a type only, so it sets the keys without being loaded at run time.
 */
import type { editor as source } from '../zh-CN/editor.ts'

/**
 * A missing or extra key fails the type check, but a lost placeholder such as {title} does not,
 * because only the keys and the string type are compared. The disk warnings say that the last
 * words are still in the window, so closing it could lose them. “{count} replaced” reads well for
 * 1 and for 5, so it needs no plural form.
 */
export const editor = {
  'editor.prose': 'Chapter prose',
  'editor.openFailed': 'Unable to open this chapter.',
  'editor.openAgain': 'Open again',
  'editor.chapter.deletedRemotely':
    'This chapter was deleted elsewhere. Its text is no longer saved here, but you can still copy it.',
  'editor.chapter.empty': 'This chapter has no text yet.',
  'editor.chapter.deleteConfirm': 'Delete the chapter “{title}”?',
  'editor.chapter.deleteNote': 'It stays in the trash for 30 days.',
  'editor.chapter.deleteFailed': 'Unable to delete the chapter. Please try again.',
  'editor.footer.recoveryRequired':
    'The disk cannot be written to. What you wrote last is still in this window: free some space and keep the window open.',
  'editor.footer.diskFull':
    'The disk is full. What you wrote last is still in this window: free some space and keep the window open.',
  'editor.footer.diskReadOnly':
    'The data folder cannot be written to. What you wrote last is still in this window: allow writing there and keep the window open.',
  'editor.footer.dataDamaged':
    'The data on this computer is damaged. What you wrote last is still in this window: copy it to a safe place, then contact us.',
  'editor.tree.resizeSidebar': 'Width of the chapter list',
  'editor.continueWithAi': 'Continue with AI',
  'editor.continueWithAi.request': 'Go on writing this chapter.',
  'editor.platformCopy.openButton': 'Copy for a platform',
  'editor.platformCopy.authorNote': 'Author’s note',
  'editor.find.title': 'Find in the chapter',
  'editor.find.replacement': 'Replace with',
  'editor.find.previous': 'Previous match',
  'editor.find.next': 'Next match',
  'editor.find.replace': 'Replace',
  'editor.find.replaceAll': 'Replace all',
  'editor.find.wholeWords': 'Whole words only',
  'editor.find.none': 'Not found',
  'editor.find.replaced': '{count} replaced',
} satisfies Record<keyof typeof source, string>
