/*
 * Drives useMenuHover through a small menu with fake timers, so its delays of 150 ms to open and
 * 200 ms to close can be stepped through exactly. The helpers at the middle read the state from
 * the document: whether the menu is there and whether its entry has focus.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useMenuHover } from './use-menu-hover.ts'

beforeEach(() => {
  vi.useFakeTimers()
  // The hook ignores a pointer unless this query says the device can hover.
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  render(<Menu />)
})
afterEach(() => {
  // Unmounting comes first, so that the hook clears its timeouts while the fake timers are still
  // in place.
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function Menu() {
  const [isOpen, setIsOpen] = useState(false)
  const { triggerProps, menuProps, menuRef, setTrigger } = useMenuHover({
    show: () => setIsOpen(true),
    hide: () => setIsOpen(false),
    isOpen,
    itemSelector: '[role=menuitem]',
  })
  return (
    <>
      <button ref={setTrigger} {...triggerProps}>
        Trigger
      </button>
      {isOpen && (
        <div ref={menuRef} role="menu" tabIndex={-1} {...menuProps}>
          <div role="menuitem" tabIndex={-1}>
            First
          </div>
        </div>
      )}
    </>
  )
}

const trigger = () => screen.getByText('Trigger')
const isOpen = () => screen.queryByRole('menu') !== null
/**
 * False while the menu is closed too: the query gives null, and the active element is then the
 * trigger or the body.
 */
const hasFocus = () => document.activeElement === screen.queryByRole('menuitem')
const wait = (milliseconds: number) =>
  act(() => {
    vi.advanceTimersByTime(milliseconds)
  })
/**
 * A detail of 0 is how the hook recognises a click made by key; 1 is a click of the pointer.
 */
const click = (detail: number) => fireEvent.click(trigger(), { detail })

test('hover opens after a rest and takes no focus; a click right then confirms, the next closes', () => {
  fireEvent.pointerEnter(trigger())
  wait(100)
  expect(isOpen()).toBe(false)
  wait(50)
  expect([isOpen(), hasFocus()]).toEqual([true, false])
  click(1)
  expect([isOpen(), hasFocus()]).toEqual([true, true])
  click(1)
  expect(isOpen()).toBe(false)
  expect(document.activeElement).toBe(trigger())
})

// The menu opens at 150 ms. The click by key confirms it however late it comes and forgets the
// hover, so the pointer's click after it closes the menu.
test('a click long after the menu came by itself closes it, a key then moves into it', () => {
  fireEvent.pointerEnter(trigger())
  wait(2000)
  click(0)
  expect([isOpen(), hasFocus()]).toEqual([true, true])
  click(1)
  expect(isOpen()).toBe(false)
})

// Leaving the trigger starts the 200 ms countdown; reaching the menu after 150 ms clears it.
test('the pointer may cross to the menu; away from both for a while, it loses it', () => {
  fireEvent.pointerEnter(trigger())
  wait(150)
  fireEvent.pointerLeave(trigger())
  wait(150)
  fireEvent.pointerEnter(screen.getByRole('menu'))
  wait(1000)
  expect(isOpen()).toBe(true)
  fireEvent.pointerLeave(screen.getByRole('menu'))
  wait(200)
  expect(isOpen()).toBe(false)
})

// The first enter falls within the pause after closing and starts no timer, so waiting longer
// opens nothing. Leaving ends the pause at once.
test('a menu that was just closed does not open again under the pointer', () => {
  click(1)
  click(1)
  fireEvent.pointerEnter(trigger())
  wait(1000)
  expect(isOpen()).toBe(false)
  fireEvent.pointerLeave(trigger())
  fireEvent.pointerEnter(trigger())
  wait(150)
  expect(isOpen()).toBe(true)
})
