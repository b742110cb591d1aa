/*
 * Turns the name, origin and filter that a model gives into exactly one report, or into an error
 * that lists candidates. chooseItem looks among the reports on this computer first and goes to the
 * official directory only if none there is called so, or if an official one is asked for.
 * chooseReport settles the local case, where reports named by the author's message come before
 * others. Both sources are brought into the form of ReportItem, from which readArgumentsOf makes
 * arguments that lead back to the same edition.
 */
import type { DirectoryStatus, OfficialBook, PersonalReport } from '../../../shared/research/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readRunTurnContext } from '../../assistant/record/index.ts'
import type { Connection, LocalDatabase } from '../../runtime/index.ts'
import { researchPorts } from '../ports.ts'
import { listOfficialEditions } from '../reports/official.ts'
import { readKeptReports, readPersonalReports } from '../reports/reports.ts'

// The reports that a model can name: the author's own, and official ones.

interface ReportName {
  name: string
  origin?: 'local' | 'official'
  filter?: {
    author?: string
    bookTitle?: string
    language?: Language
    createdAt?: number
    publishedAt?: string
  }
}

/** A report that the assistant can read. */
export type ReportItem = {
  title: string
  bookTitle: string
  author: string
  language: Language
  tags: string[]
} & (
  | { origin: 'local'; id: string; createdAt: number }
  /** Also kept on this computer, once somebody has opened it. */
  | { origin: 'official'; id: string; publishedAt: string; bookId: string; localId?: string }
)

/**
 * The item goes by its local id. chooseItem also uses this for a kept official report that the
 * message points at, which then counts as local.
 */
export const ownItem = ({
  id,
  title,
  bookTitle,
  bookAuthor,
  language,
  tags,
  createdAt,
}: PersonalReport): ReportItem => ({
  origin: 'local',
  id,
  title,
  bookTitle,
  author: bookAuthor,
  language,
  tags,
  createdAt,
})

export const officialItem = (
  { pairId, bookId, title, author, reportLanguage, tags, publishedAt }: OfficialBook,
  localId?: string,
): ReportItem => ({
  origin: 'official',
  id: pairId,
  title,
  bookTitle: title,
  author,
  language: reportLanguage,
  tags,
  publishedAt,
  bookId,
  localId,
})

/**
 * Both origins come out in milliseconds, so that one list can be sorted by them.
 */
export const timeOf = (item: ReportItem): number =>
  item.origin === 'local' ? item.createdAt : Date.parse(item.publishedAt)

/** Its id on this computer, where an official one may never have been opened. */
export const localIdOf = (item: ReportItem): string | undefined =>
  item.origin === 'local' ? item.id : item.localId

/** What a model passes on to read one of several reports. */
export function readArgumentsOf(item: ReportItem) {
  const { origin: from, title: name, author, bookTitle, language } = item
  // Each origin has its own date field: a filter with createdAt can't match an official item, nor
  // publishedAt a local one.
  const edition = item.origin === 'local' ? { createdAt: item.createdAt } : { publishedAt: item.publishedAt }
  return { name, origin: from, filter: { author, bookTitle, language, ...edition } }
}

export async function listOfficial(
  database: LocalDatabase,
): Promise<{ items: ReportItem[]; status: DirectoryStatus }> {
  const { books, status } = await researchPorts.listOfficialBooks(database)
  // Joins the directory with what is stored here, which is where an official item gets its
  // localId.
  const editions = database.read((connection) => listOfficialEditions(connection, books))
  return { items: editions.map(({ book, reportId }) => officialItem(book, reportId)), status }
}

