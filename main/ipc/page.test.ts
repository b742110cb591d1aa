/*
 * Broadcasts to one window whose push throws and one that records, before and after the account is
 * replaced.
 */
import { expect, test, vi } from 'vitest'
import { accountRuntime } from '../runtime/index.ts'
import { broadcastToAllWindows, setPushTargets } from './page.ts'

test('news reaches every window that can hear it, and none once its account has left', () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const deaf = () => {
    throw new TypeError('林晚 cannot be serialised')
  }
  const heard = vi.fn()
  setPushTargets(() => [{ push: deaf }, { push: heard }])
  accountRuntime.select('lin')
  // Both broadcasts run in lin's context. After replace it is no longer current, so the second
  // returns before it asks for the windows, and each is tried once.
  accountRuntime.run(() => {
    broadcastToAllWindows('rankingsChanged')
    accountRuntime.beginChange('mei')
    accountRuntime.replace('mei')
    broadcastToAllWindows('rankingsChanged')
  })
  expect(heard).toHaveBeenCalledOnce()
  expect(warned.mock.calls).toEqual([
    ['[ipc] A window could not be told the news error=TypeError channel=rankingsChanged'],
  ])
})
