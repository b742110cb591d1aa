/*
 * Runs small inline programs in real threads to check how `runThread` settles its answer and
 * cleans up. All tests share one gate and supervisor, so each must leave no worker or hold behind.
 */
import { expect, test } from 'vitest'
import { AccountRuntimeBoundary } from '../account/account-runtime.ts'
import { RuntimeAdmissionGate } from './admission-gate.ts'
import { runThread } from './run-thread.ts'
import { ProcessWorkerSupervisor } from './worker-supervisor.ts'

const gate = new RuntimeAdmissionGate(new AccountRuntimeBoundary())
const supervisor = new ProcessWorkerSupervisor({ gate })

/**
 * `options` is spread last, so a test's 50 ms replaces the 20 seconds.
 */
function start(program: string, options: { timeoutMs?: number; hear?: (news: unknown) => void } = {}) {
  const inlineSource = `const { parentPort } = require('node:worker_threads');${program}`
  return runThread<{ ok: boolean }>(
    { name: 'job', category: 'internal', activeWorkKind: null, entry: { inlineSource }, job: {} },
    { timeoutMs: 20_000, ...options },
    supervisor,
  )
}

test('a thread tells its news, is told something, answers once and ends', async () => {
  // The string 'ready' is no object with `ok`, so it counts as news. The interval would keep the
  // thread alive forever; it ends only because the answer aborts it.
  const thread = start(
    `parentPort.once('message', (word) => parentPort.postMessage({ ok: true, word }))
     parentPort.postMessage('ready'); setInterval(() => {}, 1000)`,
    { hear: (news) => thread?.tell(`${String(news)} too`) },
  )
  expect(await thread?.answer).toEqual({ ok: true, word: 'ready too' })
  await thread?.ended
  expect(supervisor.countActive()).toBe(0)
})

// A crash also fires `exit`, but `error` comes first and a promise keeps its first rejection, so
// the reason stays 'crashed'.
test.each([
  ['timed_out', 'setInterval(() => {}, 1000)', { timeoutMs: 50 }, {}],
  ['stopped', 'process.exit(3)', {}, { exitCode: 3 }],
  ['crashed', 'throw new Error("no")', {}, { cause: expect.objectContaining({ message: 'no' }) }],
])('a thread that gives no answer has %s', async (reason, program, options, more) => {
  const thread = start(program, options)
  await expect(thread?.answer).rejects.toMatchObject({ reason, ...more })
  await thread?.ended
  expect(supervisor.countActive()).toBe(0)
})

test('no thread starts while the program is ending', () => {
  const hold = gate.tryAcquireExclusive()
  expect(start('')).toBeNull()
  hold?.release()
})
