/*
 * Checks the gate and the worker supervisor against each other without starting a thread:
 * `createWorker` hands out an emitter with a counted `terminate`, or throws. Each test builds its
 * own gate and account boundary, so no lease or hold reaches the next one.
 */
import { EventEmitter } from 'node:events'
import type { Worker } from 'node:worker_threads'
import { expect, test, vi } from 'vitest'
import { AccountRuntimeBoundary } from '../account/account-runtime.ts'
import { RuntimeAdmissionGate } from './admission-gate.ts'
import { ProcessWorkerSupervisor, type WorkerSpawnSpec } from './worker-supervisor.ts'

/**
 * Internal and without a kind, so it takes no lease; only a closed intake refuses it.
 */
const integrityCheck: WorkerSpawnSpec = {
  name: 'integrity-check',
  category: 'internal',
  activeWorkKind: null,
  entry: { inlineSource: '' },
  job: {},
}
const novelExport: WorkerSpawnSpec = {
  ...integrityCheck,
  name: 'export',
  category: 'author_visible',
  activeWorkKind: 'export',
}

test('a terminal action closes intake for everyone, and only its own release opens it', () => {
  const gate = new RuntimeAdmissionGate(new AccountRuntimeBoundary())
  const lease = gate.enter('export')
  const hold = gate.tryAcquireExclusive()
  expect(gate.tryAcquireExclusive()).toBeNull()
  expect(gate.enter('assistant_run')).toBeNull()
  // A hold exists, but one lease is still out, and that alone makes reopening throw.
  expect(() => gate.reopenAfterAccountChange()).toThrow('ACCOUNT_WORK_NOT_DRAINED')
  lease?.release()
  lease?.release()
  gate.reopenAfterAccountChange()
  const next = gate.tryAcquireExclusive()
  // Reopening has already dropped this hold. Its late release compares itself with the current
  // one, finds `next`, and must leave the intake closed.
  hold?.release()
  expect(gate.isIntakeClosed()).toBe(true)
  next?.release()
  expect(gate.isIntakeClosed()).toBe(false)
})

test('work of an earlier account is refused even while intake is open', () => {
  const account = new AccountRuntimeBoundary()
  const gate = new RuntimeAdmissionGate(account)
  account.select('first')
  // The timer inherits generation 0 from `run`. The switch below makes it 1 before the 5 ms pass,
  // so the second `enter` gets null.
  const enterLater = account.run(() => {
    const before = gate.enter('assistant_run')
    expect(before).not.toBeNull()
    return new Promise((resolve) => setTimeout(() => resolve(gate.enter('assistant_run')), 5))
  })
  account.beginChange('second')
  account.replace('second')
  account.finishChange()
  return expect(enterLater).resolves.toBeNull()
})

test('workers hold leases, are refused while the program ends, and can all be ended', async () => {
  const gate = new RuntimeAdmissionGate(new AccountRuntimeBoundary())
  const terminate = vi.fn(async () => 0)
  const supervisor = new ProcessWorkerSupervisor({
    gate,
    createWorker: () => Object.assign(new EventEmitter(), { terminate }) as unknown as Worker,
  })
  const running = supervisor.spawn(novelExport)
  supervisor.spawn(integrityCheck)
  expect([supervisor.activeAuthorWorkKinds(), gate.leasedKinds()]).toEqual([['export'], ['export']])
  // With a timeout of 0 the deadline is already reached, so two live entries give false without a
  // sleep.
  expect(await supervisor.drain(0)).toBe(false)

  const hold = gate.tryAcquireExclusive()
  expect([supervisor.spawn(novelExport), supervisor.spawn(integrityCheck)]).toEqual([null, null])
  expect(supervisor.abortInternal()).toBe(1)
  // The check has left the map by now, so only the export is counted. The abort after it finds no
  // entry, which keeps `terminate` at two calls.
  expect(supervisor.abortAll()).toBe(1)
  running?.handle.abort()
  expect(terminate).toHaveBeenCalledTimes(2)
  expect([supervisor.countActive(), gate.countLeases(), await supervisor.drain(0)]).toEqual([0, 0, true])
  hold?.release()
})

test('a thread that cannot be created gives its lease back', () => {
  const gate = new RuntimeAdmissionGate(new AccountRuntimeBoundary())
  const createWorker = () => {
    throw new Error('no threads left')
  }
  expect(() => new ProcessWorkerSupervisor({ gate, createWorker }).spawn(novelExport)).toThrow(
    'no threads left',
  )
  // The lease is taken before the thread is created, so a failed creation has to return it or the
  // account change could never drain.
  expect(gate.countLeases()).toBe(0)
})