export async function chooseItem(scope: ToolScope, given: ReportName): Promise<ReportItem> {
  const { database } = scope
  const { name, origin: from, filter = {} } = given
  if (from !== 'official') {
    // A title is enough here; the filter is not looked at yet. A local report of that name whose
    // filter doesn't fit thus ends in an error with candidates, and not in an official report of
    // the same name.
    const isHere = database.read(
      (connection) =>
        readPersonalReports(connection).some(({ title }) => isCalled(title, name)) ||
        listPointedAt(connection, scope, name).length > 0,
    )
    if (from === 'local' || isHere)
      return ownItem(database.read((connection) => chooseReport(connection, scope, given)))
  }
  const { items, status } = await listOfficial(database)
  // Official titles must match in full; the shorter form without the time works only for stored
  // reports.
  const called = items.filter(({ title }) => title === name)
  const matching = called.filter((item) => {
    const { filter: edition } = readArgumentsOf(item)
    return Object.entries(filter).every(([field, value]) => edition[field as keyof typeof edition] === value)
  })
  const [only] = matching
  // In an incomplete directory a single match may have a twin that is not listed, so it is
  // accepted only if this computer already has it.
  if (only && matching.length === 1 && (status === 'available' || localIdOf(only) !== undefined)) return only
  if (status !== 'available')
    throw new DocumentError(
      'DIRECTORY_UNAVAILABLE',
      'The official directory is incomplete. Retry when available; no edition was selected.',
    )
  throw undecided(called)
}

/**
 * Shows at most ten, chosen by name alone, so that the model sees which part of its filter was
 * wrong.
 */
const undecided = (called: readonly ReportItem[]) =>
  new DocumentError('CHOOSE_REPORT', 'Choose one exact title, origin and edition filter from the catalog.', {
    modelView: { candidates: called.slice(0, 10).map(readArgumentsOf) },
  })

/**
 * The one of that name at which the message points. Else one of the author's own, by its whole title, or without the time in
 * it as long as that means one report; where none is called so, an official one that they have opened.
 */
export function chooseReport(
  connection: Connection,
  scope: ToolScope,
  { name, origin: from, filter = {} }: ReportName,
): PersonalReport {
  const fits = (report: PersonalReport) =>
    (filter.author === undefined || filter.author === report.bookAuthor) &&
    (filter.bookTitle === undefined || filter.bookTitle === report.bookTitle) &&
    (filter.language === undefined || filter.language === report.language) &&
    (filter.createdAt === undefined || filter.createdAt === report.createdAt)
  const isMeant = ({ title }: PersonalReport) => isCalled(title, name)
  // A stated origin switches this off, and the message then has no say in the choice.
  const pointedAt = from === undefined ? listPointedAt(connection, scope, name) : []
  const own = from === 'official' ? [] : readPersonalReports(connection).filter(isMeant)
  // The first group with a report of that name wins, before the filter is applied. If the one
  // pointed at fails the filter, the author's other reports are not tried in its place.
  const called =
    [pointedAt, own].find(({ length }) => length > 0) ?? readKeptReports(connection).filter(isMeant)
  const exact = called.filter((report) => report.title === name && fits(report))
  // A full title beats a shortened one: given "Notes", a report called just that wins over "Notes
  // · 12:30". Two reports that both merely begin so stay undecided until createdAt separates them.
  const matching = exact.length > 0 ? exact : called.filter(fits)
  if (matching.length === 1) return matching[0]!
  throw undecided(called.map(ownItem))
}

function listPointedAt(connection: Connection, scope: ToolScope, name: string): PersonalReport[] {
  const ids = reportsPointedAt(connection, scope)
  if (ids.length === 0) return []
  // The message can point at an official report that has been opened as well as at the author's
  // own, so both lists are searched.
  return [...readPersonalReports(connection), ...readKeptReports(connection)].filter(
    ({ id, title }) => ids.includes(id) && isCalled(title, name),
  )
}

/** The reports that the author's message names. */
export const reportsPointedAt = (connection: Connection, { runId }: ToolScope): string[] =>
  ((runId && readRunTurnContext(connection, runId)?.references) || []).flatMap((reference) =>
    reference.type === 'research_report' ? reference.reportId : [],
  )

/**
 * The separator belongs to the test: "Notes" finds "Notes · 12:30" but not "Notes 2".
 */
const isCalled = (title: string, name: string) => title === name || title.startsWith(`${name} · `)
