/*
 * Drives adaptation rules from unchecked JSON to resolved CSS text and pins both the values and
 * the exact refusals. Most cases go through `resolve`, which defines a theme, normalizes the rules
 * together with a complete breakpoint map, then resolves them against that theme's axes and
 * tokens. The path in a message tells which stage refused: `extends.__adaptations` belongs to
 * normalization, plain `adaptations` to the later checks. The remaining tests call the normalizers
 * directly or let one theme extend another.
 */
import { expect, test } from 'vitest'
import { defineTheme, type ThemeSource } from '../definition.ts'
import { normalizeRules, normalizeThemeAdaptations } from './adaptations.ts'
import { normalizeCondition } from './condition.ts'
import { resolveThemeAdaptationRules } from './resolve-rules.ts'

/**
 * Stored breakpoints must name all four widths, so the map is complete even where a test uses only
 * one of them.
 */
const POINTS = { sm: 640, md: 768, lg: 1024, xl: 1280 }

/** Resolves rules as stored JSON, whose types nobody has checked, against a theme. */
function resolve(rules: unknown[], source: Omit<ThemeSource, 'name'> = {}) {
  // The same name is passed to all three calls, because each builds its error paths from it.
  const theme = defineTheme({ name: 'sage', ...source })
  const stored = normalizeThemeAdaptations('sage', { widthBreakpoints: POINTS, rules })
  return resolveThemeAdaptationRules('sage', stored, theme.__axes ?? {}, theme.tokens, theme.localTokens)
}

const coarse = { pointer: 'coarse' }

// The four rules cover tokens, then one partial axis each. Only the first has several conditions;
// the others share one so that the values stand out.
test('a rule becomes a media query and the values that hold under it', () => {
  const rules = resolve(
    [
      {
        when: { width: { from: 'md', below: 'xl' }, pointer: 'coarse', contrast: 'more', motion: 'reduce' },
        value: { tokens: { '--gap': ['1px', '2px'] }, localTokens: { '--leaf': 'green' } },
      },
      { when: coarse, value: { typography: { body: { family: 'Georgia' } } } },
      { when: coarse, value: { typography: { heading: { weight: 700 } } } },
      { when: coarse, value: { color: { contrast: 'high' } } },
    ],
    {
      typography: { scale: { base: 16, ratio: 1.2 } },
      color: { accent: '#AA0000' },
      localTokens: { '--leaf': 'red' },
    },
  )
  // The parts of the query come in a fixed order, whatever the order of keys in `when`, and a pair
  // of values becomes one `light-dark()`.
  expect(rules?.[0]).toMatchObject({
    query:
      '(width >= 768px) and (width < 1280px) and (pointer: coarse) and (prefers-contrast: more) and (prefers-reduced-motion: reduce)',
    tokens: { '--gap': 'light-dark(1px, 2px)' },
    localTokens: { '--leaf': 'green' },
  })
  // `toEqual` admits no further token: a new body family also moves the heading family, but brings
  // no sizes along, although the theme has a scale.
  expect(rules?.[1]?.tokens).toEqual({ '--font-family-body': 'Georgia', '--font-family-heading': 'Georgia' })
  // Here a single heading weight does bring size tokens with it, because the rule's axis is
  // completed from the theme's own.
  expect(rules?.[2]?.tokens).toMatchObject({ '--font-size-base': '1rem', '--text-heading-3-weight': '700' })
  // The rule names only a contrast. The accent token appears because the theme's accent is merged
  // in before the colours are expanded.
  expect(rules?.[3]?.tokens).toHaveProperty('--color-accent')
})

const ROOT = 'defineTheme("sage")'
const RULE = `${ROOT}.adaptations.rules[0]`
const STORED = `${ROOT}.extends.__adaptations`

