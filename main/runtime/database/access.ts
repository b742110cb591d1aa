import type { DatabaseAccessor } from '../slots.ts'
import type { Connection } from './local-database.ts'

/** The two ways of a request into the database of the account that is mounted while it asks. */
export function accessTo(getDatabase: DatabaseAccessor) {
  return {
    read: <T>(task: (connection: Connection) => T): T => getDatabase().read(task),
    /** One transaction, in the one queue of all writes. */
    write: <T>(task: (connection: Connection) => T): Promise<T> => getDatabase().writeTransaction(task),
  }
}
