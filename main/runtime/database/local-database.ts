import { existsSync, type FSWatcher, mkdirSync, renameSync, rmSync, watch } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { logErrorMetadata } from '../log/log.ts'
import {
  assertCanonicalLocalSchema,
  createEmptyAccountDatabase,
  LocalDataSchemaIncompatibleError,
  MigrationStepError,
  runMigrations,
} from '../migrations/index.ts'
import { bindDevicePreferences, openDeviceDatabase } from './device-database.ts'
import { FlushAhead } from './flush-ahead.ts'
import { listenToWrite } from './news.ts'
import { statement } from './statement.ts'
import { runInTransaction } from './transaction.ts'
import { LocalDataWriteQueue, raceWriteQueueDrain } from './write-queue.ts'

export type Connection = Database.Database

export interface LocalDataStatus {
  ok: boolean
  databasePath: string
  schemaVersion: number
  journalMode: string
  foreignKeysEnabled: boolean
  /** "failed" leaves the database usable; "unavailable" means that there is none. */
  integrity: 'ok' | 'failed' | 'unavailable'
  error?: { code: string; message: string }
  /** What the opening failed with, for whoever tells the author. */
  cause?: unknown
}

/**
 * "authored" is everything an author wrote or decided: durable before the promise resolves. "streamed" rows
 * can be had again; they survive a crash of the program, but not always one of the machine.
 */
export type WriteClass = 'authored' | 'streamed'

export type CloseOutcome = 'drained' | 'timed_out' | 'already_closed'

/** The refusal of a write once the database has begun to close. */
export class LocalDatabaseClosedError extends Error {
  override name = 'LocalDatabaseClosedError'
  constructor() {
    super('Local database is closed.')
  }
}

/** Another program may hold the database. SQLite waits only so long for it, since all pages stand still meanwhile. */
const BUSY_TIMEOUT_MS = 50
/** The queue of writes waits on, and after this long says that nothing can be saved. */
const LONGEST_BUSY_MS = 60_000
const BUSY_PAUSE_MS = 200

const UNAVAILABLE = 'Local database is unavailable.'

/**
 * The only way to the account database. Reads run at once; every write goes through one queue on one
 * connection, so no two writes ever interleave and each sees the effects of all before it.
 */
export class LocalDatabase {
  readonly databasePath: string
  readonly deviceDatabasePath: string | undefined
  #database: Connection | undefined
  #deviceDatabase: Connection | undefined
  #status: LocalDataStatus
  readonly #writeQueue = new LocalDataWriteQueue()
  readonly #flushAhead: FlushAhead
  #pendingWrites = 0
  #lastWriteAt = performance.now()
  #lifecycle: 'open' | 'closing' | 'closed' = 'open'
  #closeInFlight: Promise<CloseOutcome> | undefined
  /** Since when another program has held the database. */
  #busySince: number | undefined
  #fileWatcher: FSWatcher | undefined

  /** Never throws: a database that could not be opened says so in its status. */
  constructor(databasePath: string, deviceDatabasePath?: string) {
    this.databasePath = databasePath
    this.deviceDatabasePath = deviceDatabasePath
    this.#status = unavailableStatus(databasePath)
    this.#flushAhead = new FlushAhead(databasePath)
    this.#open()
  }

