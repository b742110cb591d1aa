import { cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useTimeline } from './use-timeline.ts'

/**
 * Two full pages and one event more, so reading takes offsets 0, 500 and 1000 before a short page
 * ends it.
 */
const told = vi.hoisted(() =>
  Array.from({ length: 1001 }, (_, at) => ({ id: String(at), eventDetail: { eraId: null } })),
)
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    listTimelineEvents: async ({ limit, offset }: { limit: number; offset: number }) =>
      told.slice(offset, offset + Math.min(limit, 500)),
    listStoryEras: async () => [],
    onDataChanged: () => () => {},
  },
}))
afterEach(cleanup)

test('a long story is shown whole, from its beginning', async () => {
  const { result } = renderHook(() => useTimeline('tides', 'reveal'))
  await waitFor(() => expect(result.current.isRead).toBe(true))
  expect(result.current.groups.flatMap(({ events }) => events)).toEqual(told)
})
