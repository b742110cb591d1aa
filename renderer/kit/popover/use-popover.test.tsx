/*
 * Exercises the popover hook through a small example component, and the Popover component for a
 * trigger that gets replaced. The helper opens the example in strict mode and returns its trigger
 * and panel, with the open state read from aria-expanded.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { StrictMode, type ReactElement } from 'react'
import { afterEach, expect, test } from 'vitest'
import { Popover } from './popover.tsx'
import { usePopover, type PopoverOptions, type ShowPopoverOptions } from './use-popover.tsx'

afterEach(cleanup)

function Example({ showWith, ...options }: PopoverOptions & { showWith?: ShowPopoverOptions }) {
  const { triggerRef, triggerProps, isOpen, show, hide, render: renderPanel } = usePopover(options)
  return (
    <>
      <button ref={triggerRef} {...triggerProps} onClick={() => (isOpen ? hide() : show(showWith))}>
        trigger
      </button>
      {renderPanel(
        <div data-testid="content">
          <input />
        </div>,
      )}
    </>
  )
}

/**
 * Focus is set by hand because a fired click does not move it, and the focus test needs to know
 * where it started.
 */
const open = (options: Parameters<typeof Example>[0]) => {
  const page = render(<Example {...options} />, { wrapper: StrictMode })
  const trigger = page.getByText('trigger')
  trigger.focus()
  fireEvent.click(trigger)
  // The hook renders its children directly into the panel, so the parent of the content is the
  // panel.
  const panel = page.getByTestId('content').parentElement
  if (!panel) throw new Error('The content has no panel')
  return { ...page, trigger, panel, isOpen: () => trigger.getAttribute('aria-expanded') === 'true' }
}

test('only a dialog is announced as one', () => {
  const dialog = open({ dialogLabel: 'Chapter' })
  const attributes = (element: Element) =>
    ['role', 'aria-modal', 'aria-label', 'tabindex'].map((name) => element.getAttribute(name))
  expect(attributes(dialog.panel)).toEqual(['dialog', 'true', 'Chapter', '-1'])
  expect(dialog.trigger.getAttribute('aria-haspopup')).toBe('dialog')
  // Queries search the whole body, so the first trigger has to go before the second is looked up.
  cleanup()
  const plain = open({ role: 'none', dialogLabel: 'Chapter' })
  expect(attributes(plain.panel)).toEqual([null, null, null, null])
  expect(plain.trigger.getAttribute('aria-haspopup')).toBe('true')
})

// Either option is enough for Escape to close; the hook passes no Escape handler only when both
// are off.
test.each([
  [{}, false],
  [{ hasEscapeDismiss: false }, false],
  [{ hasLightDismiss: false }, false],
  [{ hasEscapeDismiss: false, hasLightDismiss: false }, true],
])('with %o it is open after Escape: %s', (options, expected) => {
  const { isOpen } = open({ dialogLabel: 'Chapter', ...options })
  expect(isOpen()).toBe(true)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(isOpen()).toBe(expected)
})

test('one opening can leave focus alone; the next moves it in again', async () => {
  const options = { dialogLabel: 'Chapter', showWith: { skipAutoFocus: true } }
  const { trigger, rerender, getByRole } = open(options)
  // Focus moves in an animation frame requested on opening, so a frame requested afterwards
  // resolves once that has happened.
  const frame = () => new Promise(requestAnimationFrame)
  await frame()
  expect(document.activeElement).toBe(trigger)
  // This click closes the popover. The rerender then drops showWith, so the next click opens it
  // with the default, which clears the skip.
  fireEvent.click(trigger)
  rerender(<Example dialogLabel="Chapter" />)
  fireEvent.click(trigger)
  await frame()
  expect(document.activeElement).toBe(getByRole('textbox', { hidden: true }))
})

// The button becomes a link, a new DOM node. Popover looks up its trigger after every render, so
// the new node must receive both the ARIA attributes and the anchor name.
test('a trigger that is drawn anew as another element stays the trigger', () => {
  const page = (trigger: ReactElement) => (
    <Popover label="Chapter" content="The letter">
      {trigger}
    </Popover>
  )
  const { rerender, getByText } = render(page(<button>Open</button>))
  rerender(page(<a href="#chapter">Open</a>))
  const trigger = getByText('Open')
  const panel = document.querySelector<HTMLElement>('[popover]')
  expect(trigger.getAttribute('aria-controls')).toBe(panel?.id)
  expect(trigger.style.getPropertyValue('anchor-name')).not.toBe('')
})
