import type { Database, Statement } from 'better-sqlite3'
import { beginNoting } from './news.ts'

type Boundaries = Record<'begin' | 'commit' | 'rollback', Statement>
const boundaries = new WeakMap<Database, Boundaries>()

/**
 * Runs `task` in one transaction: all of it is kept, or nothing. A call inside an open transaction joins
 * it, so stores can be composed; the outermost one takes the write lock at once, since a transaction that
 * reads first and writes later may find the lock taken.
 */
export function runInTransaction<T>(connection: Database, task: () => T): T {
  if (connection.inTransaction) return task()
  const { begin, commit, rollback } = boundariesOf(connection)
  begin.run()
  const forgetNoted = beginNoting(connection)
  try {
    const result = task()
    if (result instanceof Promise) throw new Error('A transaction cannot wait for a promise.')
    commit.run()
    return result
  } catch (error) {
    // SQLite itself ends the transaction on some failures, such as a full disk.
    if (connection.inTransaction) rollback.run()
    forgetNoted()
    throw error
  }
}

function boundariesOf(connection: Database): Boundaries {
  let known = boundaries.get(connection)
  if (!known) {
    known = {
      begin: connection.prepare('BEGIN IMMEDIATE'),
      commit: connection.prepare('COMMIT'),
      rollback: connection.prepare('ROLLBACK'),
    }
    boundaries.set(connection, known)
  }
  return known
}