// The rows down to `radius` fail while the rule is read, the rest while it is resolved. `{
// contrast: 'high' }` without a value is told about the missing value first, since both keys must
// be present before either is looked into. A `null` pointer counts as given and is refused as a
// value, unlike `undefined`.
test.each([
  [{ when: {}, value: {} }, `${STORED}.rules[0].when must contain at least one condition.`],
  [{ when: { pointer: null }, value: {} }, `${STORED}.rules[0].when.pointer must be 'coarse' or 'fine'.`],
  [
    { when: { contrast: 'high' }, value: {} },
    `${STORED}.rules[0].when.contrast must be 'more', 'less', or 'no-preference'.`,
  ],
  [
    { when: { width: {} }, value: {} },
    `${STORED}.rules[0].when.width must contain \`from\`, \`below\`, or both.`,
  ],
  [
    { when: { width: { from: 'big' } }, value: {} },
    `${STORED}.rules[0].when.width.from must be one of sm, md, lg, xl.`,
  ],
  [{ when: { contrast: 'high' } }, `${STORED}.rules[0].value is required.`],
  [{}, `${STORED}.rules[0].when is required.`],
  [{ when: coarse, value: { radius: 4 } }, `${STORED}.rules[0].value.radius must be an object.`],
  [
    { when: { width: { from: 'md', below: 'md' } }, value: {} },
    `${RULE}.when.width must resolve to \`from < below\`; md is 768px and md is 768px.`,
  ],
  [
    { when: coarse, value: { tokens: { '--leaf': 'blue' } } },
    `${RULE}.value.tokens["--leaf"] matches an enrolled theme-local declaration; write it through value.localTokens instead.`,
  ],
  [
    { when: coarse, value: { localTokens: { '--tree': 'blue' } } },
    `${RULE}.value.localTokens["--tree"] cannot enroll a theme-local token. Declare it in the root theme or an exact enrolled base first.`,
  ],
  [
    { when: coarse, value: { localTokens: { '--leaf': 3 } } },
    `${RULE}.value.localTokens["--leaf"] must be a CSS string or a [light, dark] string tuple.`,
  ],
  [
    { when: coarse, value: { tokens: { '--gap': 'calc(undefined * 2)' } } },
    `${RULE}.value.tokens["--gap"] resolved to the invalid CSS value "calc(undefined * 2)".`,
  ],
  [
    { when: coarse, value: { components: { card: { base: { opacity: 1 } } } } },
    `${RULE}.value.components.card.base.opacity must resolve to a concrete CSS string.`,
  ],
  [
    { when: coarse, value: { tokens: { '--gap': 'var(--gap)' } } },
    `${ROOT}.adaptations rule [0] ((pointer: coarse)): Theme token cycle detected: --gap -> --gap.`,
  ],
])('a faulty rule is refused with its place (%#)', (rule, message) => {
  // `--leaf` is declared so that rows can get past or run into the local token check. Passing an
  // `Error` compares the whole message, where a plain string would accept a part of it.
  expect(() => resolve([rule], { localTokens: { '--leaf': 'red' } })).toThrow(new Error(message))
})

// The circle needs a width of at least 640px and more contrast at once. The harmless pointer rule
// is named in the message too, because the environments are tried with a coarse pointer first, and
// there all three rules match.
test('two rules that are sound alone are refused when they close a circle together', () => {
  const rules = [
    { when: { width: { from: 'sm' } }, value: { tokens: { '--a': 'var(--b)' } } },
    { when: coarse, value: { tokens: { '--c': '1px' } } },
    { when: { contrast: 'more' }, value: { tokens: { '--b': 'var(--a)' } } },
  ]
  expect(() => resolve(rules)).toThrow(
    `${ROOT}.adaptations overlapping rules [0, 1, 2] ((width >= 640px); (pointer: coarse); (prefers-contrast: more)): Theme token cycle detected: --b -> --a -> --b.`,
  )
  // `with` returns a new list. Its last rule now needs a width below 640px while the first needs
  // 640px or more, so no environment holds both.
  const apart = rules.with(2, {
    when: { width: { below: 'sm' } },
    value: { tokens: { '--b': 'var(--a)' } },
  } as never)
  expect(resolve(apart)).toHaveLength(3)
})

// The first two maps fail while single widths are read. The third has four sound numbers and fails
// only in the comparison of neighbours, which reports another path.
test.each([
  [{ sm: 1, md: 2, lg: 3 }, `${STORED}.widthBreakpoints.xl is missing from the effective breakpoint map.`],
  [{ ...POINTS, md: 0 }, `${STORED}.widthBreakpoints.md must be a finite positive number of CSS pixels.`],
  [
    { ...POINTS, md: 640 },
    `${ROOT}.adaptations.widthBreakpoints must be strictly increasing: md (640) is not above sm (640).`,
  ],
])('faulty breakpoints are refused (%#)', (widthBreakpoints, message) => {
  expect(() => normalizeThemeAdaptations('sage', { widthBreakpoints, rules: [] })).toThrow(new Error(message))
})

// Setting index 1 alone leaves a true hole at index 0. A stored `undefined` there would be present
// and get a different message.
test('a list of rules with a hole or another shape is refused', () => {
  const holed: unknown[] = []
  holed[1] = { when: coarse, value: {} }
  expect(() => normalizeRules(holed, 'p')).toThrow('p[0] must be present.')
  expect(() => normalizeRules({}, 'p')).toThrow('p must be an array of {when, value} objects.')
})

// The caller's `width` changes after reading, and the condition must still say `md`. `toEqual`
// overlooks undefined keys, so it does not prove that `pointer` is gone.
test('an absent field is no condition, and what was read is a copy', () => {
  const width = { from: 'md' }
  const condition = normalizeCondition({ width, pointer: undefined }, 'p')
  width.from = 'lg'
  expect(condition).toEqual({ width: { from: 'md' } })
})

// Each width comes from the nearest theme that sets it: 900 from the theme itself, 500 from its
// base, 1024 and 1280 from the defaults. Naming only breakpoints leaves the inherited rules in
// place.
test('a theme keeps the breakpoints and rules of the theme that it extends', () => {
  const base = defineTheme({
    name: 'base',
    adaptations: { widthBreakpoints: { sm: 500 }, rules: [{ when: { motion: 'reduce' }, value: {} }] },
  })
  const theme = defineTheme({ name: 'own', extends: base, adaptations: { widthBreakpoints: { md: 900 } } })
  expect(theme.__adaptations).toEqual({
    widthBreakpoints: { sm: 500, md: 900, lg: 1024, xl: 1280 },
    rules: [{ when: { motion: 'reduce' }, value: {} }],
  })
})
