/*
 * Checks that the revision counter rises by one per call and that a rollback gives its number
 * back.
 */
import { expect, test } from 'vitest'
import { createEmptyAccountDatabase, runInTransaction } from '../../runtime/index.ts'
import { advanceMemoryAuthorRevision } from './author-revision.ts'

test('each text of the author gets a higher number than all before it, unless its write is undone', () => {
  const connection = createEmptyAccountDatabase()
  expect([advanceMemoryAuthorRevision(connection), advanceMemoryAuthorRevision(connection)]).toEqual([1, 2])
  const undone = () =>
    runInTransaction(connection, () => {
      advanceMemoryAuthorRevision(connection)
      throw new Error('undone')
    })
  expect(undone).toThrow('undone')
  // The failed transaction had taken 3 for itself; undone, it leaves 3 free.
  expect(advanceMemoryAuthorRevision(connection)).toBe(3)
})
