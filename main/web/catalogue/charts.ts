import { z } from 'zod'
import type { PublishedRankingMessage } from '../../../proto/index.ts'
import {
  type PersonalReport,
  RANKED_BOOKS,
  type RankingChart,
  type RankingEntry,
  researchBookIdentity,
} from '../../../shared/research/index.ts'
import { LANGUAGES } from '../../../shared/text/index.ts'
import { readPersonalReports } from '../../research/index.ts'
import {
  type Connection,
  deleteSettings,
  type LocalDatabase,
  SETTING_KEYS,
  statement,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { readCachedCatalogue, readCachedEdition, storeCatalogue, storedCatalogue } from './cached.ts'
import { askCatalogue } from './client.ts'
import { bookAddress, mapCover, mapOfficialBook, publishedTime } from './official-book.ts'

const entrySchema = z.object({
  rank: z.int().min(1).max(RANKED_BOOKS),
  bookId: z.uuid(),
  title: z.string(),
  author: z.string(),
  synopsis: z.string(),
  category: z.string(),
  url: bookAddress,
})

/** As it stands in addresses of pages, too. */
const chartId = z.string().regex(/^[a-z0-9-]{1,60}$/)

const chartSchema = z.object({
  id: chartId,
  name: z.string(),
  platform: z.string(),
  language: z.enum(LANGUAGES),
  sourceUrl: bookAddress,
  snapshotId: z.uuid(),
  period: z.string(),
  capturedAt: publishedTime,
  publishedAt: publishedTime,
  freshness: z.enum(['fresh', 'delayed']),
})

/** Throws on whatever is not as it should be. */
export function mapRanking({ chart, snapshot }: PublishedRankingMessage): RankingChart {
  const { batch } = snapshot ?? {}
  if (!chart || !snapshot || !batch) throw new Error('Invalid ranking response')
  const entries = batch.entries.map((entry): RankingEntry => ({
    ...entrySchema.parse(entry),
    cover: mapCover(entry.cover),
    official: entry.official ? mapOfficialBook(entry.official) : null,
    reports: [],
  }))
  const isRising = entries.every(({ rank }, index) => index === 0 || rank > entries[index - 1]!.rank)
  if (!isRising || new Set(entries.map(({ bookId }) => bookId)).size < entries.length)
    throw new Error('Invalid ranking entries')
  const { period, capturedAt } = batch
  const { publishedAt, freshness, id: snapshotId } = snapshot
  const about = { ...chart, sourceUrl: chart.url, snapshotId, period, capturedAt, publishedAt, freshness }
  return { ...chartSchema.parse(about), entries }
}

interface ChartList {
  charts: RankingChart[]
  /** Some could not be read. */
  hasGaps: boolean
}

/** One that is not as it should be keeps no other away. */
async function fetchRankings(officialOnly: boolean): Promise<ChartList> {
  const { charts } = await askCatalogue((catalogue, options) =>
    catalogue.listPublishedRankings({ officialOnly }, options),
  )
  const readable = charts.flatMap((message) => {
    try {
      return [mapRanking(message)]
    } catch (error) {
      const ids = { chart: message.chart?.id, snapshot: message.snapshot?.id }
      warnErrorMetadata('[web] A published chart is left out', error, { ids })
      return []
    }
  })
  // Kept as a list without charts, it would say for hours that there are none.
  if (charts.length > 0 && readable.length === 0) throw new Error('No published chart can be read.')
  return { charts: readable, hasGaps: readable.length < charts.length }
}

/** One snapshot of a chart, which is whole or none. */
export async function getRanking(id: string, snapshotId: string): Promise<RankingChart> {
  const { chart } = await askCatalogue((catalogue, options) =>
    catalogue.getPublishedRanking({ chartId: id, snapshotId }, options),
  )
  if (!chart) throw new Error('Invalid ranking response')
  const ranking = mapRanking(chart)
  if (ranking.entries.length < RANKED_BOOKS || ranking.id !== id || ranking.snapshotId !== snapshotId)
    throw new Error('Invalid ranking snapshot')
  return ranking
}

const CHART = 'chart.'
const chartKey = (id: string, snapshotId: string) => `${CHART}${id}.${snapshotId}`
const listKey = (officialOnly: boolean) => (officialOnly ? 'charts.official' : 'charts.all')

/** In a stored list, what could not be read. */
const GAP = ''

/** A list holds the keys of its charts, so that two lists, and whoever opens a single chart, share what is stored. */
function findList(connection: Connection, officialOnly: boolean) {
  const list = storedCatalogue<string[]>(connection, listKey(officialOnly), (keys) => keys.includes(GAP))
  if (!list) return undefined
  const keys = list.value.filter((key) => key !== GAP)
  const charts = keys.flatMap((key) => storedCatalogue<RankingChart>(connection, key)?.value ?? [])
  if (charts.length < keys.length) return undefined
  return { value: { charts, hasGaps: keys.length < list.value.length }, isFresh: list.isFresh }
}

/** Snapshots that no list names any more go: there is a new one of each chart every few days. */
export function saveList(
  connection: Connection,
  officialOnly: boolean,
  { charts, hasGaps }: ChartList,
): void {
  const keys = charts.map((chart) => chartKey(chart.id, chart.snapshotId))
  charts.forEach((chart, index) => storeCatalogue(connection, keys[index]!, chart))
  storeCatalogue(connection, listKey(officialOnly), hasGaps ? [...keys, GAP] : keys)
  const others = storedCatalogue<string[]>(connection, listKey(!officialOnly))?.value ?? []
  const named = new Set([...keys, ...others].map((key) => SETTING_KEYS.cataloguePrefix + key))
  deleteSettings(connection, SETTING_KEYS.cataloguePrefix + CHART, (key) => named.has(key))
}

/** The published charts, with the author's own reports on their books. */
export async function readRankingsList(
  database: LocalDatabase,
  officialOnly = false,
): Promise<RankingChart[]> {
  const { charts } = await readCachedCatalogue({
    database,
    key: listKey(officialOnly),
    fetch: () => fetchRankings(officialOnly),
    save: (connection, fetched) => saveList(connection, officialOnly, fetched),
    find: (connection) => findList(connection, officialOnly),
  })
  return database.read((connection) => attachPersonalReports(connection, charts))
}

export async function readRanking(
  database: LocalDatabase,
  id: string,
  snapshotId: string,
): Promise<RankingChart> {
  const chart = await readCachedEdition({
    database,
    key: chartKey(id, snapshotId),
    fetch: () => getRanking(id, snapshotId),
  })
  return database.read((connection) => attachPersonalReports(connection, [chart])[0]!)
}

interface OwnReports {
  reports: PersonalReport[]
  /** By the book that they were matched to, and by its title and author. */
  byBook: Map<string, PersonalReport[]>
  writes: unknown
}

const ownReports = new WeakMap<Connection, OwnReports>()

/** Read anew only after a write: all writes of an account go through this connection. */
function findOwnReports(connection: Connection): OwnReports {
  const writes = statement(connection, 'SELECT total_changes()').pluck().get()
  const known = ownReports.get(connection)
  if (known && known.writes === writes) return known
  const reports = readPersonalReports(connection)
  const byBook = new Map<string, PersonalReport[]>()
  for (const report of reports) {
    for (const key of [report.bookId, researchBookIdentity(report.bookTitle, report.bookAuthor)])
      if (key !== null) byBook.set(key, [...(byBook.get(key) ?? []), report])
  }
  const found = { reports, byBook, writes }
  ownReports.set(connection, found)
  return found
}

/** Of the books of a snapshot, which never change. */
const identities = new Map<string, string[]>()
const MAX_SNAPSHOTS = 200

function identitiesOf({ snapshotId, entries }: RankingChart): string[] {
  const known = identities.get(snapshotId)
  if (known) return known
  if (identities.size >= MAX_SNAPSHOTS) identities.clear()
  const found = entries.map(({ title, author }) => researchBookIdentity(title, author))
  identities.set(snapshotId, found)
  return found
}

export function attachPersonalReports(connection: Connection, charts: RankingChart[]): RankingChart[] {
  const { reports, byBook } = findOwnReports(connection)
  if (reports.length === 0) return charts
  const withReports = (entry: RankingEntry, identity: string): RankingEntry => {
    const ofBook = byBook.get(entry.bookId)
    const ofOfficialBook = entry.official ? byBook.get(entry.official.bookId) : undefined
    const ofName = byBook.get(identity)
    if (!ofBook && !ofOfficialBook && !ofName) return entry
    const found = new Set([...(ofBook ?? []), ...(ofOfficialBook ?? []), ...(ofName ?? [])])
    // In their order, the newest first.
    return { ...entry, reports: found.size > 1 ? reports.filter((report) => found.has(report)) : [...found] }
  }
  return charts.map((chart) => {
    const names = identitiesOf(chart)
    return { ...chart, entries: chart.entries.map((entry, place) => withReports(entry, names[place]!)) }
  })
}
