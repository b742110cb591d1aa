/*
 * Checks when the program may end: on closed windows, on quitting, during an account switch and
 * while the windows are frozen. Each test gets a new host and `Application`, with `exit` as a mock
 * that is counted instead of ending the process. The `transition` object is shared by all of them,
 * so a test that begins a switch has to end it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHost, type MemoryHost } from '../../desktop/index.ts'
import { AssistantQuitCoordinator, type RuntimeLifecycle } from '../runtime/index.ts'
import { AppWindows } from '../shell/index.ts'
import { Application } from './application.ts'
import { EditorSaves } from './editor-saves.ts'

let host: MemoryHost
let application: Application
let endSwitch: () => void
const exit = vi.fn()
const transition = { isPending: false, whenSettled: () => Promise.resolve() }

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  exit.mockReset()
  host = createMemoryHost()
  application = new Application({
    host,
    windows: new AppWindows(host, 'https://memory.invalid', Promise.resolve()),
    editors: new EditorSaves(),
    transition,
    // No account is mounted, so there is no runtime to take down.
    lifecycle: () => undefined,
    exit,
  })
  application.registerWindowLifecycle()
})

function beginSwitch() {
  const settled = new Promise<void>((resolve) => {
    endSwitch = () => {
      transition.isPending = false
      resolve()
    }
  })
  // Changes the object in place, because the application already holds it.
  Object.assign(transition, { isPending: true, whenSettled: () => settled })
}

test('a window closed before an account is mounted ends the program', async () => {
  await application.openWindow()
  expect(await host.windows[0]!.closeByAuthor()).toBe(true)
  await expect.poll(() => exit).toHaveBeenCalledWith(0)
})

test('during an account switch nothing closes, and a program that lost its windows ends afterwards', async () => {
  await application.openWindow()
  beginSwitch()
  await application.quit()
  // The author's attempt is refused, whereas `close` on the next line takes the window away
  // regardless.
  expect(await host.windows[0]!.closeByAuthor()).toBe(false)
  await host.windows[0]!.close()
  // Lets work that is already queued run first; otherwise the check for no exit would pass too
  // early.
  await new Promise((resolve) => setImmediate(resolve))
  expect(exit).not.toHaveBeenCalled()
  endSwitch()
  await expect.poll(() => exit).toHaveBeenCalledWith(0)
})

test('who asks to quit while the first question stands gets its answer', async () => {
  await application.openWindow()
  const prepareForExit = vi.fn<RuntimeLifecycle['prepareForExit']>(async () => ({ status: 'closed' }))
  const coordinator = new AssistantQuitCoordinator({
    getActiveSessionCount: () => 0,
    showMessageBox: async () => 'cancel',
    prepareForExit,
    quit: () => {},
  })
  application.setQuitCoordinator(coordinator)
  // Both calls share one run: a single preparation and a single exit, not two of each.
  await Promise.all([application.quit(), application.quit()])
  expect([prepareForExit.mock.calls.length, exit.mock.calls.length]).toEqual([1, 1])
})

test('an author who stays after the last window was lost gets another one, but not for ever', async () => {
  await application.openWindow()
  application.setQuitCoordinator(
    new AssistantQuitCoordinator({
      getActiveSessionCount: () => 1,
      // With one session active the question is put, and this answer means staying.
      showMessageBox: async () => 'cancel',
      prepareForExit: async () => ({ status: 'closed' }),
      quit: () => {},
    }),
  )
  await host.windows[0]!.close()
  // The lost window has left the list, so the one counted here is its replacement.
  await expect.poll(() => host.windows.length).toBe(1)
  expect(exit).not.toHaveBeenCalled()
  // The answer would still be to stay, but a second loss ends the program instead of opening
  // windows without end.
  await host.windows[0]!.close()
  await expect.poll(() => exit).toHaveBeenCalledWith(0)
})

test('whatever holds the windows still ends the program by itself: until then nothing else does', async () => {
  await application.openWindow()
  // Two windows, so that closing one after the thaw leaves another and does not itself end the
  // program.
  await application.openWindow()
  expect(await application.freeze('reset')).toBe(true)
  expect(application.isLeaving).toBe(true)
  expect(await host.windows[0]!.closeByAuthor()).toBe(false)
  // Quitting while frozen comes to nothing and is not made up for later: after the thaw a window
  // closes as usual.
  await application.quit()
  application.thaw()
  expect(await host.windows[0]!.closeByAuthor()).toBe(true)

  expect(await application.freeze('reset')).toBe(true)
  host.endSystem()
  await new Promise((resolve) => setImmediate(resolve))
  // One window is left from the first half, and the end of the system has neither closed it nor
  // led to an exit yet.
  expect([host.windows.length, exit.mock.calls.length]).toEqual([1, 0])
  // The system says so once.
  application.thaw()
  await expect.poll(() => exit).toHaveBeenCalledWith(0)
})
