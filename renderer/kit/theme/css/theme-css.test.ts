/*
 * Checks the path from a theme definition to CSS text, first in small steps and then as a whole.
 * The early tests call the helpers for classes, style keys, escapes and pseudo-classes directly;
 * the middle ones run one base record through `generateComponentRules`; the last ones build a full
 * theme through `css` and look at the finished text. Many expected strings include indentation, so
 * a change of layout in `blockRule` breaks them too.
 */
import { expect, test } from 'vitest'
import { defineTheme, type ThemeSource } from '../definition.ts'
import { themeProps } from '../theme-props.ts'
import type { ComponentRules } from '../tokens/component-rules.ts'
import { generateComponentRules } from './component-rules.ts'
import {
  appendPseudoToSelectorList,
  escapeAttributeValue,
  HOVER_DISABLED_GUARD,
  parseStyleKey,
} from './selectors.ts'
import { generateThemeCSS } from './theme-css.ts'

test('an element carries its stable class and an attribute for each property that has a value', () => {
  expect(themeProps('popover')).toEqual({ className: 'velmor-popover' })
  const props = themeProps(
    'checkbox-indicator',
    { size: 'md', checked: 'checked', labelPosition: null, level: 1 },
    { legacyNames: ['checkbox'] },
  )
  // The null `labelPosition` yields neither attribute nor class, so three properties remain: hence
  // three `\S+` between the stable class and the legacy one. The number 1 becomes text.
  expect(props).toEqual({
    className: expect.stringMatching(/^velmor-checkbox-indicator \S+ \S+ \S+ velmor-checkbox$/),
    'data-size': 'md',
    'data-checked': 'checked',
    'data-level': '1',
  })
})

// A part without a colon is both property and value. Only the first colon splits, so `type:a:b`
// keeps `a:b` as its value.
test.each([
  ['base', ''],
  ['disabled', '[data-disabled="disabled"]'],
  ['size:sm+labelPosition:start', '[data-size="sm"][data-label-position="start"]'],
  ['color:rgb(0,0,0)', '[data-color="rgb(0,0,0)"]'],
  ['type:a:b', '[data-type="a:b"]'],
])('the style key %s selects %s', (key, selector) => {
  expect(parseStyleKey(key)).toBe(selector)
})

test('attribute values are escaped as CSS reads them back', () => {
  // The space after an escape ends its hex digits; without it `\22` and the `b` that follows would
  // read as the single code 22b. The emoji passes whole because the text is walked by code point.
  expect(escapeAttributeValue('a"b\\c\td\0é😀')).toBe('a\\22 b\\5c c\\9 d\\fffd é😀')
})

// The comma inside `:is()` must not split the list, the guard has to stand before `::after`, and
// `:hover-intent` is a different name from `:hover`. A pseudo-class that already mentions
// `aria-disabled` stays as it is.
test.each([
  [
    '.a, .b:is(.c, .d)',
    ':hover',
    `.a:hover${HOVER_DISABLED_GUARD}, .b:is(.c, .d):hover${HOVER_DISABLED_GUARD}`,
  ],
  ['.a', ':hover::after', `.a:hover${HOVER_DISABLED_GUARD}::after`],
  ['.a', ':hover-intent', '.a:hover-intent'],
  ['.a', ':hover:not([aria-disabled="true"])', '.a:hover:not([aria-disabled="true"])'],
  ['.a', ':focus-visible', '.a:focus-visible'],
])('on %s the pseudo-class %s never reaches a disabled element', (selector, pseudo, result) => {
  expect(appendPseudoToSelectorList(selector, pseudo)).toBe(result)
})

/** The declarations that a component's base rule comes to, by name. */
function declarations(
  component: string,
  record: Record<string, string>,
  resetInheritedPaddingSpecificity = false,
) {
  const rules: string[] = []
  const components: ComponentRules = { [component]: { base: record } }
  generateComponentRules(components, rules, { resetInheritedPaddingSpecificity })
  // Relies on the four-space indent of `blockRule`. Order is lost here, and a name written twice
  // would show only its last value.
  return Object.fromEntries(
    [...rules.join().matchAll(/ {4}(\S+): (.+);/g)].map(([, name, value]) => [name, value]),
  )
}

const prefixed = (sides: Record<string, string>) =>
  Object.fromEntries(Object.entries(sides).map(([side, value]) => [`--velmor-card-padding${side}`, value]))

// Each row holds the record, the variables it gives, and those added as `initial` when the reset
// is on. With `8px` and then `paddingTop: 2px` the sides differ, so narrower variables replace the
// broad one.
test.each([
  [
    { padding: 'var(--spacing-3)' },
    { '': 'var(--spacing-3)' },
    {
      '-inline': 'initial',
      '-inline-start': 'initial',
      '-inline-end': 'initial',
      '-block-start': 'initial',
      '-block-end': 'initial',
    },
  ],
  [
    { padding: '8px 16px' },
    { '-inline': '16px', '-block-start': '8px', '-block-end': '8px' },
    { '-inline-start': 'initial', '-inline-end': 'initial' },
  ],
  [
    { padding: '1px 2px 3px 4px' },
    { '-inline': '2px', '-block-start': '1px', '-block-end': '3px' },
    { '-inline-start': 'initial', '-inline-end': 'initial' },
  ],
  [{ paddingInlineStart: '8px' }, { '-inline-start': '8px' }, {}],
  [
    { padding: '8px', paddingTop: '2px' },
    { '-inline': '8px', '-block-start': '2px', '-block-end': '8px' },
    { '-inline-start': 'initial', '-inline-end': 'initial' },
  ],
  [
    { paddingInline: '1px 2px', paddingBlock: '3px' },
    { '-inline-start': '1px', '-inline-end': '2px', '-block-start': '3px', '-block-end': '3px' },
    {},
  ],
])('the padding of a container becomes variables (%#)', (record, variables, cleared) => {
  expect(declarations('card', record)).toEqual(prefixed(variables))
  expect(declarations('card', record, true)).toEqual(prefixed({ ...variables, ...cleared }))
})