  #open(): void {
    let account: Connection | undefined
    let device: Connection | undefined
    try {
      account = openAccountConnection(this.databasePath)
      const version = account.pragma('user_version', { simple: true })
      runMigrations(account)
      assertCanonicalLocalSchema(account)
      // A database whose schema lay in the log alone would be lost with the log.
      if (account.pragma('user_version', { simple: true }) !== version)
        account.pragma('wal_checkpoint(TRUNCATE)')
      if (this.deviceDatabasePath !== undefined) {
        device = openDeviceDatabase(this.deviceDatabasePath)
        bindDevicePreferences(account, device)
      }
      for (const connection of [account, device]) connection?.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`)
      this.#status = readStatus(account, this.databasePath)
      this.#database = account
      this.#deviceDatabase = device
    } catch (error) {
      const migrationVersion = error instanceof MigrationStepError ? error.version : undefined
      logErrorMetadata('[local-data] Failed to open/migrate the local database', error, {
        numbers: { migrationVersion },
      })
      this.#status = unavailableStatus(this.databasePath, error)
      device?.close()
      account?.close()
    }
  }

  getLocalDataStatus(): LocalDataStatus {
    return this.#status
  }

  getLifecycle(): 'open' | 'closing' | 'closed' {
    return this.#lifecycle
  }

  read<T>(task: (connection: Connection) => T): T {
    return task(this.#requireConnection())
  }

  /** Queues one task. It is no transaction: a task of several statements wants `writeTransaction`. */
  enqueueWrite<T>(
    task: (connection: Connection) => T | Promise<T>,
    writeClass: WriteClass = 'authored',
  ): Promise<T> {
    if (this.#lifecycle !== 'open') return Promise.reject(new LocalDatabaseClosedError())
    const isStreamed = writeClass === 'streamed'
    return this.#queue(async () => {
      for (;;) {
        const connection = this.#requireConnection()
        const announceChanges = listenToWrite(connection)
        try {
          const result = this.#runUnlessBusy(connection, () =>
            isStreamed ? runStreamed(connection, task) : task(connection),
          )
          if (result !== BUSY) return await result
        } finally {
          announceChanges()
          if (isStreamed) void this.#flushAhead.begin()
        }
        await pause(BUSY_PAUSE_MS)
      }
    }, isStreamed)
  }

  /** Answers that the task should run again: it has found the database held by another program, and changed nothing. */
  #runUnlessBusy<T>(connection: Connection, task: () => T): T | typeof BUSY {
    const countChanges = () => statement(connection, 'SELECT total_changes()').pluck().get()
    const before = countChanges()
    try {
      const result = task()
      this.#busySince = undefined
      return result
    } catch (error) {
      const isBusy = error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY')
      if (!isBusy || countChanges() !== before) throw error
      this.#busySince ??= performance.now()
      if (performance.now() - this.#busySince > LONGEST_BUSY_MS) throw error
      return BUSY
    }
  }

  /** Calls back once, when something else has deleted the file. What is written then is gone when the program ends. */
  whenFileIsDeleted(listener: () => void): void {
    const watcher = watch(this.databasePath, { persistent: false }, () => {
      if (existsSync(this.databasePath)) return
      watcher.close()
      if (this.#lifecycle === 'open') listener()
    })
    this.#fileWatcher = watcher
  }

  /** Writes a deleted file anew, with all that the program still reads in it. */
  putFileBack(): Promise<void> {
    return this.#queue(() => {
      if (existsSync(this.databasePath)) return
      const copy = `${this.databasePath}.copy`
      mkdirSync(dirname(copy), { recursive: true, mode: 0o700 })
      rmSync(copy, { force: true })
      this.#requireConnection().prepare('VACUUM INTO ?').run(copy)
      // The log of the deleted file is none of the new one's.
      for (const end of ['-wal', '-shm']) rmSync(this.databasePath + end, { force: true })
      renameSync(copy, this.databasePath)
      // Not before: should the file have no place, its author can still read and copy everything.
      this.#closeConnections()
      this.#open()
    }, false)
  }

  /** Queues a synchronous task that is kept whole or not at all. */
  writeTransaction<T>(task: (connection: Connection) => T, writeClass: WriteClass = 'authored'): Promise<T> {
    return this.enqueueWrite((connection) => runInTransaction(connection, () => task(connection)), writeClass)
  }

  async #queue<T>(task: () => T | Promise<T>, isStreamed: boolean): Promise<T> {
    this.#pendingWrites += 1
    this.#lastWriteAt = performance.now()
    try {
      return await this.#writeQueue.enqueue(task, isStreamed)
    } finally {
      this.#pendingWrites -= 1
      this.#lastWriteAt = performance.now()
    }
  }

  /**
   * Reserves the queue for one bounded batch of maintenance, but never behind a save: with writes pending,
   * or less than `idleMs` after the last one, nothing happens. `task` resolves only after every connection
   * that it opened has been closed.
   */
  async runIdleMaintenance(idleMs: number, task: (connection: Connection) => Promise<void>): Promise<void> {
    const isBusy = this.#pendingWrites > 0 || performance.now() - this.#lastWriteAt < idleMs
    if (this.#lifecycle !== 'open' || isBusy) return
    this.#pendingWrites += 1
    try {
      await this.#writeQueue.enqueue(async () => {
        if (this.#lifecycle === 'open' && this.#database) await task(this.#database)
      })
    } finally {
      this.#pendingWrites -= 1
    }
  }

  /**
   * Refuses new writes at once and closes when those already queued have settled. When the deadline passes
   * first nothing is closed: the slow write still lands, and a later call waits for it again.
   */
  closeGracefully(deadlineMs: number): Promise<CloseOutcome> {
    if (this.#lifecycle === 'closed') return Promise.resolve('already_closed')
    this.#lifecycle = 'closing'
    this.#closeInFlight ??= this.#drainAndClose(deadlineMs).finally(() => {
      this.#closeInFlight = undefined
    })
    return this.#closeInFlight
  }

  async #drainAndClose(deadlineMs: number): Promise<CloseOutcome> {
    if (!(await raceWriteQueueDrain(this.#writeQueue.whenIdle(), deadlineMs))) return 'timed_out'
    this.close()
    return 'drained'
  }

  /** Closes at once, without waiting for queued writes. */
  close(): void {
    this.#lifecycle = 'closed'
    this.#fileWatcher?.close()
    this.#closeConnections()
  }

  #closeConnections(): void {
    this.#database?.close()
    this.#deviceDatabase?.close()
    this.#database = undefined
    this.#deviceDatabase = undefined
  }

  #requireConnection(): Connection {
    if (!this.#database) throw new Error(UNAVAILABLE)
    return this.#database
  }
}

const BUSY = Symbol('busy')

function openAccountConnection(path: string): Connection {
  if (path === ':memory:') return createEmptyAccountDatabase()
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  const connection = new Database(path, { timeout: 5000 })
  try {
    const isNew = connection.prepare('SELECT 1 FROM sqlite_schema LIMIT 1').get() === undefined
    // Only before the first table exists; an older file keeps its mode and is left alone by maintenance.
    if (isNew) connection.pragma('auto_vacuum = INCREMENTAL')
    connection.pragma('foreign_keys = ON')
    connection.pragma('journal_mode = WAL')
    // Every commit is flushed: the crash copy of an edit is deleted as soon as its commit has returned.
    connection.pragma('synchronous = FULL')
    // 16 MB. Whatever reads a whole novel would push out what each letter that somebody types needs.
    connection.pragma('cache_size = -16000')
    return connection
  } catch (error) {
    connection.close()
    throw error
  }
}

function runStreamed<T>(connection: Connection, task: (connection: Connection) => T | Promise<T>): T {
  connection.pragma('synchronous = NORMAL')
  try {
    const result = task(connection)
    // The queue would hold still, but a read in between could not know that commits are cheaper now.
    if (result instanceof Promise) throw new Error('A streamed write cannot wait for a promise.')
    return result
  } finally {
    connection.pragma('synchronous = FULL')
  }
}

function readStatus(connection: Connection, databasePath: string): LocalDataStatus {
  const isSound = connection.pragma('quick_check(1)', { simple: true }) === 'ok'
  return {
    ok: isSound,
    databasePath,
    schemaVersion: Number(connection.pragma('user_version', { simple: true })),
    journalMode: String(connection.pragma('journal_mode', { simple: true })),
    foreignKeysEnabled: connection.pragma('foreign_keys', { simple: true }) === 1,
    integrity: isSound ? 'ok' : 'failed',
  }
}

function unavailableStatus(databasePath: string, error?: unknown): LocalDataStatus {
  const isIncompatible = error instanceof LocalDataSchemaIncompatibleError
  return {
    ok: false,
    databasePath,
    schemaVersion: 0,
    journalMode: 'unavailable',
    foreignKeysEnabled: false,
    integrity: 'unavailable',
    cause: error,
    error: {
      code: isIncompatible ? error.code : 'LOCAL_DATA_UNAVAILABLE',
      message: isIncompatible
        ? 'Local development data uses an incompatible schema and must be reset.'
        : 'Local data storage is unavailable.',
    },
  }
}
