/*
 * Runs LocalDatabase on real files in a temporary folder, with an account file and a preferences
 * file beside it. Most tests queue writes and then read back which keys were kept, in what order
 * things happened, or whether the event loop got a turn in between. Other programs are played by a
 * second connection that holds the write lock, crashes by opening the same path again, and damage
 * by overwriting or deleting files. Each opened database is remembered, so that it is closed
 * before its folder goes.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import fs, { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { deviceConnectionOf } from './device-database.ts'
import { LocalDatabase, LocalDatabaseClosedError } from './local-database.ts'
import { connectNews, noteChange } from './news.ts'
import { readSetting } from './settings.ts'
import { runInTransaction } from './transaction.ts'
import { LocalDataWriteError } from './write-queue.ts'

let folder: string
const opened: LocalDatabase[] = []

function open(path = join(folder, 'account', 'app.sqlite')): LocalDatabase {
  const database = new LocalDatabase(path, join(folder, 'device', 'preferences.sqlite'))
  opened.push(database)
  return database
}

/**
 * The prefix sets these rows apart from whatever else the table holds. `keys` filters by it and
 * cuts it off: `substr(key, 6)` starts at the sixth character, so "test.a" comes back as "a". The
 * task takes whichever connection it is given, so it serves the preferences file too.
 */
const put = (key: string) => (connection: Database.Database) =>
  connection
    .prepare("INSERT INTO user_settings (key, value_json, updated_at) VALUES (?, '1', 0)")
    .run(`test.${key}`)
const keys = (database: LocalDatabase) =>
  database.read((connection) =>
    connection
      .prepare("SELECT substr(key, 6) FROM user_settings WHERE key LIKE 'test.%' ORDER BY key")
      .pluck()
      .all(),
  )

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'database-'))
})
afterEach(() => {
  // `splice(0)` empties the list while handing it over, so the next test starts with none. A test
  // may have closed its database already: a second `close` finds no connections left and does
  // nothing.
  for (const database of opened.splice(0)) database.close()
  rmSync(folder, { recursive: true, force: true })
})

test('a new account file is durable, incremental and sound, and keeps what was written', async () => {
  const database = open()
  expect(database.getLocalDataStatus()).toMatchObject({
    ok: true,
    journalMode: 'wal',
    foreignKeysEnabled: true,
  })
  // SQLite answers with numbers: 2 is FULL for `synchronous`, and 2 is INCREMENTAL for
  // `auto_vacuum` below.
  expect(database.read((connection) => connection.pragma('synchronous', { simple: true }))).toBe(2)
  expect(database.read((connection) => connection.pragma('auto_vacuum', { simple: true }))).toBe(2)
  await database.writeTransaction(put('a'))
  await database.writeTransaction(put('b'), 'streamed')
  // The streamed write has lowered this to NORMAL for its own duration. Were it not set back,
  // later authored commits would no longer be flushed before their promise resolves.
  expect(database.read((connection) => connection.pragma('synchronous', { simple: true }))).toBe(2)
  database.close()
  expect(keys(open())).toEqual(['a', 'b'])
})

test('a failed task leaves nothing behind, names its cause and stops nobody', async () => {
  const database = open()
  const cause = new Error('refused')
  const failing = database.writeTransaction((connection) => {
    put('half')(connection)
    throw cause
  })
  // Queued before the first task's failure has been seen, so it shows that a rejected write does
  // not block those behind it.
  const next = database.writeTransaction(put('whole'))
  const error = await failing.catch((thrown: unknown) => thrown)
  expect(error).toBeInstanceOf(LocalDataWriteError)
  expect((error as Error).cause).toBe(cause)
  await next
  expect(keys(database)).toEqual(['whole'])
})

