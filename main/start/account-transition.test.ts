/*
 * Runs one failed account switch from start to end against a host in memory, with fake timers for
 * the waiting. The page is lost twice during the save: the first time a new page reports in time,
 * the second time none does. The switch must then stop before the old runtime is touched and leave
 * the workspace locked.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryHost } from '../../desktop/index.ts'
import { accountRuntime, PAGE_READY_MS, type RuntimeLifecycle } from '../runtime/index.ts'
import { AppWindows } from '../shell/index.ts'
import { AccountTransition } from './account-transition.ts'
import { EditorSaves } from './editor-saves.ts'

test('a page that is lost while it saves, and that none replaces in time, ends the switch', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const host = createMemoryHost()
  host.author.messageBox = () => 0
  const windows = new AppWindows(host, 'https://memory.invalid', Promise.resolve())
  await windows.createWindow()
  const [window] = host.windows
  let userId: string | null = 'lin'
  let tell = (_userId: string | null) => {}
  const prepareForExit = vi.fn<RuntimeLifecycle['prepareForExit']>()
  // Matches what `getCurrentUserId` gives, so that `install` finds no change to act on.
  accountRuntime.select(userId)
  const transition = new AccountTransition({
    host,
    windows,
    auth: {
      getCurrentUserId: () => userId,
      onAuthStateChanged: (listener) => {
        tell = listener
        return () => {}
      },
      waitForAuthPersistence: async () => {},
    },
    lifecycle: () => ({ prepareForExit }) as unknown as RuntimeLifecycle,
    stayOpen: () => {},
    replaceRuntime: async () => {},
    activateRuntime: () => {},
  })
  transition.install()
  const enter = () => window!.request('authAccountRendererReady', {}) as Promise<{ requestId: string | null }>
  await enter()

  vi.useFakeTimers()
  userId = null
  tell(null)
  // A page that has said it is ready gets no deadline, so even twice the limit ends nothing.
  await vi.advanceTimersByTimeAsync(2 * PAGE_READY_MS)
  expect(transition.isPending).toBe(true)
  const [asked] = window!.pushes
  window!.load()
  // One millisecond short of the limit, the new page still gets the same request id, and its
  // report clears the timer.
  await vi.advanceTimersByTimeAsync(PAGE_READY_MS - 1)
  expect((await enter()).requestId).toBe((asked!.payload as { requestId: string }).requestId)
  window!.load()
  await vi.advanceTimersByTimeAsync(PAGE_READY_MS)
  vi.useRealTimers()
  await transition.whenSettled()
  expect(host.messages).toMatchObject([{ title: 'Account switch could not finish' }])
  // Saving comes before draining, so a failed save never reaches the old runtime.
  expect(prepareForExit).not.toHaveBeenCalled()

  window!.load()
  expect(await enter()).toMatchObject({ isLocked: true })
  // Nothing was typed there, so nobody is asked to save before the window closes.
  const [opened] = windows.all
  expect(await new EditorSaves().prepare([opened!], { budgetMs: 1000 })).toBe(true)
  expect(window!.pushes).toEqual([])
})
