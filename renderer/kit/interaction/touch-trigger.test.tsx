/*
 * Checks what a touch does to a hover layer: which elements keep the tap for themselves, and when
 * a tooltip opens, stays or closes. The tooltip tests record each `onOpenChange` value, so a tap
 * that changes nothing shows up as an unchanged list. The last test covers the keyboard or pointer
 * record that touch handling consults.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { Tooltip } from '../tooltip/tooltip.tsx'
import { getInteractionModality } from './modality.ts'
import { isActionTrigger } from './touch-trigger.ts'

// Two tests render the same text; a tree left behind would make `getByText` find it twice and
// throw.
afterEach(cleanup)

// A role outranks the tag: `presentation` makes a button false, `tab` makes a span true. A link
// needs its `href`.
test.each([
  ['<button></button>', true],
  ['<button role="presentation"></button>', false],
  ['<span role="tab"></span>', true],
  ['<a></a>', false],
  ['<a href="#x"></a>', true],
  ['<summary></summary>', true],
  ['<span></span>', false],
])('%s does something of its own: %s', (html, expected) => {
  document.body.innerHTML = html
  expect(isActionTrigger(document.body.firstElementChild as Element)).toBe(expected)
})

const tap = (element: Element) => fireEvent.pointerDown(element, { pointerType: 'touch' })

test('a tap on a text shows its tooltip; a second tap, or one elsewhere, hides it', () => {
  const changes: boolean[] = []
  const { getByText } = render(
    <>
      <Tooltip content="A harbour town" onOpenChange={(isOpen) => changes.push(isOpen)}>
        Heron Bay
      </Tooltip>
      <p>elsewhere</p>
    </>,
  )
  tap(getByText('Heron Bay'))
  // Inside the layer, so the outside-press listener leaves it open.
  tap(getByText('A harbour town'))
  expect(changes).toEqual([true])
  tap(getByText('Heron Bay'))
  tap(getByText('Heron Bay'))
  expect(changes).toEqual([true, false, true])
  tap(getByText('elsewhere'))
  // The tap before has already closed the layer and removed the listener, so this one reports
  // nothing.
  tap(getByText('elsewhere'))
  expect(changes).toEqual([true, false, true, false])
})

test('a tap on the tooltip keeps it, though the text loses the focus that it had from the first tap', async () => {
  const changes: boolean[] = []
  const { getByText } = render(
    <Tooltip content="A harbour town" onOpenChange={(isOpen) => changes.push(isOpen)}>
      Heron Bay
    </Tooltip>,
  )
  tap(getByText('Heron Bay'))
  getByText('Heron Bay').focus()
  tap(getByText('A harbour town'))
  getByText('Heron Bay').blur()
  // Gives a close that the blur may have put on a timer the chance to show up in `changes`.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(changes).toEqual([true])
})

test('a tap on a button is for the button', () => {
  const changes: boolean[] = []
  const { getByRole } = render(
    <Tooltip content="Rename" onOpenChange={(isOpen) => changes.push(isOpen)}>
      <button>R</button>
    </Tooltip>,
  )
  tap(getByRole('button'))
  expect(changes).toEqual([])
})

test('shortcuts say nothing about how the author moves', () => {
  // Sets the record first, because it hangs on the document and outlives the tests before.
  fireEvent.pointerDown(document.body)
  fireEvent.keyDown(document.body, { key: 'c', ctrlKey: true })
  expect(getInteractionModality()).toBe('pointer')
  fireEvent.keyDown(document.body, { key: 'Tab' })
  expect(getInteractionModality()).toBe('keyboard')
})