test('other components keep their padding, and a spinner takes its width as a variable', () => {
  expect(declarations('button', { paddingInline: '8px', '--own': '1', WebkitLineClamp: '2' })).toEqual({
    'padding-inline': '8px',
    '--own': '1',
    '-webkit-line-clamp': '2',
  })
  expect(declarations('spinner', { width: '12px', opacity: '1' })).toEqual({
    opacity: '1',
    '--spinner-diameter': '12px',
  })
})

const css = (source: Omit<ThemeSource, 'name'>) => generateThemeCSS(defineTheme({ name: 'sage', ...source }))

test('a theme is written for its own roots, up to the next one', () => {
  const { prose, component } = css({
    tokens: { '--gap': '1px' },
    localTokens: { '--leaf': 'green' },
    components: {
      button: { 'variant:ghost': { borderRadius: '0', ':hover': { opacity: '0.5' } }, base: {} },
    },
  })
  // The empty `base` record leaves no rule, and both kinds of token share one `:scope` block.
  expect(component).toBe(`@scope ([data-velmor-theme="sage"]) to ([data-velmor-theme]) {
  :scope {
    --gap: 1px;
    --leaf: green;
  }

  .velmor-button[data-variant="ghost"] {
    border-radius: 0;
  }

  .velmor-button[data-variant="ghost"]:hover${HOVER_DISABLED_GUARD} {
    opacity: 0.5;
  }
}`)
  expect(prose).toContain('  :where(h2) {\n    font-size: var(--text-heading-2-size);')
  expect(css({}).component).toBe('')
})

test('callers keep their choice of colour, size and weight over a theme’s rules for text', () => {
  // An empty record for `text` is enough to bring its overrides. Bold takes the theme's own 800,
  // normal falls back to its token, and `link`, which the theme does not name, gets nothing.
  const { component } = css({ components: { text: {}, heading: { 'weight:bold': { fontWeight: '800' } } } })
  expect(component).toContain(
    '.velmor-text[data-color="placeholder"] { color: var(--color-text-secondary); }',
  )
  expect(component).toContain('.velmor-heading[data-color="accent"] { color: var(--color-text-accent); }')
  expect(component).toContain('.velmor-text[data-size="sm"] { font-size: var(--font-size-sm); }')
  expect(component).toContain('.velmor-heading[data-weight="bold"] { font-weight: 800; }')
  expect(component).toContain(
    '.velmor-heading[data-weight="normal"] { font-weight: var(--font-weight-normal); }',
  )
  expect(component).not.toContain('velmor-link')
})

test('adaptations come as media rules, and headings get back the weight that a caller chose', () => {
  const plain = css({
    adaptations: { rules: [{ when: { pointer: 'coarse' }, value: { tokens: { '--gap': '2px' } } }] },
  })
  expect(plain.component).toMatch(/^@media \(pointer: coarse\) \{\n@scope .*\n {2}:scope \{\n {4}--gap: 2px;/)
  expect(plain.component).not.toContain('data-weight')

  const headings = { heading: { base: { color: 'red' }, 'weight:bold': { fontWeight: '900' } } }
  const { component } = css({
    adaptations: { rules: [{ when: { contrast: 'more' }, value: { components: headings } }] },
  })
  // Keeps only one-line rules. `blockRule` puts selector and declaration on separate lines, so the
  // 900 found here comes from an override, not from the theme's own rule.
  const weights = component.split('\n').filter((line) => /@media|data-weight.*font-weight: /.test(line))
  // The first block gives all four weights their tokens; the second holds only the bold weight
  // that the adaptation writes itself.
  expect(weights).toEqual([
    '@media (prefers-contrast: more) {',
    expect.stringContaining('"normal"'),
    expect.stringContaining('"medium"'),
    expect.stringContaining('"semibold"'),
    expect.stringContaining('"bold"] { font-weight: var(--font-weight-bold)'),
    '@media (prefers-contrast: more) {',
    expect.stringContaining('"bold"] { font-weight: 900'),
  ])
})

test('parts that are always dark take their own tokens and rules', () => {
  const { component } = css({
    components: { heading: { 'weight:bold': { fontWeight: '800' } } },
    onDark: { tokens: { '--gap': '3px' }, components: { heading: { base: { color: 'white' } } } },
  })
  expect(component).toContain('[data-velmor-media="dark"] {\n    --gap: 3px;')
  expect(component).toContain('[data-velmor-media="dark"] .velmor-heading {\n    color: white;')
  // The dark heading writes no bold weight, so this 800 is taken over from the ordinary heading
  // rules.
  expect(component).toContain(
    '[data-velmor-media="dark"] .velmor-heading[data-weight="bold"] { font-weight: 800; }',
  )
})
