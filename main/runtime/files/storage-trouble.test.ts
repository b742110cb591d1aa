import { expect, test } from 'vitest'
import { storageTroubleOf } from './storage-trouble.ts'

test.each([
  ['SQLITE_FULL', 'full'],
  // What SQLite answers when there is no room for the index of its write-ahead log.
  ['SQLITE_IOERR_SHMSIZE', 'full'],
  ['SQLITE_READONLY_DIRECTORY', 'read-only'],
  ['SQLITE_IOERR_READ', undefined],
])('%s behind another failure is known as %s', (code, trouble) => {
  const refusal = Object.assign(new Error('disk I/O error'), { code })
  expect(storageTroubleOf(new Error('closed', { cause: refusal }))).toBe(trouble)
})
