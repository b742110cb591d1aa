/*
 * Runs each proof of the torture suite for a few rounds as a Vitest test. One hook compiles the
 * victim script before the tests, which hand the result to the proofs; the tests on synced writing
 * and on decisions first compile a program of their own. Where a proof answers with a count, it
 * has to be above zero, so a run that found nothing to check fails.
 */
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { compile } from '../compile.mjs'
import {
  countFlushes,
  proveThatAFullDiskIsTold,
  proveThatDamageIsSetAside,
  proveThatKilledAnswersGoOn,
  proveThatKilledDecisionsAreWhole,
  proveThatKilledSyncLosesNothing,
  proveThatKillingLosesNothing,
} from './index.ts'

// The short form of `npm run torture`, which kills two hundred times.
let victim: string
beforeAll(async () => {
  victim = await compile(join(import.meta.dirname, 'victim.ts'))
}, 60_000)

/**
 * Two minutes, in milliseconds. A test that compiles its own program spends part of them on that,
 * while the hook above has its own limit.
 */
const PATIENCE = 120_000

test('killing the program loses nothing that was saved', { timeout: PATIENCE }, async () => {
  expect(await proveThatKillingLosesNothing(victim, 5)).toBeGreaterThan(0)
})

test(
  'killed while an answer streams, it goes on where the author saw it stop',
  {
    timeout: PATIENCE,
  },
  async () => {
    expect(await proveThatKilledAnswersGoOn(victim, 5)).toBeGreaterThan(0)
  },
)

test('damaged records are kept apart, and the others replayed', { timeout: PATIENCE }, async () => {
  expect(await proveThatDamageIsSetAside(victim, 30)).toBeGreaterThan(0)
})

test('a full disk is told to the author, and takes nothing away', { timeout: PATIENCE }, async (context) => {
  // A falsy answer means that the proof could not be made on this machine, so the test counts as
  // skipped. A proof that rejects still fails it.
  if (!(await proveThatAFullDiskIsTold(victim))) context.skip('no small disk can be made here')
})

test('nothing is acknowledged before it has been flushed', { timeout: PATIENCE }, async (context) => {
  if (!(await countFlushes(victim, 10))) context.skip('system calls cannot be watched here')
})

test(
  'two computers that write in one chapter lose nothing when one is killed',
  { timeout: PATIENCE },
  async () => {
    const writer = await compile(join(import.meta.dirname, 'synced-writer.ts'))
    expect(await proveThatKilledSyncLosesNothing(writer, 4)).toBeGreaterThan(0)
  },
)

test('a decision between two texts is saved whole, or not at all', { timeout: PATIENCE }, async () => {
  const decider = await compile(join(import.meta.dirname, 'decider.ts'))
  expect(await proveThatKilledDecisionsAreWhole(decider, 5)).toBeGreaterThan(0)
})
