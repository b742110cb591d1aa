/*
 * Follows one chapter through typing, news from elsewhere and cutting, and checks the day's sum
 * after each.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useDraftedToday } from './use-drafted-today.ts'

/**
 * Hoisted because the mock below is moved above the imports and needs it there.
 */
const main = await vi.hoisted(async () => {
  const { scriptedNews } = await import('../../../../shell/data/scripted-news.ts')
  return { ...scriptedNews(), today: 12, stored: 100 }
})
vi.mock('../../../../shell/quill-vane.ts', () => ({
  quillVane: {
    onDataChanged: main.onDataChanged,
    // Read at each call, so changing `main` changes the next answer.
    getWritingStatsOverview: async () => ({ todayNetWordCount: main.today }),
    getChapter: async () => ({ wordCount: main.stored }),
  },
}))

test('what another computer writes in the open chapter is not written today, and what its author types is', async () => {
  const { result, rerender } = renderHook((words: number) => useDraftedToday('tides', 'lamp', words), {
    initialProps: 100,
  })
  await waitFor(() => expect(result.current).toBe(12))
  rerender(103)
  // 12 + 103 − 100: three words typed since the stored count.
  expect(result.current).toBe(15)
  rerender(2103)
  // Both figures have caught up: 15 + 2103 − 2103 is still 15.
  Object.assign(main, { today: 15, stored: 2103 })
  main.tell('tides', 'prose')
  await waitFor(() => expect(result.current).toBe(15))
  // Whoever cuts a bad page has not written less than nothing.
  rerender(2000)
  // 15 + 2000 − 2103 would be −88.
  expect(result.current).toBe(0)
})
