/*
 * Checks the order in which theme values win, strict and lenient token values, the merging of
 * component rules, the search for circles, and the names that components can use. Values go
 * through `resolveThemeValues`, while merging and circles are tested on their own functions. The
 * last test compares the names in a source text with the defaults.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { deepMergeComponents } from './component-rules.ts'
import { assertNoTokenCycles } from './cycles.ts'
import { tokenDefaults } from './defaults.ts'
import { resolveThemeValues } from './resolve-values.ts'

test('tokens written by name win over every scale, and a theme’s rules lie over those of the type scale', () => {
  // '--color-accent' is red in the seed and a pair among the named tokens, so the pair has to
  // arrive, as one `light-dark()` text. '--from-seed' has no rival and comes through.
  const { tokens, components } = resolveThemeValues(
    {
      typography: { scale: { base: 14, ratio: 1.2 } },
      color: { accent: '#4E7C4F' },
      syntax: { tokens: { keyword: 'teal' } },
      tokens: { '--color-accent': ['#111111', '#EEEEEE'], '--font-size-sm': '11px', '--gone': undefined },
      components: { heading: { 'level:1': { fontWeight: '700' } } },
    },
    { tokens: { '--from-seed': '1px', '--color-accent': 'red' } },
  )
  expect(tokens).toMatchObject({
    '--from-seed': '1px',
    '--color-accent': 'light-dark(#111111, #EEEEEE)',
    '--font-size-sm': '11px',
    '--color-syntax-keyword': 'teal',
  })
  // An undefined value must not even leave its key behind.
  expect(tokens).not.toHaveProperty('--gone')
  // The theme gives only the weight. The other three properties come from the type scale, so the
  // merge has to reach down to single properties.
  expect(components?.['heading']?.['level:1']).toEqual({
    fontFamily: 'var(--font-family-heading)',
    fontSize: 'var(--text-heading-1-size)',
    fontWeight: '700',
    lineHeight: 'var(--text-heading-1-leading)',
  })
})

test('a token of the wrong kind is refused only where values are strict', () => {
  const stored = JSON.parse('{"tokens":{"--z":3}}')
  // The number 3 is neither text nor array, so lenient resolution hands it back still a number.
  expect(resolveThemeValues(stored).tokens).toEqual({ '--z': 3 })
  // The second case is an array, but a pair has exactly two entries.
  for (const tokens of [{ '--z': 3 }, { '--z': ['a', 'b', 'c'] }]) {
    expect(() =>
      resolveThemeValues(JSON.parse(JSON.stringify({ tokens })), undefined, { strictTokens: true }),
    ).toThrow('Theme token values must be CSS strings or [light, dark] string tuples.')
  }
})

test('merging component rules changes neither side', () => {
  const base = { card: { base: { padding: '8px', color: 'red' } } }
  const overrides = { card: { base: { color: 'blue' }, 'size:sm': { padding: '4px' } }, button: {} }
  // A deep copy, because a change to a nested rule would show in a shallow one too.
  const before = structuredClone([base, overrides])
  expect(deepMergeComponents(base, overrides)).toEqual({
    card: { base: { padding: '8px', color: 'blue' }, 'size:sm': { padding: '4px' } },
    button: {},
  })
  expect([base, overrides]).toEqual(before)
})

/**
 * '--a' and '--b' refer to each other, the latter inside `calc()` and with a blank before the
 * name. '--c' leads into the circle without being part of it.
 */
const circle = { '--a': 'var(--b)', '--b': 'calc(1px + var( --a, 2px))', '--c': 'var(--a) var(--missing)' }

test.each([
  [circle, undefined, '--b -> --a -> --b'],
  [circle, new Set(['--a']), '--a -> --b -> --a'],
  [{ '--a': 'var(--a)' }, undefined, '--a -> --a'],
  [{ '--a': 'var(--x, var(--b))', '--b': 'var(--a)' }, undefined, '--b -> --a -> --b'],
])('tokens that refer to each other in a circle are refused (%#)', (tokens, relevant, cycle) => {
  // Given an Error, the matcher compares the whole message, so the path must agree from start to
  // end.
  expect(() => assertNoTokenCycles(tokens, 'here', relevant)).toThrow(
    new Error(`here: Theme token cycle detected: ${cycle}.`),
  )
})

test('circles elsewhere and missing tokens are no fault', () => {
  assertNoTokenCycles(circle, undefined, new Set(['--c']))
  assertNoTokenCycles({ '--a': 'var(--b)', '--b': 'var(--missing)' })
})

test('components can name every token, and none that has no value', () => {
  // Read as text: the compiler replaces the constants wherever they are imported.
  const constants = readFileSync(join(import.meta.dirname, '../../tokens.stylex.ts'), 'utf8')
  const named = Array.from(constants.matchAll(/var\((--[\w-]+)\)/g), ([, name]) => name)
  // Sets drop repeated names, and equality works both ways: a name missing on either side fails.
  expect(new Set(named)).toEqual(new Set(Object.keys(tokenDefaults)))
})
