import type { OfficialBook, OfficialDirectory } from '../../../shared/research/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  accountRuntime,
  type Connection,
  type LocalDatabase,
  systemEnv,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { readCachedCatalogue, storedCatalogue } from './cached.ts'
import { askCatalogue } from './client.ts'
import { mapOfficialBook } from './official-book.ts'

// The books on which there are official reports.

const KEY = 'directory'
const MAX_BOOKS = 5000
const MAX_MS = 15_000

interface StoredDirectory {
  books: OfficialBook[]
  /** Nothing comes behind the last one. */
  isComplete: boolean
  /** Books between them that could not be read. */
  leftOut?: number
}

/** Reads on until it has all, or enough, or has taken too long. */
export async function fetchDirectory(env = systemEnv): Promise<StoredDirectory> {
  const deadline = env.monotonic() + MAX_MS
  const seen = new Set([''])
  const books: OfficialBook[] = []
  let leftOut = 0
  for (let cursor = ''; ;) {
    const page = await askCatalogue((catalogue, options) => catalogue.listOfficialBooks({ cursor }, options))
    for (const message of page.books)
      try {
        books.push(mapOfficialBook(message))
      } catch (error) {
        leftOut++
        warnErrorMetadata('[web] An official book is left out', error, { ids: { pair: message.pairId } })
      }
    cursor = page.nextCursor
    // Kept as a list without books, it would say for hours that there are none.
    if (!cursor && books.length === 0 && leftOut > 0) throw new Error('No official book can be read.')
    if (!cursor) return { books, isComplete: true, leftOut }
    if (seen.has(cursor)) throw new Error('The directory of official books goes round in a circle.')
    seen.add(cursor)
    if (books.length >= MAX_BOOKS || env.monotonic() >= deadline) return { books, isComplete: false, leftOut }
  }
}

const find = (connection: Connection) =>
  storedCatalogue<StoredDirectory>(
    connection,
    KEY,
    ({ isComplete, leftOut = 0 }) => !isComplete || leftOut > 0,
  )

const read = (database: LocalDatabase, onFailure?: () => void): Promise<StoredDirectory> =>
  readCachedCatalogue({ database, key: KEY, fetch: () => fetchDirectory(), find, onFailure })

const stored = (database: LocalDatabase) => database.read(find)

export async function listOfficialBooks(database: LocalDatabase): Promise<OfficialDirectory> {
  try {
    const { books, isComplete } = await read(database)
    return { books, status: isComplete && stored(database)?.isFresh ? 'available' : 'partial' }
  } catch (error) {
    accountRuntime.assertCurrent()
    warnErrorMetadata('[web] Official books can’t be listed', error)
    return { books: [], status: 'unavailable' }
  }
}

/** When the directory could not be had last, by account. */
const failures = new WeakMap<Connection, number>()
/** Windows that hear of it read again at once, which must not ask anew. */
const QUIET_MS = 2000

/** Never waits: the author's own reports stand in the same list. */
export function knownOfficialBooks(database: LocalDatabase, isWanted: boolean): OfficialDirectory {
  const known = stored(database)
  const { books = [], isComplete = false } = known?.value ?? {}
  if (!isWanted || accountRuntime.userId === null) return { books, status: 'notRequested' }
  if (known?.isFresh) return { books, status: isComplete ? 'available' : 'partial' }
  const connection = database.read((open) => open)
  if (systemEnv.monotonic() - (failures.get(connection) ?? -QUIET_MS) < QUIET_MS)
    return { books, status: known ? 'partial' : 'unavailable' }
  const fail = () => {
    failures.set(connection, systemEnv.monotonic())
    broadcastToAllWindows('rankingsChanged')
  }
  void read(database, fail).catch((error: unknown) =>
    warnErrorMetadata('[web] Official books can’t be listed', error),
  )
  return { books, status: 'loading' }
}
