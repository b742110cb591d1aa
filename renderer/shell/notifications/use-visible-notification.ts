import { type RefCallback, useCallback } from 'react'
import type { NotificationRecord } from '../../../shared/notifications/requests.ts'
import { quillVane } from '../quill-vane.ts'

const HALF = 0.5
/** Of something much taller than the window, never more than a small part is in sight. */
const STEPS = Array.from({ length: 21 }, (_, step) => step / 20)

/**
 * Calls once, when at least half of the element stands in a window that somebody looks at, or takes up half of it. One that
 * lies behind another program shows things, but nobody sees them. What `onSeen` could not do is tried again at the next look.
 */
export function observeSeen(element: Element, onSeen: () => Promise<unknown>): () => void {
  let isInSight = false
  let isSeen = false
  const look = () => {
    if (isSeen || !isInSight || document.visibilityState !== 'visible' || !document.hasFocus()) return
    isSeen = true
    onSeen().catch(() => {
      isSeen = false
    })
  }
  const observer = new IntersectionObserver(
    (entries) => {
      const { intersectionRatio, intersectionRect, rootBounds } = entries.at(-1)!
      isInSight =
        intersectionRatio >= HALF ||
        (rootBounds !== null && intersectionRect.height >= rootBounds.height * HALF)
      look()
    },
    { threshold: STEPS },
  )
  observer.observe(element)
  window.addEventListener('focus', look)
  document.addEventListener('visibilitychange', look)
  return () => {
    observer.disconnect()
    window.removeEventListener('focus', look)
    document.removeEventListener('visibilitychange', look)
  }
}

/** For the element that says what a notification is about: whoever sees it has read that state of the notification. */
export function useVisibleNotification(
  notification: NotificationRecord | undefined,
): RefCallback<HTMLElement> {
  const isUnread = notification?.readAt === null && notification.attention !== 'silent'
  const id = isUnread ? notification.id : undefined
  const revision = notification?.revision
  return useCallback(
    (element) => {
      if (!element || id === undefined || revision === undefined) return undefined
      return observeSeen(element, () =>
        quillVane.updateNotifications({ action: 'read', receipts: [{ id, revision }] }),
      )
    },
    [id, revision],
  )
}