test('a transaction inside another one joins it', () => {
  const connection = new Database(':memory:')
  connection.exec('CREATE TABLE notes (text TEXT)')
  const add = (text: string) =>
    runInTransaction(connection, () => connection.prepare('INSERT INTO notes VALUES (?)').run(text))
  // The inner call has returned normally before the outer one throws. Had it committed by itself,
  // the count would be 1 instead of 0.
  expect(() =>
    runInTransaction(connection, () => {
      add('inner')
      throw new Error('outer')
    }),
  ).toThrow('outer')
  expect(connection.prepare('SELECT count(*) FROM notes').pluck().get()).toBe(0)
  connection.close()
})

test('what a write has touched is told once it is kept, and nothing of what was taken back', async () => {
  const told = vi.fn()
  onTestFinished(connectNews({ announceChange: told }))
  const database = open()
  await database.writeTransaction((connection) => {
    noteChange(connection, 'tide', 'outline')
    noteChange(connection, null, 'assets')
    noteChange(connection, 'tide', 'assets')
    noteChange(connection, 'tide', 'ledger')
    noteChange(connection, 'harbour', 'outline')
    expect(told).not.toHaveBeenCalled()
  })
  // News comes out grouped by project, not in the order of the notes: the entry for null is first
  // although it was noted second. The "assets" of "tide" are missing because the null entry
  // already covers that kind, which leaves "outline" and "ledger".
  expect(told.mock.calls).toEqual([
    [{ projectId: null, kinds: ['assets'] }],
    [{ projectId: 'tide', kinds: ['outline', 'ledger'] }],
    [{ projectId: 'harbour', kinds: ['outline'] }],
  ])

  told.mockClear()
  // With `enqueueWrite` there is no transaction around the whole task, so the two inner ones stand
  // alone. The first commits and its news must be told even though the task fails later; the
  // second is rolled back together with its news.
  const halfway = database.enqueueWrite((connection) => {
    runInTransaction(connection, () => noteChange(connection, 'tide', 'outline'))
    runInTransaction(connection, () => {
      noteChange(connection, 'tide', 'assets')
      throw new Error('refused')
    })
  })
  await expect(halfway).rejects.toBeInstanceOf(LocalDataWriteError)
  expect(told.mock.calls).toEqual([[{ projectId: 'tide', kinds: ['outline'] }]])
})

test('a write runs in the asynchronous context of whoever queued it', async () => {
  const database = open()
  const owner = new AsyncLocalStorage<string>()
  // Both tasks are queued in the same tick, so the second waits for the first. Run merely in the
  // queue's own context, it could see another caller's name or none.
  const seen = await Promise.all(
    ['first', 'second'].map((name) => owner.run(name, () => database.enqueueWrite(() => owner.getStore()))),
  )
  expect(seen).toEqual(['first', 'second'])
})

/**
 * Blocks the thread on purpose. A timer would hand the event loop its turn, and these tests could
 * no longer tell whether the queue does so.
 */
const takeTime = (ms: number) => () => {
  const startedAt = performance.now()
  while (performance.now() - startedAt < ms);
}

test('a long row of writes leaves the rest of the program its turn', async () => {
  const database = open()
  const answered = vi.fn()
  setImmediate(answered)
  // Awaiting a promise runs only microtasks, which never let a `setImmediate` callback in. Ten
  // writes of 2 ms make 20 ms, and somewhere among them the queue itself must step aside.
  for (let write = 0; write < 10; write++) await database.enqueueWrite(takeTime(2))
  expect(answered).toHaveBeenCalled()
})

test('no write follows one that has taken a whole turn, not even after a pause', async () => {
  const database = open()
  const answered = vi.fn()
  for (let write = 0; write < 3; write++) {
    setImmediate(answered)
    await database.enqueueWrite(takeTime(12))
  }
  // One callback is set before each write. Three calls mean that even the last of them ran before
  // the third write's promise was seen to resolve.
  expect(answered).toHaveBeenCalledTimes(3)
})

test('a save does not wait for the turn that streamed writes owe the rest of the program', async () => {
  const database = open()
  const answered = vi.fn()
  setImmediate(answered)
  await database.enqueueWrite(takeTime(12), 'streamed')
  await database.enqueueWrite(put('a'))
  // The streamed write of 12 ms has used up a turn, yet the save goes through without the loop
  // running in between. The debt is not forgotten: the next streamed write pays it first.
  expect(answered).not.toHaveBeenCalled()
  await database.enqueueWrite(put('b'), 'streamed')
  expect(answered).toHaveBeenCalled()
})

