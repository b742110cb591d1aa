/*
 * Checks how writing mode and direction map to physical axes, with a minus for a reversed one. The
 * mixed-case row covers lowercasing; sideways-lr is the mode whose inline axis is reversed under
 * ltr.
 */
import { expect, test } from 'vitest'
import { getLogicalAxisMapping } from './axis.ts'

test.each([
  ['horizontal-tb', 'ltr', 'x', 'y'],
  ['horizontal-tb', 'rtl', '-x', 'y'],
  ['vertical-rl', 'ltr', 'y', '-x'],
  ['Vertical-LR', 'rtl', '-y', 'x'],
  ['sideways-rl', 'ltr', 'y', '-x'],
  ['sideways-lr', 'ltr', '-y', 'x'],
  ['sideways-lr', 'rtl', 'y', 'x'],
])('%s text running %s has its lines along %s and its pages along %s', (mode, direction, inline, block) => {
  const mapping = getLogicalAxisMapping(mode, direction)
  expect([
    `${mapping.inlineReversed ? '-' : ''}${mapping.inline}`,
    `${mapping.blockReversed ? '-' : ''}${mapping.block}`,
  ]).toEqual([inline, block])
})
