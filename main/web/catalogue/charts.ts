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

/** One that is not as it should be keeps no other away. */
async function fetchRankings(officialOnly: boolean): Promise<RankingChart[]> {
  const { charts } = await askCatalogue((catalogue, options) =>
    catalogue.listPublishedRankings({ officialOnly }, options),
  )
  return charts.flatMap((message) => {
    try {
      return [mapRanking(message)]
    } catch (error) {
      const ids = { chart: message.chart?.id, snapshot: message.snapshot?.id }
      warnErrorMetadata('[web] A published chart is left out', error, { ids })
      return []
    }
  })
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

/** A list holds the keys of its charts, so that two lists, and whoever opens a single chart, share what is stored. */
function findList(connection: Connection, officialOnly: boolean) {
  const list = storedCatalogue<string[]>(connection, listKey(officialOnly))
  if (!list) return undefined
  const value = list.value.flatMap((key) => storedCatalogue<RankingChart>(connection, key)?.value ?? [])
  return value.length === list.value.length ? { value, isFresh: list.isFresh } : undefined
}

/** Snapshots that no list names any more go: there is a new one of each chart every few days. */
export function saveList(connection: Connection, officialOnly: boolean, charts: RankingChart[]): void {
  const keys = charts.map((chart) => chartKey(chart.id, chart.snapshotId))
  charts.forEach((chart, index) => storeCatalogue(connection, keys[index]!, chart))
  storeCatalogue(connection, listKey(officialOnly), keys)
  const others = storedCatalogue<string[]>(connection, listKey(!officialOnly))?.value ?? []
  const named = new Set([...keys, ...others].map((key) => SETTING_KEYS.cataloguePrefix + key))
  deleteSettings(connection, SETTING_KEYS.cataloguePrefix + CHART, (key) => named.has(key))
}

/** The published charts, with the author's own reports on their books. */
export async function readRankingsList(
  database: LocalDatabase,
  officialOnly = false,
  port = fetchRankings,
): Promise<RankingChart[]> {
  const charts = await readCachedCatalogue({
    database,
    key: listKey(officialOnly),
    fetch: () => port(officialOnly),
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

/** Of the books of a snapshot, or of a report. Neither ever changes, and both are looked at each time that charts are opened. */
const identities = new Map<string, string[]>()
const MAX_IDENTITIES = 2000

function identitiesOf(id: string, books: readonly { title: string; author: string }[]): string[] {
  const known = identities.get(id)
  if (known) return known
  if (identities.size >= MAX_IDENTITIES) identities.clear()
  const found = books.map(({ title, author }) => researchBookIdentity(title, author))
  identities.set(id, found)
  return found
}

/** Finds reports by the book that they were matched to, and by its title and author. */
export function attachPersonalReports(connection: Connection, charts: RankingChart[]): RankingChart[] {
  const reports = readPersonalReports(connection)
  if (reports.length === 0) return charts
  const known = new Map<string, PersonalReport[]>()
  for (const report of reports) {
    const { id, bookId, bookTitle: title, bookAuthor: author } = report
    for (const key of [...identitiesOf(id, [{ title, author }]), ...(bookId ? [bookId] : [])]) {
      const others = known.get(key)
      if (others) others.push(report)
      else known.set(key, [report])
    }
  }
  const withReports = (entry: RankingEntry, identity: string): RankingEntry => {
    const byBook = known.get(entry.bookId)
    const byOfficialBook = entry.official ? known.get(entry.official.bookId) : undefined
    const byName = known.get(identity)
    if (!byBook && !byOfficialBook && !byName) return entry
    const found = new Set([...(byBook ?? []), ...(byOfficialBook ?? []), ...(byName ?? [])])
    // In their order, the newest first.
    return { ...entry, reports: found.size > 1 ? reports.filter((report) => found.has(report)) : [...found] }
  }
  return charts.map((chart) => {
    const names = identitiesOf(chart.snapshotId, chart.entries)
    return { ...chart, entries: chart.entries.map((entry, place) => withReports(entry, names[place]!)) }
  })
}
