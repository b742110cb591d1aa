/*
 * Runs the scale functions on small inputs and compares the tokens, weights and error messages
 * they give. The first test ties type, radius and motion together by holding their joint output
 * against the token defaults; the later ones take single rules, such as weights per heading level,
 * font fallbacks and the completion of partial axes. The functions under test build their results
 * from their arguments, so the tests need no setup and no order.
 */
import { expect, test } from 'vitest'
import { tokenDefaults } from '../tokens/defaults.ts'
import { completeMotion, completeRadius, completeTypography } from './complete-axes.ts'
import { buildFontFamilyTokens } from './font-family.ts'
import { expandMotionScale } from './motion-scale.ts'
import { expandRadiusScale } from './radius-scale.ts'
import { buildTypeScaleConfig, expandTypeScale } from './type-scale.ts'

test('the scales give the values that hold without a theme', () => {
  const type = buildTypeScaleConfig({ scale: { base: 14, ratio: 1.2 } })
  const expanded = {
    ...(type && expandTypeScale(type)),
    ...expandRadiusScale({ base: 4, multiplier: 1 }),
    ...expandMotionScale({
      fast: 175,
      medium: 410,
      slow: 975,
      ratio: 0.75,
      easing: 'cubic-bezier(.24, 1, .4, 1)',
    }),
  }
  // The one default that does not lie on the grid of lines.
  expect(tokenDefaults).toMatchObject({ ...expanded, '--text-display-3-leading': '1.2414' })
  // Step 4 gives 14 × 1.2⁴ ≈ 29 px. The line height is 29 × 1.125 + 4 = 36.625, raised to 40 on
  // the 4 px grid, and 40 / 29 = 1.3793. The default corresponds to a line of 36 px.
  expect(expanded['--text-display-3-leading']).toBe('1.3793')
  // Twelve sizes, three tokens for each of six heading levels and eight text types, seven radii,
  // and nine durations plus the easing. The match above would still pass if a scale dropped a
  // token; this count would not.
  expect(Object.keys(expanded)).toHaveLength(12 + 14 * 3 + 7 + 10)
})

test('a heading level keeps its own weight beside the weight of all headings', () => {
  const config = buildTypeScaleConfig({
    scale: { base: 16, ratio: 1.25 },
    heading: { weight: 'bold', weights: { 2: 550 } },
    code: { weight: 'medium' },
  })
  // Level 2 takes its own number, which stays a plain CSS weight, while "bold" is a named weight
  // and becomes a token reference.
  expect(config?.weights.heading).toEqual({
    1: 'var(--font-weight-bold)',
    2: '550',
    3: 'var(--font-weight-bold)',
    4: 'var(--font-weight-bold)',
    5: 'var(--font-weight-bold)',
    6: 'var(--font-weight-bold)',
  })
  expect(config?.weights.text).toEqual({ code: 'var(--font-weight-medium)' })
})

test('short motion axes leave out what they do not name, and radii are whole pixels', () => {
  // 120 × 0.75 = 90 and 120 / 0.75 = 160 are whole, so neither is rounded to tens. Without slow
  // and easing, their tokens are absent.
  expect(expandMotionScale({ fast: 120, medium: 240, ratio: 0.75 })).toEqual({
    '--duration-fast-min': '90ms',
    '--duration-fast': '120ms',
    '--duration-fast-max': '160ms',
    '--duration-medium-min': '180ms',
    '--duration-medium': '240ms',
    '--duration-medium-max': '320ms',
  })
  expect(expandRadiusScale({ base: 4, multiplier: 1.5 })).toMatchObject({
    '--radius-inner': '6px',
    '--radius-element': '12px',
    '--radius-container': '18px',
    '--radius-page': '42px',
    '--radius-chat': '42px',
  })
})

test('headings speak in the body face unless they have their own, and names are quoted where CSS needs it', () => {
  expect(
    buildFontFamilyTokens({
      body: { family: 'Source Serif 4', fallbacks: ['serif'] },
      code: { weight: 500 },
    }),
  ).toEqual({
    '--font-family-body': '"Source Serif 4", serif',
    '--font-family-heading': '"Source Serif 4", serif',
  })
})

test('a partial axis is completed from the axis of the theme', () => {
  const root = { scale: { base: 14, ratio: 1.2 }, heading: { family: 'Inter', weights: { 1: 700 } } }
  // A rule that writes neither scale nor weights gets no scale back, even though the root has one.
  // Without it buildTypeScaleConfig answers undefined, so no size tokens are written.
  expect(completeTypography(root, { body: { family: 'Georgia' } }, 'path')).not.toHaveProperty('scale')
  // Writing a weight pulls in the root scale, and the weights of levels 1 and 2 are merged.
  expect(completeTypography(root, { heading: { weight: 500, weights: { 2: 600 } } }, 'path')).toEqual({
    scale: { base: 14, ratio: 1.2 },
    body: undefined,
    heading: { family: 'Inter', weight: 500, weights: { 1: 700, 2: 600 } },
    code: undefined,
  })
  expect(completeTypography(root, { scale: { ratio: 1.3 } }, 'path').scale).toEqual({ base: 14, ratio: 1.3 })
  expect(completeRadius({ base: 4, multiplier: 1 }, { multiplier: 2 }, 'path')).toEqual({
    base: 4,
    multiplier: 2,
  })
  expect(completeMotion({ fast: 1, medium: 2, ratio: 0.5, easing: 'linear' }, { fast: 9 }, 'path')).toEqual({
    fast: 9,
    medium: 2,
    ratio: 0.5,
    easing: 'linear',
  })
})

// Each call is wrapped in a function so that it throws inside the assertion, not while the table
// is built. NaN counts as supplied, so it gets past the missing-field check and fails the finite
// check.
test.each([
  [
    () => completeTypography(undefined, { heading: { weight: 500 } }, 'p'),
    'p sets typography weights without an effective root scale. Supply `scale.base` and `scale.ratio` in the same rule.',
  ],
  [
    () => completeTypography(undefined, { scale: { ratio: 1.2 } }, 'p'),
    'p.scale must supply both `base` and `ratio` unless the missing field exists on the effective root typography axis.',
  ],
  [
    () => completeTypography(undefined, { scale: { base: Number.NaN, ratio: 1.2 } }, 'p'),
    'p.scale.base must be a finite number.',
  ],
  [
    () => completeRadius(undefined, { base: 4 }, 'p'),
    'p must supply both `base` and `multiplier` unless the missing field exists on the effective root radius axis.',
  ],
  [
    () => completeMotion(undefined, { fast: 4 }, 'p'),
    'p must supply `fast`, `medium`, and `ratio` unless each missing field exists on the effective root motion axis.',
  ],
])('an axis that stays incomplete is refused (%#)', (complete, message) => {
  // An Error object makes toThrow compare the whole message; a plain string would also accept a
  // part of it.
  expect(complete).toThrow(new Error(message))
})
