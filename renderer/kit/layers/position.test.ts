/*
 * Checks the anchor positioning strings, the dialog insets and the direction a dialog enters from.
 * The string cases compare whole values, because the order of the fallbacks is the order in which
 * the browser tries them. The direction cases replace the window size and the trigger's box, so
 * the arithmetic runs on known numbers.
 */
import { expect, test, vi } from 'vitest'
import {
  getDialogDirection,
  getPositionArea,
  getPositionTryFallbacks,
  resolveDialogPositionOffsets,
} from './position.ts'

test.each([
  ['above', 'center', 'self-block-start'],
  ['above', 'start', 'self-block-start span-self-inline-end'],
  ['below', 'end', 'self-block-end span-self-inline-start'],
  ['start', 'start', 'self-inline-start span-self-block-end'],
  ['end', 'end', 'self-inline-end span-self-block-start'],
] as const)('%s, aligned at the %s', (placement, alignment, area) => {
  expect(getPositionArea(placement, alignment)).toBe(area)
})

test('a centred layer may also slide along its side', () => {
  const flips = 'flip-block, flip-inline, flip-block flip-inline'
  expect(getPositionTryFallbacks('below', 'start')).toBe(flips)
  expect(getPositionTryFallbacks('above', 'center')).toBe(
    `${flips}, top span-left, top span-right, bottom span-left, bottom span-right`,
  )
  expect(getPositionTryFallbacks('start', 'center')).toBe(
    `${flips}, left span-top, left span-bottom, right span-top, right span-bottom`,
  )
})

test('a dialog is free on the sides that are not given', () => {
  expect(resolveDialogPositionOffsets({ start: 12 })).toEqual({
    top: 'auto',
    bottom: 'auto',
    insetInlineStart: '12px',
    insetInlineEnd: 'auto',
  })
})

// The window is 1020 by 720, so its middle is (510, 360), and the 20px trigger has its centre 10px
// in from its corner. For the corner (0, 0) the offset is (-500, -350), about 610 long; scaled to
// the default distance of 16 it rounds to (-13, -9). In the middle the length is 0, and the
// divisor of 1 keeps the result from being NaN.
test.each([
  ['up and left', { left: 0, top: 0 }, { x: -13, y: -9 }],
  ['in the middle', { left: 500, top: 350 }, { x: 0, y: 0 }],
  ['straight below', { left: 500, top: 690 }, { x: 0, y: 16 }],
])('a dialog enters from its trigger: %s', (_name, corner, direction) => {
  vi.stubGlobal('innerWidth', 1020)
  vi.stubGlobal('innerHeight', 720)
  const trigger = document.createElement('button')
  trigger.getBoundingClientRect = () => ({ ...corner, width: 20, height: 20 }) as DOMRect
  expect(getDialogDirection(trigger)).toEqual(direction)
  vi.unstubAllGlobals()
})
