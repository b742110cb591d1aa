import type { editor as source } from '../zh-CN/editor.ts'

export const editor = {
  'editor.prose': 'Chapter prose',
  'editor.openFailed': 'Unable to open this chapter.',
  'editor.openAgain': 'Open again',
  'editor.chapter.deletedRemotely':
    'This chapter was deleted elsewhere. Its text is no longer saved here, but you can still copy it.',
  'editor.chapter.deleteConfirm': 'Delete the chapter “{title}”?',
  'editor.chapter.deleteNote': 'It stays in the trash for 30 days.',
  'editor.chapter.deleteFailed': 'Unable to delete the chapter. Please try again.',
  'editor.footer.recoveryRequired':
    'The disk cannot be written to. What you wrote last is still in this window: free some space and keep the window open.',
  'editor.tree.resizeSidebar': 'Width of the chapter list',
} satisfies Record<keyof typeof source, string>
