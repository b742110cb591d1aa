/*
 * Renders the note with its real hook and draft over a faked main process, to show that a failed
 * read brings up an error with a retry in place of an empty field somebody could write in.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { loadLanguage } from '../../../../shell/index.ts'
import { ChapterAuthorNote, useAuthorNote } from './chapter-author-note.tsx'

const getChapterNote = vi.hoisted(() => vi.fn(async () => 'Thanks'))
vi.mock('../../../../shell/quill-vane.ts', () => ({
  quillVane: { getChapterNote, onDataChanged: () => () => {} },
}))

const Note = () => (
  <ChapterAuthorNote
    note={useAuthorNote({ id: 'one', projectId: 'tides' } as OpenChapter)}
    language="en-US"
  />
)

test('a note that cannot be read is no empty note, and can be read again', async () => {
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  // Only the first read fails. The one that Retry starts falls back to the default answer,
  // 'Thanks'.
  getChapterNote.mockRejectedValueOnce(new Error('Busy'))
  render(<Note />)
  await screen.findByText('The author’s note could not be read.')
  expect(screen.queryByRole('textbox')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Thanks'))
})
