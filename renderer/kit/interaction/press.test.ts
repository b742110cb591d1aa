/*
 * Presses without a `pointerup`, so that only the key can end the hold.
 */
import { expect, test, vi } from 'vitest'
import { trackPresses, waitForRelease } from './press.ts'

test('a key stands in for a release that was never heard of, each time anew', async () => {
  trackPresses()
  // The second round needs a fresh key listener, as each one hears a single key.
  for (const key of ['a', 'b']) {
    window.dispatchEvent(new Event('pointerdown'))
    const act = vi.fn()
    expect(waitForRelease(act)).toBe(true)
    window.dispatchEvent(new KeyboardEvent('keydown', { key }))
    expect(waitForRelease(act)).toBe(false)
    // The action runs from a timer, hence the polling.
    await expect.poll(() => act).toHaveBeenCalledOnce()
  }
})
