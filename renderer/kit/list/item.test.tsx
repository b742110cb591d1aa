/*
 * Checks how a list row shares one click between its owner, its link and the controls inside it,
 * by rendering ListItem or List and firing DOM events at the result. Two mocks record what leaves
 * the row: `open` takes requests for new windows, and `followed` takes clicks whose default a link
 * would carry out. Both are reset before each test, and the document listener that feeds
 * `followed` is added and removed around it.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { MouseEvent } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Button } from '../button/button.tsx'
import { ListItem } from './list-item.tsx'
import { List } from './list.tsx'

const open = vi.spyOn(window, 'open')
const followed = vi.fn<(event: Event) => void>()

beforeEach(() => {
  open.mockReset().mockReturnValue(null)
  followed.mockReset()
  // React handles events at its root container, below the document, so this listener runs after
  // the row's handlers and can see whether they prevented the default.
  document.addEventListener('click', follow)
})
afterEach(() => {
  cleanup()
  document.removeEventListener('click', follow)
})

/** Counts clicks that would follow a link, and keeps the test page where it is. */
function follow(event: Event) {
  if (event.target instanceof Element && event.target.closest('a') && !event.defaultPrevented) followed(event)
  event.preventDefault()
}

function renderLink(onClick?: (event: MouseEvent<HTMLElement>) => void, isDisabled = false) {
  const inner = vi.fn()
  render(
    <ListItem
      label="Guide"
      href="/guide"
      isDisabled={isDisabled}
      onClick={onClick}
      endContent={<Button label="More" onClick={inner} />}
    />,
  )
  return { row: screen.getByRole('listitem'), inner }
}

test('a plain click beside the link follows it once and tells the owner once', () => {
  const onClick = vi.fn()
  fireEvent.click(renderLink(onClick).row)
  // The row passes its click on to the link, whose handler must stay silent while `isForwarding`
  // is set; otherwise the owner would count 2.
  expect([onClick.mock.calls.length, followed.mock.calls.length, open.mock.calls.length]).toEqual([1, 1, 0])
})

test('a click on the link itself tells the owner once', () => {
  const onClick = vi.fn()
  renderLink(onClick)
  fireEvent.click(screen.getByRole('link', { name: 'Guide' }))
  // Here `handleControlClick` tells the owner, and the same event then bubbles to the row, which
  // must not tell it again.
  expect([onClick.mock.calls.length, followed.mock.calls.length]).toEqual([1, 1])
})

test.each([{ ctrlKey: true }, { metaKey: true }])('%o opens another window instead', (keys) => {
  fireEvent.click(renderLink().row, keys)
  expect(open).toHaveBeenCalledExactlyOnceWith('/guide', '_blank', 'noopener')
  expect(followed).not.toHaveBeenCalled()
})

test('the middle button opens another window from the row, not from a control inside it', () => {
  const { row } = renderLink()
  fireEvent.mouseUp(screen.getByRole('button', { name: 'More' }), { button: 1 })
  expect(open).not.toHaveBeenCalled()
  fireEvent.mouseUp(row, { button: 1 })
  expect(open).toHaveBeenCalledOnce()
})

test('an owner who prevents the default keeps the page', () => {
  fireEvent.click(renderLink((event) => event.preventDefault()).row)
  expect(followed).not.toHaveBeenCalled()
})

test('a click that ends a text selection, or lands on an inner control, does nothing to the row', () => {
  const onClick = vi.fn()
  const { row, inner } = renderLink(onClick)
  fireEvent.click(screen.getByRole('button', { name: 'More' }))
  expect(inner).toHaveBeenCalledOnce()

  // The click needs a selection with text in it when it arrives; without one, the same click on
  // the row would call `onClick`.
  document.getSelection()?.selectAllChildren(screen.getByText('Guide'))
  fireEvent.click(row)
  document.getSelection()?.removeAllRanges()
  expect(onClick).not.toHaveBeenCalled()
})

test('a click in a dialog that was declared in a row is none on the row', () => {
  const onClick = vi.fn()
  render(<ListItem label="Chapter" onClick={onClick} endContent={<dialog open>Delete it?</dialog>} />)
  fireEvent.click(screen.getByText('Delete it?'))
  expect(onClick).not.toHaveBeenCalled()
})

test('a disabled row answers no button of the mouse', () => {
  const onClick = vi.fn()
  const { row } = renderLink(onClick, true)
  fireEvent.click(row)
  // Both events go to the row itself, so the disabled button inside cannot be what stops them.
  fireEvent.mouseUp(row, { button: 1 })
  expect([onClick.mock.calls.length, followed.mock.calls.length, open.mock.calls.length]).toEqual([0, 0, 0])
})

test('focusing a row reaches the control inside it', () => {
  render(<ListItem label="Volume" onClick={() => undefined} />)
  screen.getByRole('listitem').focus()
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Volume' }))
})

// Start 5 reaches the `ol`; start 1 is the HTML default and is left off; a `ul` gets no start at
// all.
test.each([
  ['decimal', 5, 'OL', '5'],
  ['decimal', 1, 'OL', null],
  ['disc', 5, 'UL', null],
] as const)('a %s list from %s is an %s with start %s', (listStyle, start, tag, attribute) => {
  render(<List listStyle={listStyle} start={start} header="Scenes" />)
  const list = screen.getByRole('list', { name: 'Scenes' })
  expect([list.tagName, list.getAttribute('start')]).toEqual([tag, attribute])
})
