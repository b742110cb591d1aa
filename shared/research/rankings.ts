import type { OfficialTemplateDetail, OfficialTemplateSummary } from '../templates/index.ts'
import type { Language } from '../text/index.ts'
import type { PersonalReport } from './library.ts'
import type { ReadingScope } from './reading-scope.ts'
import type { ResearchReport } from './report-requests.ts'
import type { ResearchReportSnapshot } from './snapshot.ts'

/** Which picture of a book is meant. A changed one has another revision. */
export interface BookCoverReference {
  assetId: string
  coverRevision: number
  width: number
  height: number
}

/** A book on which the program's service has a report, and a template made of that. */
export interface OfficialBook {
  bookId: string
  /** Of the report and its template together, and the template's own id. */
  pairId: string
  title: string
  author: string
  cover: BookCoverReference | null
  /** ISO 8601. */
  publishedAt: string
  reportLanguage: Language
  researchFocus: string
  genre: string | null
  tags: string[]
  scope: ReadingScope
  sourceUrl: string | null
  template: OfficialTemplateSummary
}

/** A report with the template made of it, as they were published together. */
export interface OfficialPair {
  book: OfficialBook
  snapshot: ResearchReportSnapshot
  template: OfficialTemplateDetail
}

/** How much is known of what the program's service has. */
export type DirectoryStatus =
  | 'available'
  /** Not all of it, or not as it is now. */
  | 'partial'
  /** The first answer is on its way. */
  | 'loading'
  | 'unavailable'
  /** Nobody is signed in, or only the author's own are wanted. */
  | 'notRequested'

export interface OfficialDirectory {
  books: OfficialBook[]
  status: DirectoryStatus
}

export interface RankingEntry {
  rank: number
  bookId: string
  title: string
  author: string
  synopsis: string
  category: string
  url: string
  cover: BookCoverReference | null
  official: OfficialBook | null
  /** The author's own on this book, the newest first. */
  reports: PersonalReport[]
}

/** A platform's list of leading books, as it was at one time. */
export interface RankingChart {
  id: string
  name: string
  /** An id; `platformNames` of the pages says how it is called. */
  platform: string
  language: Language
  sourceUrl: string
  snapshotId: string
  period: string
  /** ISO 8601, as the next. */
  capturedAt: string
  publishedAt: string
  freshness: 'fresh' | 'delayed'
  entries: RankingEntry[]
}

/** At most, in a chart and in a request for covers. */
export const RANKED_BOOKS = 50

export const LIBRARY_FILTERS = ['all', 'mine', 'official'] as const

export interface RankingsPreferences {
  /** Whose reports the author wants to see in the list of all. */
  libraryFilter: (typeof LIBRARY_FILTERS)[number]
}

export interface RankingRequests {
  rankingsList: { input: { officialOnly: boolean }; result: RankingChart[] }
  rankingsGet: { input: { chartId: string; snapshotId: string }; result: RankingChart }
  /** From a book's id to the address of its picture, or to null when it has none. A book whose picture could not be had is missing. */
  rankingsCovers: { input: { bookIds: string[] }; result: Record<string, string | null> }
  rankingsPreferencesGet: { input: void; result: RankingsPreferences }
  rankingsPreferencesUpdate: { input: Partial<RankingsPreferences>; result: RankingsPreferences }
}

export interface OfficialBookRequests {
  /** Keeps the report on this computer. */
  researchBooksOfficial: {
    input: { bookId: string; pairId: string }
    result: { book: OfficialBook; template: OfficialTemplateDetail; report: ResearchReport }
  }
}
