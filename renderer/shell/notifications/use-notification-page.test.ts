import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useNotificationPage } from './use-notification-page.ts'

/**
 * Hoisted, because `vi.mock` moves above the imports and its factory needs this object by then.
 */
const bridge = vi.hoisted(() => ({
  listNotifications: vi.fn(async () => ({ items: [] })),
  updateNotifications: vi.fn(async () => {}),
  onNotificationsChanged: () => () => {},
}))
vi.mock('../quill-vane.ts', () => ({ quillVane: bridge }))

test('a change that failed is told until the next try', async () => {
  const { result } = await act(async () => renderHook(() => useNotificationPage(5)))
  // Only the next call rejects; the second `mutate` below resolves again.
  bridge.updateNotifications.mockRejectedValueOnce(new Error('NETWORK_ERROR'))
  expect(await act(() => result.current.mutate('clear'))).toBe(false)
  expect(result.current.error).toBe('common.actionFailed')
  await act(() => result.current.refresh())
  expect(result.current.error).toBeUndefined()
  expect(await act(() => result.current.mutate('clear'))).toBe(true)
})
