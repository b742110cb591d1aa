import {
  closeSync,
  constants,
  copyFileSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  statSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import Database from 'better-sqlite3'
import type { LocalDataPaths } from '../account/data-paths.ts'
import { type Env, systemEnv } from '../env.ts'
import { isMissing } from '../files/missing.ts'
import { warnMetadata } from '../log/log.ts'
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
  const loss = findLoss(paths)
  if (!loss) return undefined
  const folder = newFolderAside(paths, env)
  for (const path of [paths.databasePath, logOf(paths.databasePath)]) {
    if (sizeOf(path) !== undefined) copyDurably(path, join(folder, basename(path)))
  }
  flush(folder)
  warnMetadata('[local-data] Files of a damaged database were set aside', { ids: { loss } })
  return { loss, folder }
}

/** Copies a database that is open and damaged; once, since it stays damaged from start to start. */
export async function setDamagedAside(connection: Connection, { accountDataRoot }: Paths): Promise<string> {
  const folder = join(accountDataRoot, 'set-aside', 'damaged')
  const copy = join(folder, 'app.sqlite')
  if (sizeOf(copy) !== undefined) return folder
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  await connection.backup(`${copy}.part`)
  flush(`${copy}.part`)
  renameSync(`${copy}.part`, copy)
  flush(folder)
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

function newFolderAside({ accountDataRoot }: Paths, env: Env): string {
  const time = new Date(env.now()).toISOString().replace(/[:.]/g, '-')
  const folder = join(accountDataRoot, 'set-aside', time)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return folder
}

function findLoss({ databasePath, projectsPath }: Paths): Loss | undefined {
  const log = logOf(databasePath)
  // Not even a connection that only reads may look at an empty file: it deletes the log.
  if (!sizeOf(databasePath)) return sizeOf(log) || hasNovelFolders(projectsPath) ? 'novels' : undefined
  const isLogDamaged = hasLostCommits(log)
  if (knowsOfNovels(databasePath)) return isLogDamaged ? 'last-words' : undefined
  return isLogDamaged || hasNovelFolders(projectsPath) ? 'novels' : undefined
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
