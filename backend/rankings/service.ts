/*
 * Answers requests for charts, for official reports and designs, and for book covers. Each handler
 * first calls `callerOf`, so that someone who is signed out is refused before any work is done.
 * Charts are read from the catalogue for each request and then completed by `showChart`, which
 * adds picture addresses and matching official books. The official data comes from a module that
 * is loaded at the first need and stays loaded.
 */
import { Code, ConnectError, type ConnectRouter, type HandlerContext } from '@connectrpc/connect'
import { type OfficialBookMessage, type PublishedRankingMessage, RankingsService } from '../../proto/index.ts'
import { readCharts } from './charts.ts'
import { withAddress } from './covers.ts'

const PAGE_SIZE = 100
const MAX_COVERS = 50

interface RankingsParts {
  /** The folder with charts and pictures, if there is one. */
  catalogue: string | undefined
  /** Where pictures are served. */
  coversOrigin: string
  /**
   * Called for its refusal alone: it throws for a caller who isn't signed in, and what it returns
   * goes unused here.
   */
  callerOf: (context: HandlerContext) => string
}

/** Nobody needs them before rankings or the library are opened, so the start doesn't wait for them. */
const official = () => import('./official.ts')

async function officialBooks(): Promise<OfficialBookMessage[]> {
  const { officialPairs } = await official()
  return officialPairs.flatMap(({ summary }) => summary ?? [])
}

/** What the program's maker publishes of books. */
export function serveRankings(
  router: ConnectRouter,
  { catalogue, coversOrigin, callerOf }: RankingsParts,
): void {
  function showChart(
    { chart, snapshot }: PublishedRankingMessage,
    books: readonly OfficialBookMessage[],
  ): PublishedRankingMessage {
    // Entries are changed in place. That holds only because `readCharts` makes new messages for
    // each request; charts kept between requests would carry the changes along.
    for (const entry of snapshot?.batch?.entries ?? []) {
      entry.cover = withAddress(entry.cover, coversOrigin)
      // For a chart in `en-US` and editions in `zh-CN` and `en-US`, the second is taken; for a
      // chart in a language that neither has, the first. A book without editions gets undefined.
      const editions = books.filter(({ bookId }) => bookId === entry.bookId)
      // Readers of the book read its language, and rather another one than nothing.
      entry.official =
        editions.find(({ reportLanguage }) => reportLanguage === chart?.language) ?? editions[0]
    }
    return { chart, snapshot } as PublishedRankingMessage
  }

  router.service(RankingsService, {
    async listPublishedRankings({ officialOnly }, context) {
      callerOf(context)
      const books = await officialBooks()
      const charts = readCharts(catalogue).map((chart) => showChart(chart, books))
      // Has to run on the result of `showChart`, which is what sets `official` on the entries.
      const isWanted = ({ snapshot }: PublishedRankingMessage) =>
        !officialOnly || snapshot?.batch?.entries.some(({ official }) => official)
      return { charts: charts.filter(isWanted) }
    },
    async getPublishedRanking({ chartId, snapshotId }, context) {
      callerOf(context)
      const found = readCharts(catalogue).find(
        ({ chart, snapshot }) => chart?.id === chartId && snapshot?.id === snapshotId,
      )
      if (!found) throw new ConnectError('there is no such snapshot', Code.NotFound)
      return { chart: showChart(found, await officialBooks()) }
    },

    async listOfficialBooks({ cursor }, context) {
      callerOf(context)
      const books = await officialBooks()
      const start = Number(cursor)
      // The cursor is an offset written as text. With 250 books, cursor 100 gives those at 100 to
      // 199 and the next cursor 200; that one gives the last 50, and as 300 is not below 250, no
      // further cursor follows.
      const end = start + PAGE_SIZE
      return {
        books: books.slice(start, end),
        nextCursor: end < books.length ? String(end) : '',
      }
    },
    async getPublishedOfficialPair({ bookId, pairId }, context) {
      callerOf(context)
      const { officialPairs } = await official()
      const pair = officialPairs.find(
        ({ summary }) => summary?.bookId === bookId && summary.pairId === pairId,
      )
      if (!pair) throw new ConnectError('there is no such report', Code.NotFound)
      return { pair }
    },

    async listOfficialDesigns(_request, context) {
      callerOf(context)
      const { officialDesigns } = await official()
      return { designs: [...officialDesigns] }
    },

    getBookCovers({ bookIds }, context) {
      callerOf(context)
      // Fifty ids still pass, and 51 are refused before any chart is read.
      if (bookIds.length > MAX_COVERS) throw new ConnectError('too many books', Code.InvalidArgument)
      const ranked = readCharts(catalogue).flatMap(({ snapshot }) => snapshot?.batch?.entries ?? [])
      // A book in several charts is taken from the first one by file name.
      const coverOf = (id: string) => ranked.find(({ bookId }) => bookId === id)?.cover
      // Every id that was asked for gets an item, in the order asked; where no cover is known, the
      // item has none.
      return {
        bookCovers: bookIds.map((bookId) => ({
          bookId,
          cover: withAddress(coverOf(bookId), coversOrigin),
        })),
      }
    },
  })
}
