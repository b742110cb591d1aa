/*
 * Checks how the files of a crashed account database are judged and when they are copied. Each
 * test has a fresh temporary folder, in which writeAndDie leaves a database and its log; bytes or
 * access rights are then changed, and setAsideLostData must return a loss, return nothing or
 * throw. Titles are read back last, because opening and closing the database folds the log into it
 * and alters the files under test.
 */
import {
  chmodSync,
  chownSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Connection, LocalDatabase } from './local-database.ts'
import { leaveDamagedLog, setAsideLostData } from './set-aside.ts'

let folder: string
let paths: { accountDataRoot: string; databasePath: string; projectsPath: string }

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'set-aside-'))
  paths = {
    accountDataRoot: join(folder, 'account'),
    databasePath: join(folder, 'account', 'app.sqlite'),
    projectsPath: join(folder, 'account', 'projects'),
  }
})
afterEach(() => rm(folder, { recursive: true, force: true }))

const log = () => `${paths.databasePath}-wal`
/**
 * The database comes first and its log second; saved contents are matched to paths by this index.
 */
const files = () => [paths.databasePath, log()]

/**
 * Leaves the files of a program that was killed after it had written these novels, each in a commit of its own.
 * The earlier ones had reached the database itself.
 */
function writeAndDie(
  earlier: readonly string[],
  later: readonly string[],
  begin: (connection: Connection) => void = () => {},
): void {
  const database = new LocalDatabase(paths.databasePath)
  database.read((connection) => {
    begin(connection)
    const write = (title: string) => {
      // The folder is the only trace of a novel once neither the database nor its log can tell of
      // it.
      mkdirSync(join(paths.projectsPath, title), { recursive: true })
      connection
        .prepare('INSERT INTO projects (id, title, created_at, updated_at) VALUES (?, ?, 1, 1)')
        .run(title, title)
    }
    earlier.forEach(write)
    // Moves the earlier novels into the database file and empties the log, so that later damage to
    // the log can reach only the later ones.
    if (earlier.length) connection.pragma('wal_checkpoint(TRUNCATE)')
    later.forEach(write)
  })
  // Both files are read while the connection is open: closing it would checkpoint the log and
  // delete it, as a killed program never does.
  const left = files().map((path) => readFileSync(path))
  database.close()
  for (const [index, path] of files().entries()) writeFileSync(path, left[index]!)
}

function novels(): unknown[] {
  const database = new LocalDatabase(paths.databasePath)
  const titles = database.read((connection) => connection.prepare('SELECT title FROM projects').pluck().all())
  database.close()
  return titles
}

function damage(path: string, at: number): void {
  const bytes = readFileSync(path)
  // Flipping all 16 bits changes the bytes whatever they held.
  bytes.writeUInt16LE(bytes.readUInt16LE(at) ^ 0xffff, at)
  writeFileSync(path, bytes)
}

const LATER = ['Embers', 'Salt', 'Ash']
// Offset 16 lies in the log's 32-byte header, under its checksum, so no frame can be read. With
// pages of 4096 bytes a frame takes 4120, the first ends at 4152, and offset 5000 falls into the
// second; checksums run on from frame to frame, so everything behind it is unreadable too.
test.each<[string, string[], () => void, 'novels' | 'last-words', string[]]>([
  ['a log whose beginning is damaged', [], () => damage(log(), 16), 'novels', []],
  ['such a log beside older novels', ['Tides'], () => damage(log(), 16), 'last-words', ['Tides']],
  ['a log that is damaged further on', ['Tides'], () => damage(log(), 5000), 'last-words', ['Tides']],
  ['a log that was emptied', [], () => writeFileSync(log(), ''), 'novels', []],
  ['a database that was emptied', ['Tides'], () => writeFileSync(paths.databasePath, ''), 'novels', []],
])('%s is kept as it was found', (_name, earlier, happen, loss, left) => {
  writeAndDie(earlier, LATER)
  happen()
  const found = files().map((path) => readFileSync(path))
  const aside = setAsideLostData(paths)
  expect(aside?.loss).toBe(loss)
  for (const [index, name] of ['app.sqlite', 'app.sqlite-wal'].entries()) {
    expect(readFileSync(join(aside!.folder, name)).equals(found[index]!)).toBe(true)
  }
  expect(novels()).toEqual(left)
})

