/*
 * Checks that choosing a side in the Conflict panel means that side's latest text, not the words
 * it had when it was clicked. The bridge is mocked: readSyncConflict hands out the current view,
 * and the scripted news announces a change so that the panel reads again.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { SyncConflictView } from '../../../shared/sync/conflicts.ts'
import { selectAccountStorage } from '../../shell/index.ts'
import { Conflict } from './conflict.tsx'

/**
 * Hoisted because the vi.mock factory below uses it and is itself moved above ordinary
 * declarations.
 */
const news = await vi.hoisted(async () => (await import('../../shell/data/scripted-news.ts')).scriptedNews())
const row = { id: 'mara', title: 'Mara', novelTitle: null, part: null, createdAt: 0 }
const viewOf = (theirs: string): SyncConflictView => ({
  ...row,
  evidenceId: theirs,
  texts: [{ column: 'tags_json', mine: 'sailor', theirs, isWhole: true }],
})
let view = viewOf('captain')
const bridge = vi.hoisted(() => ({ resolveSyncConflict: vi.fn(async (_decision: object) => {}) }))
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    ...bridge,
    // Looks the variable up at each call, so assigning a new view changes the next read.
    readSyncConflict: async () => view,
    keepUnsavedTexts: async () => {},
    onDataChanged: news.onDataChanged,
  },
}))
afterEach(cleanup)

test('whoever takes a whole text from the other computer gets it as it stands there by now', async () => {
  selectAccountStorage('lin')
  render(<Conflict conflict={row} onClose={() => {}} />)
  fireEvent.click(await screen.findByRole('radio', { name: '另一台电脑' }))

  // The other computer has gone on writing.
  view = viewOf('admiral')
  act(() => news.tell(null, 'conflicts'))
  // The new text has to be on screen before the click, or the older evidenceId could still be
  // sent.
  await screen.findAllByText('admiral')
  fireEvent.click(screen.getByRole('button', { name: '用另一台电脑的' }))
  await expect
    .poll(() => bridge.resolveSyncConflict.mock.calls)
    .toEqual([
      [{ id: 'mara', evidenceId: 'admiral', choice: 'merged', mergedJson: '{"tags_json":"admiral"}' }],
    ])
})
