import type { StorageTrouble } from '../../../shared/requests/index.ts'

const TROUBLES: [RegExp, StorageTrouble][] = [
  [/^(?:ENOSPC|EDQUOT|SQLITE_FULL)$/, 'full'],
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
