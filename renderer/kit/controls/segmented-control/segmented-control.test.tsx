/*
 * Renders a two-item control whose owner never passes a new value back, and checks that choosing
 * the other item, by press or by arrow key, is reported once.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { SegmentedControlItem } from './segmented-control-item.tsx'
import { SegmentedControl } from './segmented-control.tsx'

afterEach(cleanup)

// The owner stores the choice first, so that its value comes back late.
test.each([
  ['a press', () => userEvent.click(screen.getByRole('radio', { name: 'Dark' }))],
  ['an arrow key', () => userEvent.keyboard('{ArrowRight}')],
])('%s chooses once, however long the owner takes', async (_, choose) => {
  const onChange = vi.fn()
  render(
    <SegmentedControl label="Scheme" value="light" onChange={onChange}>
      <SegmentedControlItem value="light" label="Light" />
      <SegmentedControlItem value="dark" label="Dark" />
    </SegmentedControl>,
  )
  // Pressing the item that is already chosen must report nothing, and it puts focus inside the
  // group, where the arrow key of the second case starts.
  await userEvent.click(screen.getByRole('radio', { name: 'Light' }))
  await choose()
  // The value is still "light" here, so a second report of the same choice would show up as
  // another entry.
  expect(onChange.mock.calls).toEqual([['dark']])
})
