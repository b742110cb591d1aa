/*
 * Checks how wide the rail may grow, and plays wheel turns with set times against one drawer whose
 * state carries over, so their order matters.
 */
import { expect, test } from 'vitest'
import { applyFooterOverscroll, closedFooter, shouldOpenFooter } from './footer-overscroll.ts'
import { maxRailWidth } from './writing-frame.tsx'

test.each([
  [700, 200],
  [820, 260],
  [1000, 360],
  [undefined, 260],
])('beside the prose, in a frame of %j pixels, the rail grows to %j', (frame, width) => {
  expect(maxRailWidth(frame)).toBe(width)
})

test('the footer comes out once the author pulls on past the end, and goes back when they scroll up', () => {
  const footer = closedFooter()
  const turn = (deltaY: number, time: number) => applyFooterOverscroll(footer, deltaY, 56, time)
  expect(turn(40, 1000)).toBe(0)
  // Somebody who scrolls on after a pause has not begun to pull.
  expect(turn(40, 2000)).toBe(0)
  // The budget of 80 less 60, times 0.4, brings out 8 pixels.
  expect(turn(40, 2050)).toBeGreaterThan(0)
  expect(turn(1000, 2100)).toBe(56)
  expect(shouldOpenFooter(footer.reveal, 56)).toBe(true)
  expect(turn(-1000, 2150)).toBe(0)
  // Closing emptied the budget; had the earlier 80 stayed, 24 pixels would show.
  expect(turn(40, 2200)).toBe(0)
})
