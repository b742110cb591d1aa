/*
 * Checks the accessible name a spinner ends up with and what an icon slot draws for each kind of
 * value.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { Feather } from 'lucide-react'
import { afterEach, expect, test } from 'vitest'
import { renderIconSlot } from './icon.tsx'
import { Spinner, type SpinnerProps } from './spinner.tsx'

afterEach(cleanup)

// An `aria-label` beats a text label; a label that is an element gives no text, so the name falls
// back to the translated default.
test.each<[SpinnerProps, string]>([
  [{}, 'Loading'],
  [{ label: 'Reading' }, 'Reading'],
  [{ label: 'Reading', 'aria-label': 'Reading the chapters' }, 'Reading the chapters'],
  [{ label: <b>Reading</b> }, 'Loading'],
])('a spinner with %o is called %s', (props, name) => {
  render(<Spinner {...props} />)
  screen.getByRole('status', { name })
})

test('an icon slot takes a name, a component or anything drawn', () => {
  const drawn = <i>drawn</i>
  expect(renderIconSlot(drawn)).toBe(drawn)
  expect(renderIconSlot(undefined)).toBeUndefined()
  const { container } = render(
    <>
      {renderIconSlot('search', { label: 'Search' })}
      {renderIconSlot(Feather, { label: 'Write' })}
      {renderIconSlot('no such slot', { label: 'Nothing' })}
    </>,
  )
  // The unknown slot draws nothing, leaving two images: a span around the registry's hidden svg,
  // and the component's own svg.
  expect(screen.getAllByRole('img').map((icon) => icon.getAttribute('aria-label'))).toEqual([
    'Search',
    'Write',
  ])
  expect(container.querySelectorAll('svg')).toHaveLength(2)
})
