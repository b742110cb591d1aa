/*
 * Checks the checkbox, alone and in a list, together with two rules of changing a value that are
 * tried on a switch and a text area. The tests render real components, fire DOM events and look at
 * the callbacks and at the resulting elements. Those that expect an error silence the console
 * first and restore it at the end.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Component, useState, type ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Switch } from '../switch/switch.tsx'
import { TextArea } from '../text-area/text-area.tsx'
import { CheckboxInput } from './checkbox-input.tsx'
import { CheckboxListItem } from './checkbox-list-item.tsx'
import { CheckboxList } from './checkbox-list.tsx'

afterEach(cleanup)

test('an action that fails reverts a checkbox, and takes a switch to the error boundary', async () => {
  const failure = new Error('The disk is full')
  // Preventing the default of the window's error event keeps the expected failure from being
  // reported as an uncaught one.
  const reported = vi.fn((event: ErrorEvent) => event.preventDefault())
  window.addEventListener('error', reported)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const fail = () => Promise.reject(failure)
  render(
    <Boundary>
      <CheckboxInput label="Stored" value={false} changeAction={fail} />
    </Boundary>,
  )
  // The async act waits for the rejected promise and for the renders that follow it; a plain click
  // would return before the action had failed.
  await act(async () => void fireEvent.click(screen.getByRole('checkbox')))
  // This also shows that the boundary stayed out of it: had it caught the error, the message would
  // stand in place of the checkbox and the query would throw.
  expect(screen.getByRole<HTMLInputElement>('checkbox').checked).toBe(false)

  cleanup()
  render(
    <Boundary>
      <Switch label="Stored" value={false} changeAction={fail} />
    </Boundary>,
  )
  await act(async () => void fireEvent.click(screen.getByRole('switch')))
  expect(screen.getByText('The disk is full')).toBeTruthy()
  window.removeEventListener('error', reported)
  vi.restoreAllMocks()
})

/**
 * Puts the message of a caught error in place of its children, so a test can tell from the text
 * that an error got this far. It never resets, and a new case needs a fresh mount.
 */
class Boundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {}
  static getDerivedStateFromError(error: Error) {
    return { error }
  }
  override render() {
    return this.state.error ? this.state.error.message : this.props.children
  }
}

test('an owner that prevents the default holds the action back', () => {
  const changeAction = vi.fn()
  render(
    <TextArea
      label="Note"
      value=""
      onChange={(_, event) => event.preventDefault()}
      changeAction={changeAction}
    />,
  )
  // The text area stands in here for a control with an action: onChange runs first, and its
  // preventDefault must keep changeAction from being called.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'x' } })
  expect(changeAction).not.toHaveBeenCalled()
})

test('a list adds what is ticked at the end, removes what is not, and names what was toggled', () => {
  const onChange = vi.fn()
  function Genres() {
    const [values, setValues] = useState(['b'])
    return (
      <CheckboxList
        label="Genres"
        value={values}
        onChange={(next, toggled) => {
          onChange(next, toggled)
          // The owner has to store the new array, or the second click would still start from
          // ['b'].
          setValues(next)
        }}
      >
        <CheckboxListItem label={<b>First</b>} value="a" />
        <CheckboxListItem label="Second" value="b" />
        <CheckboxListItem label="Third" value="c" isDisabled />
      </CheckboxList>
    )
  }
  render(<Genres />)
  // The first label is an element and not a string, so finding the box as 'First' also proves that
  // it takes its name from the row.
  for (const name of ['First', 'Second', 'Third']) fireEvent.click(screen.getByRole('checkbox', { name }))
  // From ['b'], the click on First appends 'a', the click on Second then takes 'b' out of ['b',
  // 'a'], and the disabled Third adds no call.
  expect(onChange.mock.calls).toEqual([
    [['b', 'a'], 'a'],
    [['a'], 'b'],
  ])
})

test('the boxes of a disabled list stay in reach of the reason, and do nothing', () => {
  const onChange = vi.fn()
  render(
    <CheckboxList label="Genres" value={[]} onChange={onChange} isDisabled disabledMessage="Sold already">
      <CheckboxListItem label="First" value="a" />
    </CheckboxList>,
  )
  const box = screen.getByRole<HTMLInputElement>('checkbox')
  fireEvent.click(box)
  // The box is not natively disabled, since that would take it out of the Tab order and away from
  // the message. The refusal therefore has to come from the code, and the tick must not stay.
  expect([box.disabled, box.getAttribute('aria-disabled'), box.checked]).toEqual([false, 'true', false])
  expect(onChange).not.toHaveBeenCalled()
})

test('an item that its list could not name is refused', () => {
  // React logs an error thrown during render, even where the test expects it.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const list = (
    <CheckboxList label="Genres" value={[]}>
      <CheckboxListItem label="First" />
    </CheckboxList>
  )
  expect(() => render(list)).toThrow('CheckboxListItem requires a `value` prop')
  vi.restoreAllMocks()
})
