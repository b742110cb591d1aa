/*
 * Words two kinds of note: the author's note, which belongs to a chapter and its readers, and the
 * reminder of where to go on, which belongs to the whole novel.
 */
import type { notes as source } from '../zh-CN/notes.ts'

/**
 * A failed save says that the note is kept, so the writer need not type it again.
 */
export const notes = {
  'editor.authorNote.label': 'Author’s note',
  'editor.authorNote.placeholder': 'What you want to tell your readers',
  'editor.authorNote.hint': 'Published beside the chapter, never inside the prose.',
  'editor.authorNote.loadFailed': 'The author’s note could not be read.',
  'editor.authorNote.saveFailed': 'Not saved in the chapter yet. It is kept here.',
  'editor.authorNote.other': 'This was written here, too: “{text}”',
  'product.resume.title': 'Where to go on',
  'product.resume.placeholder': 'Where will you pick up next time?',
  'product.resume.scope': 'One note for the whole novel, in sight when you open it.',
  'product.resume.saved': 'Saved',
  'product.resume.save': 'Save',
} satisfies Record<keyof typeof source, string>
