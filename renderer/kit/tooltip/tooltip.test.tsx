/*
 * Renders tooltips into a page and reads the outcome from `aria-describedby`, the focus order and
 * the calls of `onOpenChange`; the live regions are tested without a component. The tests share
 * one document, and the live regions are held by their module, so they outlast a single test.
 */
import { cleanup, fireEvent, render, waitFor } from '@testing-library/react'
import { createRef } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { announce, getRegions } from './live-regions.ts'
import { Tooltip } from './tooltip.tsx'

// `tooltipId` takes the first tooltip in the document, which must not be one left by an earlier
// test.
afterEach(cleanup)

const tooltipId = () => document.querySelector('[role=tooltip]')?.id

test('an element keeps its own description, and has it back when the tooltip goes', () => {
  const described = createRef<HTMLButtonElement>()
  const plain = createRef<HTMLButtonElement>()
  const page = (hasTooltips: boolean) => (
    <>
      <button ref={described} aria-describedby="own" />
      <button ref={plain} />
      {hasTooltips && <Tooltip anchorRef={described} content="Rename" />}
      {hasTooltips && <Tooltip anchorRef={plain} content="Delete" />}
    </>
  )
  const { rerender } = render(page(true))
  // The first tooltip found belongs to the first button, since the two are rendered in that order.
  expect(described.current?.getAttribute('aria-describedby')).toBe(`own ${tooltipId()}`)
  expect(plain.current?.hasAttribute('aria-describedby')).toBe(true)
  rerender(page(false))
  expect(described.current?.getAttribute('aria-describedby')).toBe('own')
  // With no description of its own left, the attribute goes entirely instead of staying empty.
  expect(plain.current?.hasAttribute('aria-describedby')).toBe(false)
})

test('a trigger that is drawn anew as another element keeps its tooltip', async () => {
  const onOpenChange = vi.fn()
  const page = (isLink: boolean) => (
    <Tooltip content="The first draft" delay={0} onOpenChange={onOpenChange}>
      {isLink ? <a href="#draft">Draft</a> : <button>Draft</button>}
    </Tooltip>
  )
  const { rerender, getByText } = render(page(false))
  // The link replaces the button, so the tooltip has to bind itself anew before the pointer
  // enters.
  rerender(page(true))
  expect(getByText('Draft').getAttribute('aria-describedby')).toBe(tooltipId())
  fireEvent.pointerEnter(getByText('Draft'))
  // Even a delay of 0 runs through a timer, hence the wait.
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(true))
  // The pointer cannot leave an element that is gone.
  rerender(page(false))
  // Binding another element hides at once in a layout effect, so nothing is awaited here.
  expect(onOpenChange).toHaveBeenLastCalledWith(false)
})

test('a number becomes a trigger that the keyboard reaches', () => {
  const { getByText } = render(<Tooltip content="Chapters">{12}</Tooltip>)
  // A number is treated like text and gets a span with a tab stop.
  expect(getByText('12').tabIndex).toBe(0)
  expect(getByText('12').getAttribute('aria-describedby')).toBe(tooltipId())
})

test('the live regions come back when something has removed them, and repeat a message', () => {
  const regions = getRegions()
  regions?.assertive.remove()
  // The same element is put back, not a new one made.
  expect(getRegions()?.assertive).toBe(regions?.assertive)
  expect(regions?.assertive.parentElement).toBe(document.body)
  announce('Saved', 'assertive')
  const first = regions?.assertive.textContent
  announce('Saved', 'assertive')
  expect(regions?.assertive.textContent).not.toBe(first)
  // The repeat ends in a no-break space, which `trim` removes as well.
  expect(regions?.assertive.textContent?.trim()).toBe('Saved')
})
