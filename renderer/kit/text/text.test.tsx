/*
 * Checks `Text`, `Heading` and `VisuallyHidden` by what they render: static markup for the line
 * clamp, and a document for attributes, roles and classes.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, test } from 'vitest'
import { Heading } from './heading.tsx'
import { Text } from './text.tsx'
import { VisuallyHidden } from './visually-hidden.tsx'

// Elements left over from one test could otherwise be found by the queries of the next.
afterEach(cleanup)

// Only above 1 is a clamp written over the caller's: 2 replaces the 9, while 1 and 0 leave the
// style as passed.
test.each([
  [2, '2'],
  [1, '9'],
  [0, '9'],
])('with maxLines %i a caller’s own clamp of 9 lines becomes %s', (maxLines, clamp) => {
  const markup = renderToStaticMarkup(
    <Text maxLines={maxLines} style={{ WebkitLineClamp: 9 }}>
      prose
    </Text>,
  )
  // The closing quote ends the match, so that a clamp of 2 would not be confirmed by 29.
  expect(markup).toContain(`-webkit-line-clamp:${clamp}"`)
})

test('a theme’s own types and colours reach the element, which looks like the kit’s default', () => {
  render(
    <>
      <Text type="epigraph" color="sepia">
        themed
      </Text>
      <Text>plain</Text>
    </>,
  )
  const themed = screen.getByText('themed')
  expect([themed.dataset.type, themed.dataset.color]).toEqual(['epigraph', 'sepia'])
  // StyleX starts its class names with `x` by default; the filter leaves out other classes, which
  // may differ between the two.
  const kitClasses = (element: HTMLElement) => [...element.classList].filter((name) => name.startsWith('x'))
  expect(kitClasses(themed)).toEqual(kitClasses(screen.getByText('plain')))
})

test.each([
  [2, 2, null],
  [2, 3, '3'],
] as const)(
  'a heading of level %i read as level %i has aria-level %s',
  (level, accessibilityLevel, attribute) => {
    render(
      <Heading level={level} accessibilityLevel={accessibilityLevel}>
        Volume
      </Heading>,
    )
    const heading = screen.getByRole('heading', { level: accessibilityLevel })
    expect([heading.tagName, heading.getAttribute('aria-level')]).toEqual([`H${level}`, attribute])
  },
)

test('hidden text cannot be given another look', () => {
  // TypeScript does not check spread props for excess ones, so this compiles even where the
  // component declares no `className`.
  const props = { className: 'visible' }
  render(<VisuallyHidden {...props}>secret</VisuallyHidden>)
  expect(screen.getByText('secret').classList.contains('visible')).toBe(false)
})
