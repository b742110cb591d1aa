import {
  closeSync,
  constants,
  copyFileSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import type { LocalDataPaths } from '../account/data-paths.ts'
import { type Env, systemEnv } from '../env.ts'
import { isMissing } from '../files/missing.ts'
import { warnErrorMetadata, warnMetadata } from '../log/log.ts'
import { SCHEMA_VERSION } from '../migrations/index.ts'
import type { Connection } from './local-database.ts'
import { readSetting, SETTING_KEYS, writeSetting } from './settings.ts'
import { hasLostCommits } from './write-ahead-log.ts'

/** What the author will miss: every novel, or what was written last. */
export type Loss = 'novels' | 'last-words'

export interface SetAside {
  loss: Loss
  /** Where the files lie as they were found. */
  folder: string
}

type Paths = Pick<LocalDataPaths, 'accountDataRoot' | 'databasePath' | 'projectsPath'>

/**
 * Looks at an account's database before anything may write to it. SQLite takes an empty file for a new database
 * and passes over a damaged log, and its next write then destroys what could have been rescued: so the files
 * are copied first. Throws when they cannot be read or copied; the database must not be opened then.
 */
export function setAsideLostData(paths: Paths, env: Env = systemEnv): SetAside | undefined {
  assertWritable(paths.databasePath)
  const loss = findLoss(paths)
  if (!loss) {
    if (isDamagedBeforeMigration(paths.databasePath)) copyFiles(paths, damagedFolder(paths))
    return undefined
  }
  const folder = join(
    paths.accountDataRoot,
    'set-aside',
    new Date(env.now()).toISOString().replace(/[:.]/g, '-'),
  )
  copyFiles(paths, folder)
  warnMetadata('[local-data] Files of a damaged database were set aside', { ids: { loss } })
  return { loss, folder }
}

/**
 * Begins the log anew once its files were set aside. SQLite would write on behind the last commit that it could read,
 * and what the damage has left further on would look like another loss after the next crash.
 */
export function leaveDamagedLog(connection: Connection): void {
  try {
    connection.pragma('wal_checkpoint(TRUNCATE)')
  } catch (error) {
    warnErrorMetadata('[local-data] The damaged log could not be left', error)
  }
}

/** Copies a database that is open and damaged; once, since it stays damaged from start to start. */
export async function setDamagedAside(connection: Connection, paths: Paths): Promise<string> {
  const folder = damagedFolder(paths)
  if (sizeOf(folder) !== undefined) return folder
  const part = beginCopy(folder)
  try {
    const copy = join(part, basename(paths.databasePath))
    await connection.backup(copy)
    flush(copy)
    endCopy(part, folder)
  } catch (error) {
    rmSync(part, { recursive: true, force: true })
    throw error
  }
  return folder
}

/** Once a database has held novels, an empty shelf is the author's own doing. */
export function noteNovels(connection: Connection): void {
  if (hasNovels(connection)) allowEmptyShelf(connection)
}

/** From now on a database without novels is no loss: the author removed them, or knows that they are gone. */
export function allowEmptyShelf(connection: Connection): void {
  if (readSetting(connection, SETTING_KEYS.hasHeldNovels) !== true)
    writeSetting(connection, SETTING_KEYS.hasHeldNovels, true)
}

const damagedFolder = ({ accountDataRoot }: Paths) => join(accountDataRoot, 'set-aside', 'damaged')

/** Copies the database and its log as they are. */
function copyFiles({ databasePath }: Paths, folder: string): void {
  if (sizeOf(folder) !== undefined) return
  const part = beginCopy(folder)
  try {
    for (const path of [databasePath, logOf(databasePath)]) {
      if (sizeOf(path) !== undefined) copyDurably(path, join(part, basename(path)))
    }
    endCopy(part, folder)
  } catch (error) {
    // On a full disk every start would leave another piece.
    rmSync(part, { recursive: true, force: true })
    throw error
  }
}

/** A copy gets its name when it is whole, so what a crash has cut short is never taken for one. */
function beginCopy(folder: string): string {
  const part = `${folder}.part`
  rmSync(part, { recursive: true, force: true })
  mkdirSync(part, { recursive: true, mode: 0o700 })
  return part
}

function endCopy(part: string, folder: string): void {
  flush(part)
  renameSync(part, folder)
  flush(dirname(folder))
}

/**
 * SQLite gives what it puts beside a database the rights of that file, even for a look: left there, it would keep the
 * database closed after the author has made it writable again.
 */
function assertWritable(path: string): void {
  if (sizeOf(path) !== undefined) closeSync(openSync(path, 'r+'))
}

function findLoss({ databasePath, projectsPath }: Paths): Loss | undefined {
  const log = logOf(databasePath)
  // Not even a connection that only reads may look at an empty file: it deletes the log.
  if (!sizeOf(databasePath)) return sizeOf(log) || hasNovelFolders(projectsPath) ? 'novels' : undefined
  const isLogDamaged = hasLostCommits(log)
  if (knowsOfNovels(databasePath)) return isLogDamaged ? 'last-words' : undefined
  return isLogDamaged || hasNovelFolders(projectsPath) ? 'novels' : undefined
}

/** A newer schema changes many pages, and in a damaged file a new page may land on a good one. */
function isDamagedBeforeMigration(databasePath: string): boolean {
  if (!sizeOf(databasePath)) return false
  const connection = new Database(databasePath, { readonly: true })
  try {
    return (
      connection.pragma('user_version', { simple: true }) !== SCHEMA_VERSION &&
      connection.pragma('quick_check(1)', { simple: true }) !== 'ok'
    )
  } finally {
    connection.close()
  }
}

/** Whether the database has novels, or had some that the author removed. */
function knowsOfNovels(databasePath: string): boolean {
  // Any other connection would delete the log as it closes.
  const connection = new Database(databasePath, { readonly: true })
  try {
    const tables = connection.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all()
    if (!tables.includes('projects') || !tables.includes('user_settings')) return false
    return hasNovels(connection) || readSetting(connection, SETTING_KEYS.hasHeldNovels) === true
  } finally {
    connection.close()
  }
}

const hasNovels = (connection: Connection) =>
  connection.prepare('SELECT 1 FROM projects LIMIT 1').get() !== undefined

const logOf = (databasePath: string) => `${databasePath}-wal`

/** Each novel has a folder from its first word on. */
function hasNovelFolders(projectsPath: string): boolean {
  try {
    return readdirSync(projectsPath).length > 0
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size

function copyDurably(from: string, to: string): void {
  copyFileSync(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
  flush(to)
}

function flush(path: string): void {
  // Windows cannot open a folder, and flushes only a file that may be written.
  if (process.platform === 'win32' && statSync(path).isDirectory()) return
  const file = openSync(path, process.platform === 'win32' ? 'r+' : 'r')
  try {
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}
