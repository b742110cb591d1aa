/*
 * Checks placeTooltip with one window and one tooltip size, so that the target and the side asked
 * for make the difference between the cases.
 */
import { expect, test } from 'vitest'
import { placeTooltip, type PreferredSide, type Rect } from './place-tooltip.ts'

const viewport = { width: 1000, height: 800 }
const tooltip = { width: 320, height: 160 }

// In the last case the side is kept though just 10 pixels are left below. The sums give left 815
// and top 798, which are drawn back to 1000 - 320 - 8 = 672 and 800 - 160 - 8 = 632, over the
// target.
test.each<[string, Rect, PreferredSide, ReturnType<typeof placeTooltip>]>([
  [
    'below where there is room',
    { x: 400, y: 100, width: 200, height: 40 },
    'auto',
    { side: 'bottom', left: 340, top: 148 },
  ],
  [
    'above near the lower edge',
    { x: 400, y: 700, width: 200, height: 40 },
    'auto',
    { side: 'top', left: 340, top: 532 },
  ],
  [
    'beside what is as high as the window',
    { x: 0, y: 0, width: 300, height: 800 },
    'auto',
    { side: 'right', left: 308, top: 320 },
  ],
  [
    'on the roomiest side when none has room',
    { x: 100, y: 100, width: 750, height: 600 },
    'auto',
    { side: 'right', left: 672, top: 320 },
  ],
  [
    'where it was asked for, and inside the window',
    { x: 960, y: 760, width: 30, height: 30 },
    'bottom',
    { side: 'bottom', left: 672, top: 632 },
  ],
])('stands %s', (_, target, side, place) => {
  expect(placeTooltip(target, tooltip, viewport, side)).toEqual(place)
})
