import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ReferenceDeletionImpact, ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import { loadAssistantTexts, loadLanguage, selectAccountStorage } from '../../../shell/index.ts'
import { keepUnsavedNote, unsavedNotes } from '../report/notes/unsaved-notes.ts'
import { SourceDeletion } from './source-deletion.tsx'

const api = vi.hoisted(() => ({
  keepUnsavedTexts: async () => {},
  onDataChanged: () => () => {},
  getReferenceDeleteImpact: vi.fn<() => Promise<ReferenceDeletionImpact>>(),
  deleteReferenceSource: vi.fn<(input: object) => Promise<void>>(),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: api }))
beforeEach(async () => {
  selectAccountStorage('mei')
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  await loadAssistantTexts()
})
afterEach(cleanup)

test.each([
  ['with its reports', true],
  ['without them', false],
])('who deletes a book %s is told of the notes that go, and keeps the others', async (_how, withReports) => {
  const note = { sectionId: 'plot', start: 0, end: 3, quote: 'One', comment: 'Why?' } as const
  for (const id of ['stored', 'new']) keepUnsavedNote('r', { ...note, id })
  keepUnsavedNote('of another book', { ...note, id: 'other' })
  api.getReferenceDeleteImpact.mockResolvedValue({
    sourceId: 's',
    revisions: [],
    unfinished: [{ id: 't', title: 'Ferries at night' }],
    reports: [{ id: 'r', title: 'Why it holds' }],
    notes: [{ id: 'stored' }, { id: 'unchanged' }],
    templates: [],
    projects: [],
    pending: false,
  })
  const onDone = vi.fn()
  const source = { id: 's', title: 'The Ferry' } as ReferenceSourceSummary
  render(<SourceDeletion source={source} onDone={onDone} onCancel={() => {}} />)
  const box = await screen.findByRole('checkbox')
  const told = () => screen.queryByText('Your 3 notes on it go, too.') !== null
  expect(told()).toBe(false)
  screen.getByText('Ferries at night')
  if (withReports) fireEvent.click(box)
  expect(told()).toBe(withReports)
  expect(screen.queryByText('Why it holds') !== null).toBe(!withReports)
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(onDone).toHaveBeenCalled())
  expect(api.deleteReferenceSource).toHaveBeenLastCalledWith({ sourceId: 's', deleteReports: withReports })
  expect(unsavedNotes('r')).toHaveLength(withReports ? 0 : 2)
  expect(unsavedNotes('of another book')).toHaveLength(1)
})
