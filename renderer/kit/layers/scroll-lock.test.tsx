/*
 * Mounts two locks side by side and lets them go one after the other, to show that the page stays
 * frozen until the shared count is back at zero.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useScrollLock } from './scroll-lock.ts'

afterEach(cleanup)

function Lock({ isLocked }: { isLocked: boolean }) {
  useScrollLock(isLocked)
  return null
}

test('the last of two locks gives the page back as it was', () => {
  const scrollTo = vi.spyOn(window, 'scrollTo').mockImplementation(() => undefined)
  vi.stubGlobal('scrollY', 120)
  // An inline value set beforehand shows that the release puts the old style back and does not
  // merely clear it.
  document.body.style.overflow = 'scroll'
  const locks = (...held: boolean[]) =>
    held.map((isLocked, index) => <Lock key={index} isLocked={isLocked} />)
  const { rerender } = render(locks(true, true))
  const { style } = document.body
  expect([style.overflow, style.position, style.top]).toEqual(['hidden', 'fixed', '-120px'])

  rerender(locks(false, true))
  expect(style.position).toBe('fixed')
  expect(scrollTo).not.toHaveBeenCalled()

  // The count drops from 1 to 0 here, so the saved styles and the scroll position return.
  rerender(locks(false, false))
  expect([style.overflow, style.position, style.top]).toEqual(['scroll', '', ''])
  expect(scrollTo).toHaveBeenCalledWith(0, 120)
  vi.unstubAllGlobals()
})
