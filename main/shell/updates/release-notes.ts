import { z } from 'zod'
import { stableStringify } from '../../../shared/json.ts'
import type { ReleaseNotes } from '../../../shared/updates/index.ts'
import { compareVersions, isReleaseVersion } from '../../../shared/versions.ts'
import {
  type Connection,
  type Env,
  type LocalDatabase,
  readSetting,
  SETTING_KEYS,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { publishNotification, readNotificationOf } from '../notifications/index.ts'

const FETCH_TIMEOUT_MS = 8000

const entries: z.ZodType<ReleaseNotes[]> = z.array(
  z.object({
    version: z.string().refine(isReleaseVersion),
    locales: z.partialRecord(z.string(), z.object({ markdown: z.string() })),
  }),
)
const catalogue = z.object({ schemaVersion: z.literal(1), entries })
const installed = z.object({ lastRunVersion: z.string().refine(isReleaseVersion) })

/** Notes down which version opens this database, and tells its author when that is a newer one than before. */
export function recordInstalledVersion(connection: Connection, version: string, env: Env = systemEnv): void {
  if (!isReleaseVersion(version)) return
  const last = installed.safeParse(readSetting(connection, SETTING_KEYS.installedVersion)).data
  if (last && compareVersions(version, last.lastRunVersion) > 0) {
    publishNotification(
      connection,
      {
        sourceKey: `release-notes:${version}`,
        kind: 'release-notes',
        outcome: 'upgraded',
        attention: 'unread',
        count: 0,
        target: { kind: 'release-notes', version },
      },
      env.now(),
    )
  }
  if (last?.lastRunVersion !== version)
    writeSetting(connection, SETTING_KEYS.installedVersion, { lastRunVersion: version }, env)
}

/** The notes as they are published; none where nothing has been published yet. */
export async function fetchReleaseNotes(feed: string): Promise<ReleaseNotes[]> {
  const response = await fetch(new URL('release-notes.json', feed), {
    cache: 'no-store',
    redirect: 'error',
    signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
  })
  if (response.status === 404) return []
  if (!response.ok) throw new Error('Release notes unavailable')
  return catalogue.parse(await response.json()).entries
}

const readCatalogue = (connection: Connection): ReleaseNotes[] =>
  catalogue.safeParse(readSetting(connection, SETTING_KEYS.releaseNotes)).data?.entries ?? []

/** Keeps what was fetched, newest first; undefined when something else is known of a version already. */
function storeNotes(connection: Connection, fetched: readonly ReleaseNotes[]): ReleaseNotes[] | undefined {
  const known = new Map(readCatalogue(connection).map((entry) => [entry.version, entry]))
  for (const entry of fetched) {
    const stored = known.get(entry.version)
    if (stored && stableStringify(stored) !== stableStringify(entry)) return undefined
    known.set(entry.version, entry)
  }
  const all = [...known.values()].sort((one, other) => compareVersions(other.version, one.version))
  writeSetting(connection, SETTING_KEYS.releaseNotes, { schemaVersion: 1, entries: all })
  return all
}

/** The notes on all versions that one account has read of, fetched anew when they lack what is asked for. */
export class ReleaseNotesShelf {
  readonly #database: () => LocalDatabase
  readonly #fetch: () => Promise<ReleaseNotes[]>
  #refreshing: Promise<ReleaseNotes[]> | undefined

  constructor(database: () => LocalDatabase, fetchNotes: () => Promise<ReleaseNotes[]>) {
    this.#database = database
    this.#fetch = fetchNotes
  }

  #refresh(): Promise<ReleaseNotes[]> {
    this.#refreshing ??= this.#fetchAll().finally(() => (this.#refreshing = undefined))
    return this.#refreshing
  }

  async #fetchAll(): Promise<ReleaseNotes[]> {
    const fetched = await this.#fetch()
    const all = await this.#database().writeTransaction((db) => storeNotes(db, fetched))
    if (!all) throw new Error('Published release notes changed')
    return all
  }

  async load(
    { version, refresh = false }: { version?: string; refresh?: boolean },
    currentVersion: string,
  ): Promise<ReleaseNotes[]> {
    const select = (all: readonly ReleaseNotes[]) =>
      all.filter((entry) => version === undefined || entry.version === version)
    const stored = this.#database().read(readCatalogue)
    const selected = select(stored)
    const isCurrent = version !== undefined || stored.some((entry) => entry.version === currentVersion)
    if (selected.length > 0 && isCurrent && !refresh) return selected
    try {
      return select(await this.#refresh())
    } catch (error) {
      if (version === undefined && !refresh && selected.length > 0) return selected
      throw error
    }
  }

  /** The author has seen them. */
  async markRead(version: string): Promise<void> {
    const database = this.#database()
    if (!database.read(readCatalogue).some((entry) => entry.version === version))
      throw new Error('Release notes unavailable')
    await database.writeTransaction((db) =>
      readNotificationOf(db, `release-notes:${version}`, systemEnv.now()),
    )
  }
}
