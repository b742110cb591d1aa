/*
 * Exercises the trap in a real document: Tab going round inside it, and focus returning once it
 * closes. `Trap` stands alone for the Tab cases, while `Page` adds a toggle and a field outside,
 * so that focus has somewhere to come from and to go.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import { useFocusTrap } from './use-focus-trap.ts'

afterEach(cleanup)

/**
 * With `tabIndex` -1 the container can be focused by script yet is no Tab stop. Inactive, it
 * renders nothing, so focus inside it is lost with its elements.
 */
function Trap({ isActive, hasControls = true }: { isActive: boolean; hasControls?: boolean }) {
  const { containerRef } = useFocusTrap<HTMLDivElement>({ isActive })
  return isActive ? (
    <div ref={containerRef} data-testid="trap" tabIndex={-1}>
      {hasControls && (
        <>
          <button>first</button>
          <button>last</button>
        </>
      )}
    </div>
  ) : null
}

function Page() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button onClick={() => setIsOpen(!isOpen)}>toggle</button>
      <input aria-label="elsewhere" />
      <Trap isActive={isOpen} />
    </>
  )
}

const focused = () =>
  document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent

// Focus on the container itself counts as leaving in both directions, hence the last two rows.
test.each([
  ['last', false, 'first'],
  ['first', true, 'last'],
  ['trap', false, 'first'],
  ['trap', true, 'last'],
])('from %s, with Shift %s, Tab goes to %s', async (from, shift, to) => {
  const { getByTestId, getByText } = render(<Trap isActive />)
  ;(from === 'trap' ? getByTestId('trap') : getByText(from)).focus()
  await userEvent.tab({ shift })
  expect(focused()).toBe(to)
})

test('Tab belongs to the input method while text is composed', () => {
  const { getByText } = render(<Trap isActive />)
  getByText('last').focus()
  // `fireEvent` answers true when nobody prevented the default, so the trap left this key alone.
  expect(fireEvent.keyDown(getByText('last'), { key: 'Tab', keyCode: 229 })).toBe(true)
  expect(focused()).toBe('last')
})

test('with nothing to go to, focus stays', async () => {
  const { getByTestId } = render(
    <>
      <Trap isActive hasControls={false} />
      <button>outside</button>
    </>,
  )
  getByTestId('trap').focus()
  await userEvent.tab()
  expect(document.activeElement).toBe(getByTestId('trap'))
})

test.each<[string, (inside: HTMLElement, elsewhere: HTMLElement) => void, string]>([
  ['goes back when it was lost with the overlay', (inside) => inside.focus(), 'toggle'],
  [
    'stays where the author has put it since',
    (inside, elsewhere) => {
      inside.focus()
      elsewhere.focus()
    },
    'elsewhere',
  ],
])('focus %s', (_name, move, expected) => {
  const { getByText, getByLabelText } = render(<Page />)
  const toggle = getByText('toggle')
  // `fireEvent.click` does not move focus. Without this call the trap would not remember the
  // toggle as the place to return to, and the closing click below likewise leaves focus where
  // `move` put it.
  toggle.focus()
  fireEvent.click(toggle)
  move(getByText('first'), getByLabelText('elsewhere'))
  fireEvent.click(toggle)
  expect(focused()).toBe(expected)
})
