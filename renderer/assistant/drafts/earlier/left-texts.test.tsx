/*
 * Renders one left draft against a stubbed bridge, opens it, and checks both the title built from
 * its description and the draft's own words beneath.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { LeftTexts } from './left-texts.tsx'

/**
 * Vitest moves vi.mock above the imports, so the object its factory returns has to be hoisted as
 * well.
 */
const api = vi.hoisted(() => ({
  describeLeftDraft: vi.fn(),
  // A subscription hands back its unsubscribe function, so the stubs return one too.
  onDataChanged: () => () => {},
  onAiAssistantRunSummariesChanged: () => () => {},
  onAiAssistantSessionUpdated: () => () => {},
  listAiAssistantSessionGroups: async () => [],
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: api }))

beforeEach(() => loadAssistantTexts())
afterEach(cleanup)

test('a draft says what it would do, and keeps what its description leaves out', async () => {
  const things = [{ kind: 'chapter', name: 'Rain', fields: [] }]
  // The 'things' key makes the row draw a change, not a plan.
  api.describeLeftDraft.mockResolvedValue({ action: 'delete', things })
  const text = { id: 'd', kind: 'earlier-draft', title: 'Rain', text: 'events: The storm', canDiscard: true }
  render(<LeftTexts sessionId="s" texts={[text as never]} onDiscarded={() => {}} />)
  fireEvent.click(screen.getByRole('button', { name: 'Left unfinished: Rain' }))
  const title = await screen.findByText(/^Delete/)
  expect(title.textContent).toBe('Delete Rain')
  fireEvent.click(screen.getByRole('button', { name: 'Draft' }))
  screen.getByText('events: The storm')
})
