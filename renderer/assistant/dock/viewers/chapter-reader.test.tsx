/*
 * Checks that the chapter reader shows its text even when the calls for the novel and for the sync
 * status both fail. The mocked quillVane answers for the chapter alone, and a router in memory
 * surrounds the reader, which needs one to navigate.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { ChapterReader } from './chapter-reader.tsx'

const chapter = { id: 'c', projectId: 'p', title: 'Ebb', wordCount: 4, outlineSummary: '', updatedAt: 1 }
const fail = async () => {
  throw new Error('Busy')
}
// Vitest lifts this call above the constants. They are touched only inside the functions, which
// run later, when both exist.
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    getChapter: async () => ({ ...chapter, plainText: 'Rain.\n \nWind.\n\n\nSea.' }),
    getProject: () => fail(),
    getChapterSyncStatus: () => fail(),
    onDataChanged: () => () => {},
  },
}))

test('a chapter is read although nobody can say of which novel it is', async () => {
  await loadAssistantTexts()
  const artifact = { kind: 'chapter', id: 'c' }
  const component = () => <ChapterReader artifact={artifact} sessionId="s" onClose={() => {}} />
  const router = createRouter({
    routeTree: createRootRoute({ component }),
    history: createMemoryHistory(),
  })
  // The types know only the application's own router.
  render(<RouterProvider router={router as never} />)
  await screen.findByText('Rain.')
  // The paragraphs are parted once by a line with a space and once by two empty lines, and still
  // come out as three elements.
  expect(screen.getAllByText(/^(?:Rain|Wind|Sea)\.$|^\s+$/)).toHaveLength(3)
})
