/*
 * Renders the progress bar with one set of props per case and compares what its markup says: the
 * value and its text for assistive technology, the fill's variant and where each mark lies. The
 * cases cover values out of range or not a number, a maximum of zero, a disabled bar and an
 * indeterminate one.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { ProgressBar, type ProgressBarProps } from './progress-bar.tsx'

// Without this, tracks of earlier cases would stay in the document and getByRole would fail on
// several matches.
afterEach(cleanup)

function draw(props: ProgressBarProps) {
  render(<ProgressBar label="Storage" {...props} />)
  const track = screen.getByRole('progressbar', { name: 'Storage' })
  const fill = track.querySelector('.velmor-progress-bar-fill')
  return {
    now: track.getAttribute('aria-valuenow'),
    text: track.getAttribute('aria-valuetext'),
    fill: fill?.getAttribute('data-variant'),
    marks: screen.queryAllByRole('img').map((mark) => mark.dataset.placement),
  }
}

/**
 * The NaN mark is dropped when drawn, so four entries give three placements.
 */
const marks = [0, 50, Number.NaN, 90].map((value) => ({ value, label: `at ${value}` }))

test.each<[ProgressBarProps, ReturnType<typeof draw>]>([
  [
    { value: 150, marks },
    { now: '100', text: '100%', fill: 'accent', marks: ['fill', 'fill', 'fill'] },
  ],
  [
    { value: 50, marks, variant: 'error' },
    { now: '50', text: '50%', fill: 'error', marks: ['fill', 'fill', 'track'] },
  ],
  [
    { value: Number.NaN, marks },
    { now: '0', text: '0%', fill: 'accent', marks: ['track', 'track', 'track'] },
  ],
  [
    { value: 5, max: 0, marks },
    { now: '0', text: '0%', fill: 'accent', marks: ['track', 'track', 'track'] },
  ],
  [
    { value: 1, max: 4, 'aria-valuetext': '1 of 4 MB', isDisabled: true },
    { now: '1', text: '1 of 4 MB', fill: 'disabled', marks: [] },
  ],
  [
    { value: 50, isIndeterminate: true, hasValueLabel: true, marks },
    { now: null, text: null, fill: 'accent', marks: [] },
  ],
])('%j', (props, drawn) => {
  expect(draw(props)).toEqual(drawn)
})
