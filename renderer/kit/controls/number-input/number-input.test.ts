/*
 * Checks the logic behind the number field without drawing it: text to number, finished edit to
 * outcome, and current value to next value. Tables of cases call the parser, the commit rule and
 * the stepper directly. The parser's cases rest on the platform's own locale data, from which it
 * learns separators and group sizes.
 */
import { describe, expect, test } from 'vitest'
import { resolveNumberInputCommit } from './commit.ts'
import { getNumberFormat, parseLocaleNumber } from './locale-number.ts'
import { getSteppedValue, type StepRequest } from './step.ts'

test.each([
  ['en', '1,234.5', 1234.5],
  ['de', '1.234,5', 1234.5],
  ['fr', '1 234,5', 1234.5],
  ['en', '1,234', 1234],
  ['de', '1,234', 1.234],
  ['de', '1.234', 1234],
  ['de', '1234.5', 1234.5],
  ['en', '.5', 0.5],
  // Two marks of one kind part groups in every language; one is read by the language's own rule.
  ['de', '1,234,567', 1_234_567],
  ['en', '1.234.567', 1_234_567],
  ['en', "1'234.5", 1234.5],
  ['en-IN', '12,34,567', 1_234_567],
  ['en', '12,34,567', undefined],
  ['en', '1.2.3', undefined],
  ['en', '1.234,5', undefined],
  // As an input method leaves it, or another script writes it.
  ['zh-CN', '３，０００', 3000],
  ['zh-CN', '3。5', 3.5],
  ['ar-EG', '١٬٢٣٤٫٥', 1234.5],
  ['th-TH', '๑๒', 12],
  ['en', '(12)', -12],
  ['en', '(-12)', undefined],
  ['en', '(+12)', undefined],
  ['en', '12-', -12],
  ['en', '− 12', -12],
  ['en', '¥12', 12],
  ['en', '-US$ 12', -12],
  ['en', '$-12', -12],
  ['en', '12 eur', 12],
  ['zh-CN', '12元', 12],
  ['en', '12 pages', undefined],
  ['en', '12 abc', undefined],
  ['en', '0.07e2', 7],
  ['en', '5 E -3', 0.005],
  ['en', '1e400', undefined],
  ['zh-CN', '三千', undefined],
  ['en', '-', undefined],
  ['en', ',', undefined],
])('in %s "%s" says %s', (locale, text, value) => {
  // Compared exactly, without a tolerance: 0.07 * 100 gives 7.000000000000001, so "0.07e2" passes
  // only because the parser rounds a scaled number to fifteen digits.
  expect(parseLocaleNumber(text, locale)).toBe(value)
})

test('zero has no sign', () => {
  // Negating 0 gives -0, which === would not tell from 0.
  expect(Object.is(parseLocaleNumber('-0', 'en'), 0)).toBe(true)
})

test('every language reads the numbers that it writes', () => {
  for (const locale of ['en', 'zh-CN', 'ja-JP', 'ko-KR', 'vi-VN', 'th-TH', 'de-CH', 'ar-EG', 'hi-IN', 'fr']) {
    // The last value has enough digits to show uneven groups: hi-IN writes it as 1,23,45,678.25.
    for (const value of [0.1, -1234.5, 1_234_567, 12_345_678.25]) {
      const written = getNumberFormat(locale, { maximumFractionDigits: 20 }).format(value)
      expect(parseLocaleNumber(written, locale), `${written} in ${locale}`).toBe(value)
    }
  }
})

test.each([
  ['', {}, { type: 'revert' }],
  [' ', { hasClear: true }, { type: 'clear' }],
  ['many', { hasClear: true }, { type: 'revert' }],
  ['2.5', { isIntegerOnly: true }, { type: 'revert' }],
  ['12', { max: 10 }, { type: 'commit', value: 10, didClamp: true }],
  ['10', { max: 10 }, { type: 'commit', value: 10, didClamp: false }],
  ['0', { isIntegerOnly: true, min: 0.5, max: 2.5 }, { type: 'commit', value: 1, didClamp: true }],
  ['9', { isIntegerOnly: true, min: 0.5, max: 2.5 }, { type: 'commit', value: 2, didClamp: true }],
  ['2', { isIntegerOnly: true, min: 2.2, max: 2.8 }, { type: 'revert' }],
])('"%s" with %j ends as %j', (text, options, outcome) => {
  // With whole numbers only, fractional limits count inward: 0.5 to 2.5 allows 1 and 2, while 2.2
  // to 2.8 allows none and the edit is dropped.
  expect(resolveNumberInputCommit(text, { locale: 'en', ...options })).toEqual(outcome)
})

describe('steps', () => {
  test.each<[number | null, StepRequest['direction'], Partial<StepRequest>, number | null]>([
    [0.3, 1, { step: 0.1 }, 0.4],
    [7, 1, { min: 1, step: 5 }, 11],
    [7, -1, { min: 1, step: 5 }, 6],
    [6, -1, { min: 1, step: 5 }, 1],
    [1, -1, { min: 1, step: 5 }, 1],
    [null, -1, { max: 10 }, 10],
    [null, 1, {}, 0],
    [null, 1, { min: 0.5, isIntegerOnly: true }, 1],
    [3, 1, { step: 0, isIntegerOnly: true }, 4],
    [3, 1, { step: 0.2, isIntegerOnly: true }, 4],
    [1e-7, 1, { step: 1e-7 }, 2e-7],
    [2, 1, { max: 2.5, isIntegerOnly: true }, 2],
  ])('from %s in direction %i with %j comes %s', (currentValue, direction, limits, next) => {
    // With a minimum of 1 and a step of 5 the grid is 1, 6, 11, so 7 goes up to 11 and down to 6.
    // In the last case 3 is cut to 2.5, which is not whole, so 2 stays.
    expect(getSteppedValue({ currentValue, direction, ...limits })).toBe(next)
  })
})
