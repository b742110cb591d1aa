import type { Database, Statement } from 'better-sqlite3'

const prepared = new WeakMap<Database, Map<string, Statement>>()

/**
 * A statement that is prepared once per connection, for what runs with every edit: preparing it anew would
 * cost several times what running it does.
 */
export function statement(connection: Database, sql: string): Statement {
  let known = prepared.get(connection)
  if (!known) prepared.set(connection, (known = new Map<string, Statement>()))
  let found = known.get(sql)
  if (!found) known.set(sql, (found = connection.prepare(sql)))
  return found
}
