import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  accountRuntime,
  type Connection,
  type LocalDatabase,
  readDatedSetting,
  SETTING_KEYS,
  systemEnv,
  warnErrorMetadata,
  writeSetting,
} from '../../runtime/index.ts'

/** Milliseconds in which nobody asks for the same again. */
const FRESH_MS = 12 * 60 * 60 * 1000
const FRESH_WITH_GAPS_MS = 10 * 60 * 1000

interface Stored<T> {
  value: T
  isFresh: boolean
}

interface CatalogueRead<T> {
  database: LocalDatabase
  /** Names what is read, such as "directory". */
  key: string
  fetch: () => Promise<T>
  /** For what does not lie under its key as it is: how it is stored, and how it is found. */
  save?: (connection: Connection, value: T) => void
  find?: (connection: Connection) => Stored<T> | undefined
  /** Hears that a renewal has left nothing fresh: then no window is told to read again. */
  onFailure?: () => void
}

/** What was read last, however long ago. Of what has gaps the rest is asked for again soon. */
export function storedCatalogue<T>(
  connection: Connection,
  key: string,
  hasGaps: (value: T) => boolean = () => false,
): Stored<T> | undefined {
  const stored = readDatedSetting(connection, SETTING_KEYS.cataloguePrefix + key)
  if (!stored) return undefined
  const value = stored.value as T
  const age = systemEnv.now() - stored.updatedAt
  return { value, isFresh: age < (hasGaps(value) ? FRESH_WITH_GAPS_MS : FRESH_MS) }
}

export const storeCatalogue = (connection: Connection, key: string, value: unknown): void =>
  writeSetting(connection, SETTING_KEYS.cataloguePrefix + key, value)

const findStored = <T>({ database, key, find }: CatalogueRead<T>): Stored<T> | undefined =>
  database.read(find ?? ((connection) => storedCatalogue<T>(connection, key)))

/**
 * For lists. What is stored comes at once; once it is old, it is renewed behind that, and every window hears of it. Only who
 * has nothing yet waits for the service.
 */
export async function readCachedCatalogue<T>(read: CatalogueRead<T>): Promise<T> {
  const stored = findStored(read)
  if (stored?.isFresh) return stored.value
  const renewed = renewOnce(read, true)
  void tellFailure(renewed, read)
  if (!stored) return renewed
  renewed.catch((error: unknown) => logFailure(read.key, error))
  return stored.value
}

async function tellFailure<T>(renewed: Promise<T>, read: CatalogueRead<T>): Promise<void> {
  const isFresh = await renewed.then(() => findStored(read)?.isFresh).catch(() => false)
  if (!isFresh) read.onFailure?.()
}

/** For single things, which change seldom. An old one is shown only when the service can't say how it is now. */
export async function readCachedEdition<T>(read: CatalogueRead<T>): Promise<T> {
  const stored = findStored(read)
  if (stored?.isFresh) return stored.value
  try {
    return await renewOnce(read, false)
  } catch (error) {
    accountRuntime.assertCurrent()
    if (!stored) throw error
    logFailure(read.key, error)
    return stored.value
  }
}

/** What is being fetched, by account and key. A database that is opened again begins without any. */
const underway = new WeakMap<Connection, Map<string, Promise<unknown>>>()

function renewOnce<T>(read: CatalogueRead<T>, isNews: boolean): Promise<T> {
  const connection = read.database.read((open) => open)
  const fetches = underway.get(connection) ?? new Map<string, Promise<unknown>>()
  underway.set(connection, fetches)
  const name = `${accountRuntime.generation}:${read.key}`
  const known = fetches.get(name) as Promise<T> | undefined
  if (known) return known
  const renewed = renew(read, isNews).finally(() => fetches.delete(name))
  fetches.set(name, renewed)
  return renewed
}

async function renew<T>(
  {
    database,
    key,
    fetch,
    save = (connection, value) => storeCatalogue(connection, key, value),
  }: CatalogueRead<T>,
  isNews: boolean,
): Promise<T> {
  const value = await fetch()
  accountRuntime.assertCurrent()
  try {
    await database.writeTransaction((connection) => {
      accountRuntime.assertCurrent()
      save(connection, value)
    }, 'streamed')
  } catch (error) {
    accountRuntime.assertCurrent()
    logFailure(key, error)
    return value
  }
  // Windows that were told would read again at once: only what they then find fresh ends there.
  if (isNews && database.read((connection) => storedCatalogue(connection, key))?.isFresh)
    broadcastToAllWindows('rankingsChanged')
  return value
}

const logFailure = (key: string, error: unknown) =>
  warnErrorMetadata('[web] What the service has published is shown as it was', error, { ids: { key } })
