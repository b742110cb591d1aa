/*
 * Drives the real slot, router and app store through one takedown and two page changes, with sync
 * left out so that the takedown is the one open banner. The slot is the root route's component, so
 * it stays mounted while pages change and its reading time runs on.
 */
import {
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  RouterProvider,
} from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useAppStore } from '../stores/app-store.ts'
import { RootBannerSlot } from './root-banner-slot.tsx'

vi.mock('../quill-vane.ts', () => ({
  quillVane: { getStartupNotices: async () => null, onSkillTakedownApplied: () => () => {} },
}))
vi.mock('../sync/sync-health-store.ts', () => ({ useSyncHealthObserver: () => {} }))
vi.mock('../sync/sync-status-banner.tsx', () => ({ useSyncNotice: () => undefined }))

test('what was withdrawn is told until its author has had time to read it, and turns to another page', async () => {
  localStorage.setItem('quillVane_language', 'en-US')
  const rootRoute = createRootRoute({ component: RootBannerSlot })
  const pages = ['/', '/skills', '/trash'].map((path) =>
    createRoute({ getParentRoute: () => rootRoute, path }),
  )
  const router = createRouter({ routeTree: rootRoute.addChildren(pages), history: createMemoryHistory() })
  await act(async () => render(<RouterProvider router={router} />))
  const label = { id: 'pace', name: 'pace', displayName: 'Pace' }
  act(() => useAppStore.getState().notifySkillTakedown({ quarantined: [], detached: [label], released: [] }))
  // Taken once the banner is drawn, so the mocked times count from no earlier than its appearance.
  const now = Date.now()
  const clock = vi.spyOn(Date, 'now')
  const goAfter = (seconds: number, to: string) => {
    clock.mockReturnValue(now + seconds * 1000)
    return act(() => router.navigate({ to }))
  }
  // 2 s is short of the 10 s in READ_MS, so this change of page leaves the banner; the next, at 60
  // s, ends it.
  await goAfter(2, '/skills')
  expect(screen.getByText(/Pace/)).toBeTruthy()
  await goAfter(60, '/trash')
  expect(screen.queryByText(/Pace/)).toBeNull()
})
