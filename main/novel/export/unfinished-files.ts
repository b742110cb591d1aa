import { access, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import {
  type LocalDatabase,
  readSetting,
  SETTING_KEYS,
  warnErrorMetadata,
  writeSetting,
} from '../../runtime/index.ts'

// An export grows in a file beside its place, among the author's own. Should the program die meanwhile, nobody but these
// notes knows of it.

/** Lets `write` make a file at the path, of which nothing is left there when it is done or when it failed. */
export async function withUnfinishedFile<T>(
  database: LocalDatabase,
  path: string,
  write: () => Promise<T>,
): Promise<T> {
  await changeNotes(database, (paths) => [...paths, path])
  try {
    return await write()
  } finally {
    await removeNoted(database, [path])
  }
}

/** Called at each start, when no export is under way. */
export async function removeUnfinishedExports(database: LocalDatabase): Promise<void> {
  await removeNoted(database, database.read(readNotes))
}

async function removeNoted(database: LocalDatabase, paths: readonly string[]): Promise<void> {
  const gone: string[] = []
  for (const path of paths) if (await remove(path)) gone.push(path)
  if (gone.length) await changeNotes(database, (noted) => noted.filter((path) => !gone.includes(path)))
}

/** False while its folder can't be reached: a disk that is not connected keeps the file. */
async function remove(path: string): Promise<boolean> {
  try {
    await access(dirname(path))
    await rm(path, { force: true })
    return true
  } catch (error) {
    warnErrorMetadata('[export] An unfinished file stays until the next start', error)
    return false
  }
}

/** A disk that takes no note may still take the novel. */
const changeNotes = (
  database: LocalDatabase,
  change: (paths: readonly string[]) => readonly string[],
): Promise<void> =>
  database
    .writeTransaction((db) => writeSetting(db, SETTING_KEYS.unfinishedExports, change(readNotes(db))))
    .catch((error: unknown) => warnErrorMetadata('[export] An unfinished file could not be noted', error))

const readNotes = (db: Parameters<typeof readSetting>[0]): string[] => {
  const paths = readSetting(db, SETTING_KEYS.unfinishedExports)
  return Array.isArray(paths) ? paths.filter((path): path is string => typeof path === 'string') : []
}
