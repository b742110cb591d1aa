/*
 * Renders the access gate against a simulated main process and checks when its children are shown
 * and what is answered to an account change. The simulated bridge reads its replies from one
 * shared object at call time, so a test swaps a field there before it renders. Because that object
 * and the auth store outlive a test, both are set back before each one.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RendererReadyAnswer } from '../../../shared/requests/index.ts'

/**
 * The shape of the listener that the page registers, kept in the shared object so that tests can
 * announce a change themselves.
 */
type Change = (change: { requestId: string }) => void

/** The main process: whose page this is, who is signed in, and the word that the account changes. */
const main = vi.hoisted(() => ({
  ready: async (): Promise<RendererReadyAnswer> => ({ userId: 'lin', requestId: null, generation: 1 }),
  session: { user: { id: 'lin' } } as object | null,
  change: (() => {}) as Change,
  accountEditorsSaved: vi.fn(async (_answer: object) => {}),
  shelf: async () => ({}),
}))
// Vitest moves this call above the imports, which is why the object that it uses has to be created
// with vi.hoisted.
vi.mock('../quill-vane.ts', () => ({
  quillVane: {
    accountRendererReady: () => main.ready(),
    authGetSession: async () => main.session,
    authGetLostSession: async () => null,
    accountEditorsSaved: (answer: object) => main.accountEditorsSaved(answer),
    // Keeps the listener and returns an unsubscribe function that does nothing.
    onAccountChanging: (listener: Change) => ((main.change = listener), () => {}),
    onSignInRequired: () => () => {},
    speakLanguage: async () => {},
    getHomeDashboardSnapshot: () => main.shelf(),
    listUnsavedTexts: async () => [],
  },
}))
/**
 * Imported only after the mock is in place, so that the modules under test receive the simulated
 * bridge.
 */
const { AccountAccessGate } = await import('./account-access-gate.tsx')
const { registerEditorSave } = await import('./editor-saves.ts')
const { useAuthStore } = await import('./auth-store.ts')

/**
 * The untouched state of the store. Passing true to setState later replaces the whole state with
 * it instead of merging, so nothing from an earlier test remains.
 */
const signedOut = useAuthStore.getState()
const { ready, shelf } = main
beforeEach(() => {
  main.ready = ready
  main.shelf = shelf
  main.session = { user: { id: 'lin' } }
  main.accountEditorsSaved.mockReset()
  useAuthStore.setState(signedOut, true)
})
afterEach(cleanup)

/**
 * The async act lets pending promises settle before the test goes on, so the replies of the bridge
 * have usually been handled by then.
 */
const enter = () => act(async () => void render(<AccountAccessGate>The shelf</AccountAccessGate>))
const change = (requestId: string) => act(async () => main.change({ requestId }))
const isShown = () => screen.queryByText('The shelf') !== null

// The columns are the name, the user the page is for, the session of the main process, and whether
// the children appear. Nobody on both sides counts as agreement.
test.each([
  ['the account that the page is for', 'lin', { user: { id: 'lin' } }, true],
  ['nobody, on a page for nobody', null, null, true],
  ['somebody else', 'lin', { user: { id: 'shen' } }, false],
  ['nobody, on a page for an account', 'lin', null, false],
])('%s is signed in', async (_name, userId, session, shows) => {
  main.ready = async () => ({ ...(await ready()), userId })
  main.session = session
  await enter()
  expect(isShown()).toBe(shows)
})

test('the page stays as it is until everything on it is saved and the main process knows', async () => {
  // The registered function looks up save on each call, so replacing the variable below mends the
  // editor without registering it again.
  let save = () => Promise.reject<void>(new Error('The disk is full'))
  const leave = registerEditorSave(() => save())
  await enter()
  await change('switch')
  expect(isShown()).toBe(true)
  const retry = screen.getByRole('button', { name: '再保存一次' })
  expect(main.accountEditorsSaved).not.toHaveBeenCalled()

  save = async () => {}
  // Only the first answer is refused. The first click therefore saves but brings the button back,
  // and the second click sends the same answer again, which makes two calls.
  main.accountEditorsSaved.mockRejectedValueOnce(new Error('Nobody listens'))
  await userEvent.click(retry)
  await userEvent.click(await screen.findByRole('button', { name: '再保存一次' }))
  expect(main.accountEditorsSaved.mock.calls).toEqual(Array(2).fill([{ requestId: 'switch', saved: true }]))
  expect(screen.queryByRole('button')).toBeNull()
  leave()
})

test('a page that is loaded after a failed switch says so instead of waiting for ever', async () => {
  main.ready = async () => ({ ...(await ready()), isLocked: true })
  await enter()
  expect(screen.getByText(/账号切换没有完成/)).toBeTruthy()
  expect(isShown()).toBe(false)
})

// The ready reply is held back until answer is called. Until then the change must stay unanswered,
// and the same requestId sent again afterwards must not produce a second answer.
test('a change that comes before the page knows whose it is waits, and is answered once', async () => {
  let answer = () => {}
  main.ready = () => new Promise((resolve) => (answer = () => resolve(ready())))
  await enter()
  await change('early')
  expect(main.accountEditorsSaved).not.toHaveBeenCalled()
  await act(async () => answer())
  await change('early')
  expect(main.accountEditorsSaved).toHaveBeenCalledExactlyOnceWith({ requestId: 'early', saved: true })
})

test('a shelf that does not come keeps neither the page nor a change of the account waiting', async () => {
  // This promise never settles, so the children can appear only if the page stops waiting for it.
  main.shelf = () => new Promise(() => {})
  await enter()
  expect(await screen.findByText('The shelf')).toBeTruthy()
  cleanup()

  // The second round announces the change without first waiting for the children to appear.
  await enter()
  await change('early')
  expect(main.accountEditorsSaved).toHaveBeenCalledExactlyOnceWith({ requestId: 'early', saved: true })
})
