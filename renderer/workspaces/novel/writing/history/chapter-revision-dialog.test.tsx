/*
 * Checks that the revision dialog offers no restore while the present text cannot be read, and
 * offers it once a retry has succeeded.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { ChapterRevisionDialog } from './chapter-revision-dialog.tsx'

/**
 * `vi.mock` is lifted above the imports, so the object that its factory uses has to be lifted too.
 */
const api = vi.hoisted(() => ({
  listChapterRevisions: async () => [{ id: 'old', plainText: 'Rain.', createdAt: 1, source: 'manual' }],
  getChapter: vi.fn(),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: api }))
afterEach(cleanup)

test('nobody restores over a present text that could not be read', async () => {
  // The first read fails and later ones give 'Fog.', so the retry is what brings the button.
  api.getChapter.mockRejectedValueOnce(new Error('UNKNOWN')).mockResolvedValue({ plainText: 'Fog.' })
  const nothing = () => {}
  render(
    <ChapterRevisionDialog
      chapterId="lamp"
      language="en-US"
      revision={undefined}
      isRestoring={false}
      error={undefined}
      onViewRevision={nothing}
      onRestore={nothing}
      onClose={nothing}
    />,
  )
  const retry = await screen.findByRole('button', { name: '重试' })
  // Asked only after the retry button has appeared, since during loading the restore button would
  // be absent as well.
  expect(screen.queryByRole('button', { name: '恢复这一版' })).toBeNull()
  fireEvent.click(retry)
  await screen.findByRole('button', { name: '恢复这一版' })
})
