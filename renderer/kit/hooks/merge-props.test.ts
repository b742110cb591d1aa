/*
 * Pins down who wins when attributes are merged, first for two records, then for the longer call
 * with a theme, compiled styles and the caller's values. Strict equality also tells an absent key
 * from one that holds `undefined`.
 */
import { expect, test } from 'vitest'
import { mergeProps, mergeTwoProps } from './merge-props.ts'

test.each([
  { base: { className: 'a' }, overrides: { className: '' }, merged: { className: 'a' } },
  { base: {}, overrides: {}, merged: {} },
  {
    base: { className: 'a', style: { color: 'red', top: 1 }, id: 'x' },
    overrides: { className: 'b', style: { top: 2 }, id: 'y' },
    merged: { className: 'a b', style: { color: 'red', top: 2 }, id: 'y' },
  },
])('two records: $merged', ({ base, overrides, merged }) => {
  expect(mergeTwoProps(base, overrides)).toStrictEqual(merged)
})

test('classes keep their order, and the last inline style wins', () => {
  const theme = { className: 'theme', 'data-size': 'sm', role: 'note' }
  const compiled = { className: 'own', style: { top: 1, left: 1, right: 1 }, role: 'status' }
  // An object in third place is taken as inline style: `top` goes 1, 2, 3, `left` stops at 2 and
  // `right` keeps 1.
  expect(mergeProps(theme, compiled, { top: 2, left: 2 }, { top: 3 })).toStrictEqual({
    className: 'theme own',
    'data-size': 'sm',
    role: 'status',
    style: { top: 3, left: 2, right: 1 },
  })
  expect(mergeProps(theme, 'own', 'caller').className).toBe('theme own caller')
})

test('with a class text in front, both keys are always there', () => {
  // The empty class text is still joined, hence the leading space.
  expect(mergeProps('', { className: 'x1 x2' }, 'caller')).toStrictEqual({
    className: ' x1 x2 caller',
    style: undefined,
  })
  expect(mergeProps('')).toStrictEqual({ className: '', style: undefined })
})
