/*
 * Checks the order in which LocalDataReset takes its steps. Each fake step adds a word to one
 * shared list, and a test compares that list with the expected course once the flow has settled.
 * No file, window or cloud is touched.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { RuntimeLifecycle } from '../../runtime/index.ts'
import { LocalDataReset } from './local-data-reset.ts'

/**
 * Taken from the constructor, as the interface of the steps is not exported.
 */
type Steps = ConstructorParameters<typeof LocalDataReset>[0]

let happened: string[]
const note = (what: string) => void happened.push(what)
beforeEach(() => {
  happened = []
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

const lifecycle = (status: 'closed' | 'timed_out' = 'closed'): RuntimeLifecycle => ({
  admitTerminalAction: () => ({
    status: 'admitted',
    admission: { hold: { release: () => note('work goes on') }, hadActiveWork: false },
  }),
  // The note is made on a timeout too, so there it says only that work was asked to end.
  prepareForExit: async () => {
    note('work has ended')
    return status === 'closed' ? { status } : { status, phase: 'close_database' }
  },
})

/**
 * By default every step succeeds; a case replaces just the one it is about.
 */
const steps: Steps = {
  newResetId: () => 'this reset',
  canMoveProfile: () => true,
  lifecycle,
  freeze: async () => {
    note('all is saved')
    return true
  },
  arm: () => note('decided'),
  revoke: async () => 'confirmed',
  recordRevocation: (_resetId, revocation) => note(revocation),
  announceFailure: async (failure) => note(failure),
  // Ends no process here, so the test lives to look at the list.
  startAnew: async () => note('started anew'),
}
/**
 * Throws at once, which suits arm. For revoke it is wrapped in an async function, because the
 * caller catches a rejected promise.
 */
const fail = () => {
  throw new Error('out of order')
}

// Before work is stopped, a refusal leaves the program running. After that it starts anew even
// when nothing was decided, since its work cannot be resumed. A failed sign-out comes after the
// decision and is merely recorded as unconfirmed.
test.each<[string, Partial<Steps>, string[]]>([
  ['all goes well', {}, ['all is saved', 'work has ended', 'decided', 'confirmed', 'started anew']],
  ['the data cannot be moved', { canMoveProfile: () => false }, []],
  ['a window cannot save', { freeze: async () => false }, ['work goes on']],
  [
    'work does not end in time',
    { lifecycle: () => lifecycle('timed_out') },
    ['all is saved', 'work has ended', 'QUIESCE_TIMED_OUT', 'started anew'],
  ],
  [
    'the decision cannot be written down',
    { arm: fail },
    ['all is saved', 'work has ended', 'RESET_JOURNAL_WRITE_FAILED', 'started anew'],
  ],
  [
    'the cloud cannot be asked',
    { revoke: async () => fail() },
    ['all is saved', 'work has ended', 'decided', 'unconfirmed', 'started anew'],
  ],
])(
  'the device is to be cleared only once nothing can be lost by accident: %s',
  async (_, changed, expected) => {
    const reset = new LocalDataReset({ ...steps, ...changed })
    const { status } = await reset.start('window')
    // The answer to start comes before the steps have run to their end, and without this wait the
    // list could still be incomplete.
    await reset.whenTerminalFlowSettled()
    expect(happened).toEqual(expected)
    expect(status).toBe(
      expected.includes('started anew') ? 'terminal_reset_started' : 'failed_before_terminal',
    )
  },
)

test('two windows that ask for it clear the device once', async () => {
  const reset = new LocalDataReset(steps)
  await reset.start('one')
  // The flow is remembered from the first call on, so this one returns before it asks for the
  // lifecycle or a new id.
  expect(await reset.start('other')).toEqual({ status: 'terminal_reset_started' })
  await reset.whenTerminalFlowSettled()
  expect(happened.filter((what) => what === 'decided')).toHaveLength(1)
})
