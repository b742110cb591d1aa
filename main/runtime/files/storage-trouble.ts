import { accessSync, constants, existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { StorageTrouble } from '../../../shared/requests/index.ts'

const TROUBLES: [RegExp, StorageTrouble][] = [
  // The last one: there was no room for the index of the write-ahead log.
  [/^(?:ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)$/, 'full'],
  [/^(?:EROFS|EACCES|EPERM|SQLITE_READONLY.*|SQLITE_PERM)$/, 'read-only'],
  [/^(?:SQLITE_CORRUPT.*|SQLITE_NOTADB)$/, 'damaged'],
]

/** Looks through the causes, too; undefined when the trouble is another one. */
export function storageTroubleOf(error: unknown): StorageTrouble | undefined {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const code = 'code' in cause ? String(cause.code) : ''
    const known = TROUBLES.find(([codes]) => codes.test(code))
    if (known) return known[1]
  }
  return undefined
}

/** Why nothing can be written in a folder, or in the one in which it would be made; undefined when something can. */
export function writeRefusalOf(folder: string): unknown {
  if (!existsSync(folder) && dirname(folder) !== folder) return writeRefusalOf(dirname(folder))
  try {
    accessSync(folder, constants.W_OK)
    return undefined
  } catch (error) {
    return error
  }
}
