/*
 * Checks the arithmetic of resting heights without a document: reading snap points, turning them
 * into offsets, choosing where a released sheet goes, and the pull and scrim along the way. Most
 * cases share a sheet of 600 px that rests at the offsets 0, 300 and 500.
 */
import { expect, test } from 'vitest'
import {
  computeDetentOffsets,
  magnetize,
  offsetUnderDrag,
  parseSnapPoint,
  peekOffsetFor,
  scrimOpacityForOffset,
  settle,
} from './detents.ts'

test.each([
  [1, 800],
  [0.5, 400],
  [' 25% ', 200],
  ['320PX', 320],
  [0, undefined],
  [1.5, undefined],
  ['-10%', undefined],
  ['0px', undefined],
  ['half', undefined],
])('%j of a window of 800 px is %j', (point, height) => {
  expect(parseSnapPoint(point, 800)).toBe(height)
})

test('heights outside the sheet, and such as are nearly the same, are no places to rest', () => {
  // 600, 0 and 700 fall outside the sheet; the rest give 300, 310 and 500, and 310 lies within 24
  // of 300.
  expect(computeDetentOffsets(600, [600, 0, 300, 290, 100, 700], 24)).toEqual([0, 300, 500])
})

const OFFSETS = [0, 300, 500]
const release = {
  offset: 0,
  baseOffset: 300,
  velocity: 0,
  travel: 0,
  sheetHeight: 600,
  canDismiss: true,
}

// The sheet leaves beyond 500 + (600 - 500) * 0.4 = 540, hence 545. At 130 the offset 0 is nearer,
// but a drag downwards only considers 300 and 500.
test.each([
  ['slowly down rests below where it began', { offset: 310, travel: 10 }, 300],
  ['slowly down never rests above it', { offset: 130, travel: 5 }, 300],
  ['a flick up opens it whole', { offset: 250, travel: -50, velocity: -1 }, 0],
  ['a flick down sends it away', { offset: 350, travel: 50, velocity: 1 }, undefined],
  ['a flick down that may not', { offset: 350, travel: 50, velocity: 1, canDismiss: false }, 500],
  ['far below its lowest height it leaves', { offset: 545, travel: 245 }, undefined],
  ['or returns there when it may not leave', { offset: 545, travel: 245, canDismiss: false }, 500],
] as const)('let go, %s', (_case, change, offset) => {
  expect(settle({ ...release, ...change }, OFFSETS).offset).toBe(offset)
})

test('dragged above fully open it gives way by 48 pixels at most, and clings to its heights', () => {
  // A quarter of -200 would be -50, which the limit cuts to -48. At 332 the distance is the full
  // 32 px, so nothing pulls; at 308 the result is 300.5.
  expect(offsetUnderDrag(-200, OFFSETS)).toBe(-48)
  expect(magnetize(332, OFFSETS)).toBe(332)
  expect(magnetize(308, OFFSETS)).toBeLessThan(302)
})

test('the scrim fades on the last stretch, and not wholly behind a sheet that peeks', () => {
  expect(peekOffsetFor(OFFSETS, 600)).toBe(500)
  // Halfway from 300 to 500 the scrim has lost half of the 0.6 it can lose before the peek.
  // Without a peek it can lose all, hence 0.5.
  expect([300, 400, 500].map((offset) => scrimOpacityForOffset(offset, OFFSETS, 540, 500))).toEqual([
    1, 0.7, 0.4,
  ])
  expect([300, 400, 500].map((offset) => scrimOpacityForOffset(offset, [0, 300], 500))).toEqual([1, 0.5, 0])
})