test('what a kill or a power cut leaves is no damage', () => {
  expect(setAsideLostData(paths)).toBeUndefined()
  writeAndDie(['Tides'], LATER)
  expect(setAsideLostData(paths)).toBeUndefined()
  // The last commit was still on its way to the disk.
  const bytes = readFileSync(log())
  // This hits only the last frame, so one commit is unreadable, and a single one passes for a torn
  // write.
  damage(log(), bytes.length - 100)
  expect(setAsideLostData(paths)).toBeUndefined()
  expect(novels()).toEqual(['Tides', 'Embers', 'Salt'])
  expect(readdirSync(paths.accountDataRoot)).not.toContain('set-aside')
})

test('damage is one loss, also when the program crashes again', () => {
  writeAndDie(['Tides'], LATER)
  damage(log(), 5000)
  expect(setAsideLostData(paths)?.loss).toBe('last-words')
  // leaveDamagedLog runs before Reed is written and empties the log, so no remains of the first
  // damage are counted again.
  writeAndDie([], ['Reed'], leaveDamagedLog)
  expect(setAsideLostData(paths)).toBeUndefined()
  expect(novels()).toEqual(['Tides', 'Reed'])
})

test('a damaged database is copied before a newer schema is written into it', () => {
  writeAndDie(LATER, [])
  const database = new Database(paths.databasePath)
  // Any version other than SCHEMA_VERSION makes the check for damage before a migration run.
  database.pragma('user_version = 1')
  const root = database.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'ai_assistant_runs'").pluck()
  // Pages count from 1, so root page 5 would begin at 4 * 4096 = 16384.
  const at = ((root.get() as number) - 1) * 4096
  database.close()
  expect(setAsideLostData(paths)).toBeUndefined()
  expect(readdirSync(paths.accountDataRoot)).not.toContain('set-aside')
  damage(paths.databasePath, at)
  const found = readFileSync(paths.databasePath)
  // The novels are still known, so no loss is reported although a copy is made.
  expect(setAsideLostData(paths)).toBeUndefined()
  const copy = join(paths.accountDataRoot, 'set-aside', 'damaged', 'app.sqlite')
  expect(readFileSync(copy).equals(found)).toBe(true)
})

test('a database that no longer is one is left alone', () => {
  writeAndDie(['Tides'], LATER)
  // The file begins with SQLite's signature; without it the first query throws, before anything is
  // copied.
  damage(paths.databasePath, 0)
  const found = files().map((path) => readFileSync(path))
  expect(() => setAsideLostData(paths)).toThrow('not a database')
  expect(files().every((path, index) => readFileSync(path).equals(found[index]!))).toBe(true)
})

test('a database that was read-only for a while opens again', () => {
  writeAndDie(['Tides'], [])
  rmSync(log())
  chmodSync(paths.databasePath, 0o400)
  const isRoot = process.geteuid?.() === 0
  if (isRoot) {
    // Nothing is read-only for root.
    for (const path of [folder, paths.accountDataRoot, paths.databasePath]) chownSync(path, 65534, 65534)
    process.seteuid?.(65534)
  }
  try {
    // The attempt to open the file for writing fails before SQLite can put read-only files beside
    // it.
    expect(() => setAsideLostData(paths)).toThrow('EACCES')
    chmodSync(paths.databasePath, 0o600)
    expect(setAsideLostData(paths)).toBeUndefined()
    expect(novels()).toEqual(['Tides'])
  } finally {
    // Root's rights must return before the folder is removed and other tests run.
    if (isRoot) process.seteuid?.(0)
  }
})
