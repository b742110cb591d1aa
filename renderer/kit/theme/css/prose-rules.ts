/*
 * Pushes default typography for bare HTML elements onto the caller's array, one block for each
 * group of elements, with fonts, sizes, weights and colours read from theme variables. The
 * selectors all have the same zero specificity, so where two of them match one element, the later
 * block wins.
 */
import { blockRule } from './component-rules.ts'

/** Plain elements, such as those of rendered Markdown. Without specificity, so that any class wins. */
export function generateProseRules(rules: string[]): void {
  const add = (elements: string, declarations: Record<string, string>) =>
    rules.push(blockRule(`:where(${elements})`, Object.entries(declarations)))

  add('h1, h2, h3, h4, h5, h6', {
    fontFamily: 'var(--font-family-heading)',
    color: 'var(--color-text-primary)',
  })
  for (const level of [1, 2, 3, 4, 5, 6]) {
    add(`h${level}`, {
      fontSize: `var(--text-heading-${level}-size)`,
      fontWeight: `var(--text-heading-${level}-weight)`,
      lineHeight: `var(--text-heading-${level}-leading)`,
    })
  }
  add('p', {
    fontFamily: 'var(--font-family-body)',
    fontSize: 'var(--text-body-size)',
    fontWeight: 'var(--text-body-weight)',
    lineHeight: 'var(--text-body-leading)',
    color: 'var(--color-text-primary)',
  })
  add('small', {
    fontSize: 'var(--text-supporting-size)',
    fontWeight: 'var(--text-supporting-weight)',
    lineHeight: 'var(--text-supporting-leading)',
    color: 'var(--color-text-secondary)',
  })
  add('code, pre', {
    fontFamily: 'var(--font-family-code)',
    fontSize: 'var(--text-code-size)',
    lineHeight: 'var(--text-code-leading)',
  })
  // `border` also resets the top side, so it must come before `borderTop` or the line would
  // vanish.
  add('hr', { border: 'none', borderTop: '1px solid var(--color-border)' })
}
