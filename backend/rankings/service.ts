import { Code, ConnectError, type ConnectRouter, type HandlerContext } from '@connectrpc/connect'
import {
  type OfficialBookMessage,
  type OfficialDesignMessage,
  type OfficialPairMessage,
  type PublishedRankingMessage,
  RankingsService,
} from '../../proto/index.ts'
import { readCharts } from './charts.ts'
import { withAddress } from './covers.ts'

const PAGE_SIZE = 100
const MAX_COVERS = 50

interface RankingsParts {
  /** The folder with charts and pictures, if there is one. */
  catalogue: string | undefined
  officialPairs: readonly OfficialPairMessage[]
  officialDesigns: readonly OfficialDesignMessage[]
  /** Where pictures are served. */
  coversOrigin: string
  callerOf: (context: HandlerContext) => string
}

/** What the program's maker publishes of books. */
export function serveRankings(
  router: ConnectRouter,
  { catalogue, officialPairs, officialDesigns, coversOrigin, callerOf }: RankingsParts,
): void {
  const officialBooks = officialPairs.flatMap(({ summary }) => summary ?? [])
  const showBook = (book: OfficialBookMessage) => ({
    ...book,
    cover: withAddress(book.cover, coversOrigin),
  })

  function showChart({ chart, snapshot }: PublishedRankingMessage): PublishedRankingMessage {
    for (const entry of snapshot?.batch?.entries ?? []) {
      entry.cover = withAddress(entry.cover, coversOrigin)
      const editions = officialBooks.filter(({ bookId }) => bookId === entry.bookId)
      // Readers of the book read its language, and rather another one than nothing.
      const official =
        editions.find(({ reportLanguage }) => reportLanguage === chart?.language) ?? editions[0]
      entry.official = official && showBook(official)
    }
    return { chart, snapshot } as PublishedRankingMessage
  }

  router.service(RankingsService, {
    listPublishedRankings({ officialOnly }, context) {
      callerOf(context)
      const charts = readCharts(catalogue).map(showChart)
      const isWanted = ({ snapshot }: PublishedRankingMessage) =>
        !officialOnly || snapshot?.batch?.entries.some(({ official }) => official)
      return { charts: charts.filter(isWanted) }
    },
    getPublishedRanking({ chartId, snapshotId }, context) {
      callerOf(context)
      const found = readCharts(catalogue).find(
        ({ chart, snapshot }) => chart?.id === chartId && snapshot?.id === snapshotId,
      )
      if (!found) throw new ConnectError('there is no such snapshot', Code.NotFound)
      return { chart: showChart(found) }
    },

    listOfficialBooks({ cursor }, context) {
      callerOf(context)
      const start = Number(cursor)
      const end = start + PAGE_SIZE
      return {
        books: officialBooks.slice(start, end).map(showBook),
        nextCursor: end < officialBooks.length ? String(end) : '',
      }
    },
    getPublishedOfficialPair({ bookId, pairId }, context) {
      callerOf(context)
      const pair = officialPairs.find(
        ({ summary }) => summary?.bookId === bookId && summary.pairId === pairId,
      )
      if (!pair?.summary) throw new ConnectError('there is no such report', Code.NotFound)
      return { pair: { ...pair, summary: showBook(pair.summary) } }
    },

    listOfficialDesigns(_request, context) {
      callerOf(context)
      return { designs: [...officialDesigns] }
    },

    getBookCovers({ bookIds }, context) {
      callerOf(context)
      if (bookIds.length > MAX_COVERS) throw new ConnectError('too many books', Code.InvalidArgument)
      const ranked = readCharts(catalogue).flatMap(({ snapshot }) => snapshot?.batch?.entries ?? [])
      const coverOf = (id: string) => [...ranked, ...officialBooks].find(({ bookId }) => bookId === id)?.cover
      return {
        bookCovers: bookIds.map((bookId) => ({
          bookId,
          cover: withAddress(coverOf(bookId), coversOrigin),
        })),
      }
    },
  })
}
