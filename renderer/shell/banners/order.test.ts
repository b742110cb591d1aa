/*
 * Checks how banners are split into one expanded and a compact rest. The tests pass choices
 * through reconcileBanners as events come and go, then compare what arrangeBanners makes of them.
 */
import { expect, test } from 'vitest'
import { arrangeBanners, NO_CHOICES, reconcileBanners, type RootBannerEvent } from './order.ts'

const sync: RootBannerEvent = { id: 'sync', priority: 'info', labelKey: 'settings.cloudSync' }
const reset: RootBannerEvent = { id: 'reset-notice', priority: 'info', labelKey: 'settings.dataReset.title' }

test('that a chapter was deleted is told at once, also while its author has opened something else', () => {
  const blocked = { ...sync, priority: 'blocking' as const }
  const choices = { ...reconcileBanners(NO_CHOICES, [blocked]), opened: 'sync' as const }
  const gone = { ...reset, id: 'chapter-closure', priority: 'writing' } as const
  const events = [blocked, gone]
  const told = reconcileBanners(choices, events)
  expect(arrangeBanners(events, told)).toEqual({ expanded: gone, compact: [blocked] })
  // Opening sync after the news has been told brings it back to the front, and reconciling the
  // same events again does not undo that.
  expect(arrangeBanners(events, reconcileBanners({ ...told, opened: 'sync' }, events)).expanded).toBe(blocked)
})

test('one banner is open, the others leave their names, and one that comes back is news again', () => {
  const events = [sync, reset]
  // Reset arrives first and sync joins it, so reset stays expanded although sync stands first in
  // events.
  const came = reconcileBanners(reconcileBanners(NO_CHOICES, [reset]), events)
  // toBe asks for the very same object when nothing has changed, not just an equal one.
  expect(reconcileBanners(came, events)).toBe(came)
  expect(arrangeBanners(events, came)).toEqual({ expanded: reset, compact: [sync] })
  const blocked = { ...sync, priority: 'blocking' as const }
  expect(arrangeBanners([blocked, reset], came).expanded).toBe(blocked)

  const collapsed = { ...came, collapsed: ['sync', 'reset-notice'] as const }
  expect(arrangeBanners(events, collapsed)).toEqual({ expanded: undefined, compact: [reset, sync] })
  expect(arrangeBanners(events, { ...collapsed, opened: 'sync' }).expanded).toBe(sync)
  // Reconciling with no events forgets that both were collapsed.
  const backAgain = reconcileBanners(reconcileBanners(collapsed, []), events)
  expect(arrangeBanners(events, backAgain).expanded).toBe(sync)
})
