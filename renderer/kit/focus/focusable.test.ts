/*
 * Checks which elements count as focusable, and which of them the Tab key reaches in a container.
 * The first is judged from the element alone, the second also from its ancestors, styles and
 * scrolling.
 */
import { expect, test } from 'vitest'
import { focusableDescendants, isFocusable } from './focusable.ts'

// A `tabindex` is read before the tag name, so -1 rules out even an enabled button.
test.each([
  ['<a></a>', true],
  ['<button></button>', true],
  ['<button disabled></button>', false],
  ['<button tabindex="-1"></button>', false],
  ['<span tabindex="0"></span>', true],
  ['<span></span>', false],
])('%s takes focus: %s', (html, expected) => {
  document.body.innerHTML = html
  expect(isFocusable(document.body.firstElementChild as Element)).toBe(expected)
})

test('the Tab key skips what is inert or hidden, by itself or by an ancestor', () => {
  document.body.innerHTML = `
    <main>
      <button>first</button>
      <div inert><button>inert</button></div>
      <div hidden><button>hidden</button></div>
      <div aria-hidden="true"><button>unheard</button></div>
      <div style="display: none"><button>folded</button></div>
      <button style="visibility: hidden">invisible</button>
      <input aria-label="last" />
    </main>`
  // An input has no text content, so it goes by its label.
  const reached = focusableDescendants(document.body).map(
    (element) => element.textContent || element.getAttribute('aria-label'),
  )
  expect(reached).toEqual(['first', 'last'])
})

test('a long text without controls is reached, to be scrolled', () => {
  document.body.innerHTML = `<button>Close</button>
    <div style="overflow-y: auto"><p>A long text</p></div>
    <div style="overflow-y: auto"><button>OK</button></div>`
  // Both boxes report 900 pixels of content, so only the button inside tells them apart: the
  // second box is not a stop itself, and its "OK" is the button.
  for (const scroller of document.body.querySelectorAll('div')) {
    Object.defineProperty(scroller, 'scrollHeight', { value: 900 })
  }
  expect(focusableDescendants(document.body).map(({ textContent }) => textContent)).toEqual([
    'Close',
    'A long text',
    'OK',
  ])
})
