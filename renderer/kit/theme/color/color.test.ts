/*
 * Pins the colour code from reading text, through contrast and the way to hue, chroma and tone and
 * back, up to the finished scale. The later tests check properties, such as a least contrast for
 * several accents or the set of tokens that an option changes, so the tones can be tuned without
 * rewriting them.
 */
import { expect, test } from 'vitest'
import { ensureContrastTone, expandColorScale } from './color-scale.ts'
import { contrastRatio } from './contrast.ts'
import { hctToHex, hexToHct } from './hct.ts'
import { parseColor } from './parse.ts'

// Channels above 255 are cut to it, and percentages are taken of 255 without rounding, so 50% is
// 127.5. Names and functions are read in any case. Text of the wrong length or with a part that is
// no number gives `undefined` instead of an error.
test.each([
  ['#FFF', { r: 255, g: 255, b: 255, a: 1 }],
  ['#0000', { r: 0, g: 0, b: 0, a: 0 }],
  [' #336699 ', { r: 51, g: 102, b: 153, a: 1 }],
  ['#12345', undefined],
  ['#GG0000', undefined],
  ['White', { r: 255, g: 255, b: 255, a: 1 }],
  ['rgb(255 0 0 / 50%)', { r: 255, g: 0, b: 0, a: 0.5 }],
  ['RGBA(255, 0, 0, 0.5)', { r: 255, g: 0, b: 0, a: 0.5 }],
  ['rgb(300, 0, 0)', { r: 255, g: 0, b: 0, a: 1 }],
  ['rgb(50%, 0, 0)', { r: 127.5, g: 0, b: 0, a: 1 }],
  ['rgb(1, 2)', undefined],
  ['rgb(1, 2, x)', undefined],
])('the colour text %s is read as %j', (text, color) => {
  expect(parseColor(text)).toEqual(color)
})

// Half black over white looks like a grey of 127.5, which is what the ratio must be taken from. A
// translucent background has no such answer, because what lies behind it is unknown.
test('contrast counts a translucent foreground as it looks, and refuses a translucent background', () => {
  expect(contrastRatio('#000000', '#FFFFFF')).toBeCloseTo(21)
  expect(contrastRatio('#767676', '#767676')).toBe(1)
  expect(contrastRatio('rgb(0 0 0 / 50%)', 'white')).toBeCloseTo(
    contrastRatio('rgb(127.5 127.5 127.5)', 'white'),
  )
  expect(() => contrastRatio('black', '#FFFFFF80')).toThrow(
    new TypeError('contrastRatio: background must be opaque — composite it over its backdrop first'),
  )
  expect(() => contrastRatio('ink', 'white')).toThrow('foreground')
})

test('a colour goes to hue, chroma and tone and back', () => {
  // L*a*b* of sRGB red is 53.24, 80.09, 67.20.
  const red = hexToHct('#FF0000')
  // Tone is the L* above. Chroma is the length of a* and b*, √(80.09² + 67.20²) ≈ 104.55, and hue
  // their angle, about 40°.
  expect(red.tone).toBeCloseTo(53.24, 1)
  expect(red.chroma).toBeCloseTo(104.55, 1)
  expect(red.hue).toBeCloseTo(40, 1)
  expect(hctToHex(hexToHct('#4E7C4F'))).toBe('#4E7C4F')
})

test('a colour that no screen can show loses chroma, not hue or tone', () => {
  const shown = hexToHct(hctToHex({ hue: 250, chroma: 200, tone: 50 }))
  // A precision of -1 allows a difference below 5, and the 0 used for tone one below 0.5. Rounding
  // to hex moves the hue a little, so it gets more room.
  expect(shown.hue).toBeCloseTo(250, -1)
  expect(shown.tone).toBeCloseTo(50, 0)
  expect(shown.chroma).toBeGreaterThan(30)
  // At both ends of the tones there is room for no chroma at all, so the hue no longer matters.
  expect(hctToHex({ hue: 250, chroma: 200, tone: 0 })).toBe('#000000')
  expect(hctToHex({ hue: 250, chroma: 200, tone: 100 })).toBe('#FFFFFF')
  // A trace of chroma this small ends as a plain grey with three equal channels.
  expect(hctToHex({ hue: 250, chroma: 0.4, tone: 50 })).toBe('#777777')
})

test('the search for contrast ends at the end of the tones', () => {
  // No colour reaches 21 against a middle grey, so the walk runs from 70 down to 0 and returns
  // black.
  expect(ensureContrastTone(0, 0, 70, -1, '#777777', 21)).toBe('#000000')
  expect(contrastRatio(ensureContrastTone(250, 8, 70, -1, '#FFFFFF', 3), '#FFFFFF')).toBeGreaterThan(3)
})

/**
 * Matches only pairs of hex colours; a token written with `rgb()` or `var()` gives an empty list.
 */
const sides = (pair = '') => /^light-dark\((#\w+), (#\w+)\)$/.exec(pair)?.slice(1) ?? []

test('any accent gives text and borders that can be read in both schemes', () => {
  // Covers a dark blue, a very light yellow, a grey without chroma of its own, and a pair with one
  // accent for each scheme.
  for (const accent of ['#274F83', '#FFEE00', '#808080', ['#AA0000', '#00AAFF'] as const]) {
    const scale = expandColorScale({ accent })
    const surfaces = sides(scale['--color-background-surface'])
    // Side 0 is light and side 1 dark; a token is compared with the surface of its own side.
    for (const side of [0, 1]) {
      const against = (token: string) => contrastRatio(sides(scale[token])[side] ?? '', surfaces[side] ?? '')
      expect(against('--color-text-primary')).toBeGreaterThan(7)
      expect(against('--color-text-secondary')).toBeGreaterThan(4.5)
      expect(against('--color-accent')).toBeGreaterThan(4.5)
      expect(against('--color-border-emphasized')).toBeGreaterThanOrEqual(3)
    }
  }
})

// The other tokens are still there, drawn from the default seed.
test('without an accent the accent tokens are left to the kit', () => {
  const withAccent = Object.keys(expandColorScale({ accent: '#274F83' }))
  const without = Object.keys(expandColorScale({}))
  expect(withAccent.filter((name) => !without.includes(name))).toEqual([
    '--color-accent',
    '--color-accent-muted',
    '--color-on-accent',
  ])
})

// The list is compared in order, which is the order of keys in `expandColorScale`. Disabled text
// and icons are absent from it because their tones do not depend on the contrast.
test('high contrast changes text, icons and borders and nothing else', () => {
  const standard = expandColorScale({ accent: '#274F83' })
  const high = expandColorScale({ accent: '#274F83', contrast: 'high' })
  expect(Object.keys(high).filter((name) => high[name] !== standard[name])).toEqual([
    '--color-text-primary',
    '--color-text-secondary',
    '--color-icon-primary',
    '--color-icon-secondary',
    '--color-border',
    '--color-border-emphasized',
  ])
})
