import { setTimeout as pause } from 'node:timers/promises'
import type { TerminalRunStatus } from '../../../shared/assistant/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  logErrorMetadata,
  type LocalDatabase,
  runtimeAdmissionGate,
  type WorkLease,
} from '../../runtime/index.ts'
import { assistantPorts } from '../ports.ts'
import {
  type AssistantRun,
  closeRunRows,
  findLiveRun,
  findRun,
  type RunEnd,
  writeRunEvents,
} from '../record/index.ts'
import { generateSessionTitle, listUnfinishedTitles } from '../titles/index.ts'
import { abortAsides, endUnattended, runUnattended } from './asides.ts'
import { streamAssistantRunTurn } from './drive.ts'
import { untilStored } from './until-stored.ts'

/** How long a run waits that may not start, because the program is about to go down or to change the account. */
const ADMISSION_RETRY_MS = 1000

interface Driver {
  database: LocalDatabase
  abort: AbortController
  /** Why it was aborted. */
  ending?: RunEnd
  /** What it is doing, until the model and its tools have let go. */
  turn?: Promise<RunEnd | null>
  done: Promise<void>
}

/** At most one driver for each run. */
const drivers = new Map<string, Driver>()

/** Aborted when the next answer begins, in whichever conversation. */
let silence = new AbortController()

/**
 * The only entrance to driving a run, whoever asks: a new message, a decision of the author's, a page that wants to listen,
 * the end of what a parked run waits for. Whoever comes while a driver is at work is served by it, since it looks at the
 * run's row before it leaves.
 */
export function requestRunContinuation(database: LocalDatabase, runId: string): void {
  if (drivers.has(runId)) return
  const driver: Driver = { database, abort: new AbortController(), done: Promise.resolve() }
  drivers.set(runId, driver)
  driver.done = drive(runId, driver).catch((error: unknown) => {
    // The next start finds the run open and marks it as interrupted.
    logErrorMetadata('[assistant] A run could not be closed', error, { ids: { runId } })
    drivers.delete(runId)
  })
}

async function drive(runId: string, driver: Driver): Promise<void> {
  const { database, abort } = driver
  const mayGoOn = () =>
    database.read((db) => findRun(db, runId)?.status === 'running' && !assistantPorts.isParked(db, runId))
  const sessionId = database.read((db) => findRun(db, runId)?.sessionId)
  if (sessionId) endUnattended(sessionId)
  silence.abort()
  silence = new AbortController()
  const lease = await admitted(abort.signal)
  try {
    while (mayGoOn()) {
      if (!abort.signal.aborted) driver.turn = streamAssistantRunTurn(database, runId, abort.signal)
      const end = await driver.turn
      if (!driver.ending && !end) continue
      // Its author may still stop it while its end can't be stored.
      await untilStored(database, runId, () => closeRun(database, runId, (driver.ending ?? end)!))
      if (sessionId && driver.ending?.terminalKind !== 'interrupted')
        void nameConversation(database, sessionId, runId)
    }
  } finally {
    // In the same tick as the last look at the row, or a decision could fall between.
    drivers.delete(runId)
    lease?.release()
  }
}

/** After the first answer, and after later ones while no title was found. */
function nameConversation(database: LocalDatabase, sessionId: string, runId: string): Promise<void> {
  return runUnattended(sessionId, 'A conversation could not be named', async (signal) => {
    const session = await inSilence(signal, (unbroken) => generateSessionTitle(database, runId, unbroken))
    if (session) broadcastToAllWindows('aiAssistantSessionUpdated', { session })
  })
}

/**
 * Many servers take one request at a time: what nobody waits for is asked while no run is driven. An answer that begins
 * ends it through the signal that it gets, and it begins anew behind that.
 */
export async function inSilence<T>(
  signal: AbortSignal,
  job: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  for (;;) {
    while (drivers.size > 0) await drivenRunsSettled()
    signal.throwIfAborted()
    const { signal: interruption } = silence
    try {
      return await job(AbortSignal.any([signal, interruption]))
    } catch (error) {
      if (signal.aborted || !interruption.aborted) throw error
    }
  }
}

/** Those that had no name yet when the program ended, one after another. */
export async function resumeNamingConversations(database: LocalDatabase): Promise<void> {
  for (const { sessionId, runId } of database.read(listUnfinishedTitles))
    await nameConversation(database, sessionId, runId)
}

/** A run that is not let in stays where it is, and is let in later. */
async function admitted(signal: AbortSignal): Promise<WorkLease | null> {
  for (;;) {
    const lease = runtimeAdmissionGate.enter('assistant_run')
    if (lease || signal.aborted) return lease
    await pause(ADMISSION_RETRY_MS, undefined, { signal, ref: false }).catch(() => {})
  }
}

const closeRun = (database: LocalDatabase, runId: string, end: RunEnd) =>
  writeRunEvents(database, (connection, append) => closeRunRows(connection, runId, end, append))

/**
 * Stops the run of a conversation for its author; what it has said stays. Answers how it ended, or null without one. Fails
 * where that can't be stored, and then the run has stopped all the same: its driver closes it once the disk takes it.
 */
export async function stopSessionRun(
  database: LocalDatabase,
  sessionId: string,
  expectedRunId?: string,
): Promise<TerminalRunStatus | null> {
  abortAsides(sessionId)
  const run = database.read((db) => findLiveRun(db, sessionId))
  if (!run || (expectedRunId && run.id !== expectedRunId)) return null
  const driver = end(run.id, { terminalKind: 'cancelled' })
  await driver?.turn
  await closeRun(database, run.id, { terminalKind: 'cancelled' })
  await driver?.done
  return database.read((db) => findRun(db, run.id)?.status ?? null) as TerminalRunStatus | null
}

function end(runId: string, ending: RunEnd): Driver | undefined {
  const driver = drivers.get(runId)
  if (!driver) return undefined
  // The first reason counts: a run that the author stopped is not continued after a restart.
  driver.ending ??= ending
  driver.abort.abort()
  return driver
}

/** Resolves when nobody drives a run any longer: it has ended, or waits. Answers how it stands. */
export async function runSettled(database: LocalDatabase, runId: string): Promise<AssistantRun | undefined> {
  await drivers.get(runId)?.done
  return database.read((db) => findRun(db, runId))
}

export const countDrivenRuns = (): number => drivers.size

/** The program is about to end them. They count as interrupted, and the author can go on with them. */
export function interruptDrivenRuns(): void {
  for (const runId of drivers.keys()) end(runId, { terminalKind: 'interrupted', reasonCode: 'forced_quit' })
}

export async function drivenRunsSettled(): Promise<void> {
  await Promise.all([...drivers.values()].map(({ done }) => done))
}
