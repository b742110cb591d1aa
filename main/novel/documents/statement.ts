import type { Statement } from 'better-sqlite3'
import type { Connection } from '../../runtime/index.ts'

const prepared = new WeakMap<Connection, Map<string, Statement>>()

/** A statement that is prepared once per connection: every edit of a chapter runs several. */
export function statement(connection: Connection, sql: string): Statement {
  let known = prepared.get(connection)
  if (!known) prepared.set(connection, (known = new Map<string, Statement>()))
  let found = known.get(sql)
  if (!found) known.set(sql, (found = connection.prepare(sql)))
  return found
}
