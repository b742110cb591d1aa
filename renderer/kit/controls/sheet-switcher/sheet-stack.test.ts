/*
 * Checks the sheet stack as plain text, so that each case reads as the stack before, the sheet
 * asked for and the stack after. Two helpers translate between text and stack, lowest sheet first.
 */
import { expect, test } from 'vitest'
import { beginEntering, endMotion, moveTo, type SheetPhase, type SheetStack } from './sheet-stack.ts'

/**
 * Reads "a:covered b:active" as two sheets with b on top. An empty text splits into one entry
 * without a phase, which is dropped, leaving an empty stack.
 */
const stackOf = (text: string): SheetStack =>
  text.split(' ').flatMap((entry) => {
    const [id, phase] = entry.split(':')
    return id && phase ? [{ id, phase: phase as SheetPhase }] : []
  })
const textOf = (stack: SheetStack) => stack.map(({ id, phase }) => `${id}:${phase}`).join(' ')

// Sheets above the chosen one leave by what they were: a covered b fades, while an entering c
// exits.
test.each([
  ['a first sheet comes in', '', 'a', 'a:entering'],
  ['another one lies down on it', 'a:active', 'b', 'a:covered b:entering'],
  ['the one beneath comes forth', 'a:covered b:active', 'a', 'a:active b:exiting'],
  ['and takes all above it away', 'a:covered b:covered c:entering', 'a', 'a:active b:fading c:exiting'],
  ['all close at once', 'a:covered b:active', null, 'a:fading b:exiting'],
  ['one that was leaving comes in again, on top', 'a:exiting b:active', 'a', 'b:covered a:entering'],
])('%s', (_case, before, next, after) => {
  expect(textOf(moveTo(stackOf(before), next))).toBe(after)
})

test('a movement that another one has overtaken ends nothing', () => {
  const entering = beginEntering(stackOf('a:covered b:entering'), 'b')
  expect(textOf(entering)).toBe('a:aligning b:entering')
  const returned = moveTo(entering, 'a')
  expect(textOf(endMotion(returned, 'b', 'entering'))).toBe('a:active b:exiting')
  expect(textOf(endMotion(returned, 'b', 'exiting'))).toBe('a:active')
})
