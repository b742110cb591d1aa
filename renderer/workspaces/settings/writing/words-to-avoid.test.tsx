/*
 * Renders the words to avoid against a stubbed quillVane whose one novel is Vietnamese, and checks
 * that the Chinese seed is left out.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { NegativeWordListSettings } from './words-to-avoid.tsx'

vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    listNegativeWords: async () => ({
      seeds: ['突然', 'suddenly'].map((word) => ({ word, enabled: true })),
      userWords: [],
    }),
    listProjects: async () => [{ language: 'vi-VN' }],
    onDataChanged: () => () => {},
  },
}))
afterEach(cleanup)

test('an author who writes no Chinese is offered no Chinese words to avoid', async () => {
  render(<NegativeWordListSettings />)
  // The checkboxes appear after both reads have settled, so this has to be awaited before they are
  // counted.
  await screen.findByRole('checkbox', { name: 'suddenly' })
  expect(screen.getAllByRole('checkbox')).toHaveLength(1)
})