test('an author hears of a save before streamed writes go on', async () => {
  const database = open()
  const order: string[] = []
  const save = database.writeTransaction(put('a')).then(() => order.push('saved'))
  // Both are queued at once, and the streamed task is ready to run as soon as the save has
  // settled. The order holds only if the queue first lets the save's `then` callback run.
  await Promise.all([save, database.enqueueWrite(() => order.push('streamed'), 'streamed')])
  expect(order).toEqual(['saved', 'streamed'])
})

test('closing refuses new writes at once, lets queued ones land and can be asked again', async () => {
  const database = open()
  let release = () => {}
  const slow = database.enqueueWrite(async (connection) => {
    // Holds the queue until `release` is called. The real resolver is assigned only when the task
    // starts, which it does while the closing below waits out its 10 ms.
    await new Promise<void>((resolve) => (release = resolve))
    put('slow')(connection)
  })
  // The second call joins the closing already under way and shares its outcome. After the timeout
  // that promise is dropped, so the later call with 1000 ms waits for the queue afresh.
  const [first, second] = await Promise.all([database.closeGracefully(10), database.closeGracefully(10)])
  expect([first, second]).toEqual(['timed_out', 'timed_out'])
  await expect(database.enqueueWrite(put('late'))).rejects.toBeInstanceOf(LocalDatabaseClosedError)
  // Reading still works here, because a closing that timed out leaves the connections open.
  expect(keys(database)).toEqual([])
  release()
  await slow
  expect(await database.closeGracefully(1000)).toBe('drained')
  expect(await database.closeGracefully(1000)).toBe('already_closed')
  expect(() => keys(database)).toThrow('Local database is unavailable.')
  expect(keys(open())).toEqual(['slow'])
})

test('maintenance never runs while writes are pending or have just been made', async () => {
  const database = open()
  const batch = vi.fn(async () => {})
  const write = database.enqueueWrite(put('a'))
  // An idle time of 0 rules out the clock, so only the pending write can hold maintenance back. In
  // the next call nothing is pending, and only the 60 seconds since the last write can.
  await database.runIdleMaintenance(0, batch)
  await write
  await database.runIdleMaintenance(60_000, batch)
  expect(batch).not.toHaveBeenCalled()
  await database.runIdleMaintenance(0, batch)
  expect(batch).toHaveBeenCalledOnce()
})

test('whoever writes while another program holds the database waits, and nobody else does', async () => {
  const database = open()
  const other = new Database(database.databasePath)
  onTestFinished(() => void other.close())
  // Takes the write lock without changing anything. In WAL mode readers go on, but every other
  // writer gets SQLITE_BUSY.
  other.exec('BEGIN IMMEDIATE')
  const written = vi.fn()
  const writes = [
    database.writeTransaction(put('a')).then(written),
    database.writeTransaction(put('b'), 'streamed').then(written),
    database.enqueueWrite(put('c')).then(written),
  ]
  // Measures the longest gap between timer turns over at least half a second, which shows how long
  // the thread stood still. Each attempt waits 50 ms inside SQLite and then pauses outside it; the
  // 5000 ms with which the connection is first opened would break the limit.
  let longest = 0
  for (let last = performance.now(), turn = 0; turn < 50; turn++) {
    await new Promise((resolve) => setTimeout(resolve, 10))
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }
  expect(written).not.toHaveBeenCalled()
  expect(longest).toBeLessThan(1000)
  other.exec('ROLLBACK')
  await Promise.all(writes)
  expect(keys(database)).toEqual(['a', 'b', 'c'])
})

