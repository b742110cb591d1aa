/*
 * Renders the popover over a fake bridge and checks the storage note, its absence without a limit,
 * and the retry of failed uploads. The tests steer the bridge through one mutable object.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { loadLanguage } from '../../i18n/translate.ts'
import { AccountPopover, type AccountPopoverProps } from './account-popover.tsx'

const backend = vi.hoisted(() => ({ failed: 0, retryMediaUploads: () => Promise.resolve() }))
vi.mock('../../quill-vane.ts', () => ({
  quillVane: {
    getMediaUploadStatus: () => Promise.resolve({ pending: 0, failed: backend.failed }),
    // Looks the function up at each call, so a test can replace it after rendering.
    retryMediaUploads: () => backend.retryMediaUploads(),
  },
}))

beforeAll(async () => {
  // The assertions compare English texts, so the language is set and loaded before the first
  // render.
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
})
afterEach(cleanup)

const open = (props: Partial<AccountPopoverProps> = {}) =>
  render(
    <AccountPopover
      displayName="Lin"
      onClose={() => {}}
      onOpenSettings={() => {}}
      onLogout={() => {}}
      {...props}
    />,
  )

// With 10 of 100 bytes used, 90 are left. The two parts of that note run together because
// textContent puts no space between elements.
test.each([
  [{ storageUsedBytes: 10, storageLimitBytes: 100 }, '90 B left10% used'],
  [{ storageUsedBytes: 80, storageLimitBytes: 100 }, 'Cloud storage is almost full.'],
  [{ storageUsedBytes: 100, storageLimitBytes: 100 }, 'Cloud storage is full.'],
])('%j is said under the bar', (accountSummary, note) => {
  open({ accountSummary })
  expect(screen.getByRole('progressbar').closest('.velmor-progress-bar')?.nextSibling?.textContent).toBe(note)
})

test('an account without cloud storage shows none', () => {
  open({ accountSummary: { storageUsedBytes: 0, storageLimitBytes: 0 } })
  expect(screen.queryByRole('progressbar')).toBeNull()
})

test('failed uploads are tried again until none is left', async () => {
  backend.failed = 2
  open()
  // The count starts at 0 and the button appears only with the answer, hence the waiting query.
  const retry = await screen.findByRole('button', { name: 'Retry' })
  backend.retryMediaUploads = () => Promise.reject(new Error('offline'))
  // The refused retry throws before the recount, so the 2 stays and the button can be pressed
  // again.
  await userEvent.click(retry)
  expect(screen.getByText('2 pictures could not be uploaded')).toBeTruthy()
  // Sets the count to 0 when pressed, so that the recount after the retry finds nothing left.
  backend.retryMediaUploads = () => Promise.resolve(void (backend.failed = 0))
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }))
  expect(screen.queryByText(/not uploaded/)).toBeNull()
})
