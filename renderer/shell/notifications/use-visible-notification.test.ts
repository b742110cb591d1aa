/*
 * Feeds `observeSeen` one made-up intersection per case and tells whether it reported the element
 * as seen.
 */
import { expect, test, vi } from 'vitest'
import { observeSeen } from './use-visible-notification.ts'

/** An element of this height that stands at the top of a window of 600. */
function look(height: number, inSight: number): boolean {
  const entry = {
    intersectionRatio: inSight / height,
    intersectionRect: { height: inSight },
    rootBounds: { height: 600 },
  }
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe: () => void
      constructor(hear: (entries: object[]) => void) {
        // Answers within `observe` itself, so `onSeen` can be counted right after the call.
        this.observe = () => hear([entry])
      }
    },
  )
  const onSeen = vi.fn(async () => {})
  observeSeen(document.body, onSeen)
  return onSeen.mock.calls.length > 0
}

test('what is taller than the window is seen once it takes up half of it', () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  // 60 of 100 passes by ratio; 400 of 3000 passes only because it reaches 300, half of the window.
  expect([look(100, 40), look(100, 60), look(3000, 200), look(3000, 400)]).toEqual([false, true, false, true])
})
