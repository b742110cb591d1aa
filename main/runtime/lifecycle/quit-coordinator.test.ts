/*
 * Drives the quit coordinator through its states with fake dependencies: idle, asking, waiting for
 * runs, forcing and quitting. A test sets the number of runs and the author's answer, calls
 * requestQuit as a window or the application would, and looks at the answer, the state and the
 * calls made. The fake shutdown reports a timeout by default, so the tests also show that its
 * result does not hold up a quit.
 */
import { expect, test, vi } from 'vitest'
import { AssistantQuitCoordinator, assistantQuitDialogCopy, type QuitAnswer } from './quit-coordinator.ts'

/**
 * The count is read from `work` at each call, so a test ends the runs by setting work.runs to 0.
 * The idle check never fires by itself; tests call onRunsChanged() in its place.
 */
function coordinator(runs: number, answer: () => Promise<QuitAnswer> = async () => 'cancel') {
  const work = { runs }
  const deps = {
    getActiveSessionCount: () => work.runs,
    showMessageBox: vi.fn(answer),
    saveEditors: vi.fn(async () => true),
    prepareForExit: vi.fn(async () => ({ status: 'timed_out', phase: 'close_database' }) as const),
    quit: vi.fn(),
    scheduleIdleCheck: vi.fn(() => () => {}),
  }
  return { work, ...deps, quitter: new AssistantQuitCoordinator(deps) }
}

test('with nothing at work a window closes at once, and a quit shuts down first', async () => {
  const { quitter, prepareForExit, quit } = coordinator(0)
  expect(await quitter.requestQuit('window-close')).toEqual({ proceed: true })
  expect(prepareForExit).not.toHaveBeenCalled()
  expect(await quitter.requestQuit('before-quit')).toEqual({ proceed: true })
  // One shutdown and no call of quit(): the application is quitting already and only needs leave
  // to proceed.
  expect([prepareForExit.mock.calls.length, quit.mock.calls.length, quitter.getState()]).toEqual([
    1,
    0,
    'quitting',
  ])
})

test('while the assistant works the author is asked once, and a dismissal changes nothing', async () => {
  const { quitter, showMessageBox, prepareForExit } = coordinator(1)
  // The first call enters the prompting state before it yields, so the second finds the open
  // question and shares its promise.
  const both = Promise.all([quitter.requestQuit('window-close'), quitter.requestQuit('before-quit')])
  expect(await both).toEqual([{ proceed: false }, { proceed: false }])
  expect(showMessageBox.mock.calls).toEqual([[{ affectedSessionCount: 1 }]])
  expect([quitter.getState(), prepareForExit.mock.calls.length]).toEqual(['idle', 0])
})

test('quitting anyway shuts down and quits by itself, even when the shutdown did not finish', async () => {
  const { quitter, quit } = coordinator(1, async () => 'quit')
  // The boundary is told not to proceed because the coordinator calls quit() itself once the
  // shutdown is over; the next request then passes.
  expect(await quitter.requestQuit('before-quit')).toEqual({ proceed: false })
  expect([quit.mock.calls.length, quitter.getState()]).toEqual([1, 'quitting'])
  expect(await quitter.requestQuit('window-close')).toEqual({ proceed: true })
})

test('waiting keeps the program open until the last run has ended, without asking again', async () => {
  const { work, quitter, quit, showMessageBox, saveEditors, prepareForExit } = coordinator(
    1,
    async () => 'wait',
  )
  await quitter.requestQuit('before-quit')
  expect(await quitter.requestQuit('window-close')).toEqual({ proceed: false })
  quitter.onRunsChanged()
  expect(quit).not.toHaveBeenCalled()
  work.runs = 0
  quitter.onRunsChanged()
  // The save and shutdown have begun but not ended; this request waits for them and then finds the
  // state quitting.
  expect(await quitter.requestQuit('window-close')).toEqual({ proceed: true })
  expect([quit.mock.calls.length, showMessageBox.mock.calls.length]).toEqual([1, 1])
  // The author wrote on while waiting.
  expect(saveEditors).toHaveBeenCalledBefore(prepareForExit)
})

test('after waiting, a text that cannot be saved keeps the program open', async () => {
  const { work, quitter, saveEditors, prepareForExit } = coordinator(1, async () => 'wait')
  await quitter.requestQuit('before-quit')
  saveEditors.mockResolvedValue(false)
  work.runs = 0
  quitter.onRunsChanged()
  // The failed save puts the state back to idle while this request waits, so it is refused and no
  // shutdown starts.
  expect(await quitter.requestQuit('window-close')).toEqual({ proceed: false })
  expect([quitter.getState(), prepareForExit.mock.calls.length]).toEqual(['idle', 0])
})

test('neither a closed database nor a question that cannot be asked keeps the program from quitting', async () => {
  const closed = new AssistantQuitCoordinator({
    ...coordinator(0),
    // A count that throws is taken as 0, so nobody is asked and the shutdown runs at once.
    getActiveSessionCount: () => {
      throw new Error('Local database is unavailable.')
    },
  })
  expect(await closed.requestQuit('before-quit')).toEqual({ proceed: true })
  const mute = coordinator(1, () => Promise.reject(new Error('no window')))
  await mute.quitter.requestQuit('before-quit')
  expect(mute.quit).toHaveBeenCalledOnce()
  // Both rejections are swallowed: the failed save counts as saved, and the failed shutdown still
  // leads to quit().
  const stuck = coordinator(1, async () => 'quit')
  stuck.prepareForExit.mockRejectedValue(new Error('broken'))
  stuck.saveEditors.mockRejectedValue(new Error('broken'))
  await stuck.quitter.requestQuit('window-close')
  expect(stuck.quit).toHaveBeenCalledOnce()
})

test('the question speaks the language of the desktop and counts sessions', () => {
  expect(assistantQuitDialogCopy('en-GB', 3).message).toContain('3 session(s)')
  expect(assistantQuitDialogCopy('ja-JP', 2).message).toContain('有 2 个会话')
})