test('a file that is deleted while the program runs is there again, with what is written then', async () => {
  const database = open()
  await database.writeTransaction(put('a'))
  // Must be set up before the deletion, since the watcher needs an existing file.
  const deleted = new Promise<void>((resolve) => database.whenFileIsDeleted(resolve))
  rmSync(join(folder, 'account'), { recursive: true })
  await database.writeTransaction(put('b'))
  await deleted
  await database.putFileBack()
  await database.writeTransaction(put('c'))
  // As after a crash.
  const found = open()
  // The three keys cover three places: "a" was written before the deletion, "b" into the deleted
  // file that the connection still held, and "c" after the copy had taken its place.
  expect(keys(found)).toEqual(['a', 'b', 'c'])
  expect(found.getLocalDataStatus()).toMatchObject({ ok: true, journalMode: 'wal' })
  // The copy already has tables, so opening it does not set this mode. It must have come along
  // with `VACUUM INTO`.
  expect(found.read((connection) => connection.pragma('auto_vacuum', { simple: true }))).toBe(2)
})

test('whoever changes a preference while another program holds the preferences waits, and nobody else does', async () => {
  const database = open()
  const other = new Database(join(folder, 'device', 'preferences.sqlite'))
  onTestFinished(() => void other.close())
  other.exec('BEGIN IMMEDIATE')
  const began = performance.now()
  const written = database.enqueueWrite((account) => put('a')(deviceConnectionOf(account)))
  await new Promise((resolve) => setTimeout(resolve))
  expect(performance.now() - began).toBeLessThan(1000)
  other.exec('ROLLBACK')
  await written
})

test('a deleted file that finds no place again leaves its author everything to read', async () => {
  const database = open()
  await database.writeTransaction(put('a'))
  rmSync(join(folder, 'account'), { recursive: true })
  const rename = vi.spyOn(fs, 'renameSync').mockImplementation(() => {
    throw new Error('EIO')
  })
  // The database code imports `renameSync` by name, and such a binding does not follow a change to
  // the `fs` object until it is synchronised. Restoring needs the same step, or later tests would
  // keep the failing rename.
  syncBuiltinESMExports()
  onTestFinished(() => {
    rename.mockRestore()
    syncBuiltinESMExports()
  })
  await expect(database.putFileBack()).rejects.toThrow()
  // The rename comes before the old connections are closed, so its failure leaves them open for
  // reading.
  expect(keys(database)).toEqual(['a'])
})

test('a file that is no database is reported, not thrown, and left as it was', () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const path = join(folder, 'broken.sqlite')
  writeFileSync(path, 'this is a letter, not a database, and it is long enough to be looked at')
  const database = open(path)
  expect(database.getLocalDataStatus()).toMatchObject({
    ok: false,
    integrity: 'unavailable',
    error: { code: 'LOCAL_DATA_UNAVAILABLE' },
  })
  expect(() => keys(database)).toThrow('Local database is unavailable.')
})

// The second case zeroes everything from byte 4096 on. The start of the file, with SQLite's
// header, stays intact, so the damage shows only when later content is read.
test.each([
  ['no database any more', () => Buffer.from('these were preferences once, and long enough to be read')],
  ['damaged behind their first page', (whole: Buffer) => whole.fill(0, 4096)],
])(
  'preferences of the device that are %s are set aside and do not keep an author from their novels',
  (_how, damage) => {
    const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // Spying on a method that is already spied on returns the same spy, so calls from the first
    // case could count in the second.
    warned.mockClear()
    const path = join(folder, 'device', 'preferences.sqlite')
    // Creates a real preferences file to damage, and lets go of it before it is overwritten.
    open().close()
    writeFileSync(path, damage(readFileSync(path)))
    const database = open()
    expect(database.getLocalDataStatus().ok).toBe(true)
    expect(database.read((account) => readSetting(deviceConnectionOf(account), 'any'))).toBeUndefined()
    expect(warned).toHaveBeenCalledOnce()
    // The damaged file is kept beside the new one under another name, not deleted.
    expect(readdirSync(join(folder, 'device')).some((name) => name.includes('.damaged-'))).toBe(true)
  },
)
