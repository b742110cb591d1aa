/*
 * Builds the tool by which a model pages through the saved ranking charts. `run` reads the list,
 * filters it by language and query, sorts it with the interface language first and cuts out one
 * page. `chartView` then turns each chart of that page into plain metadata, and `entryView` does
 * the same for its books if any were asked for. Filtering and sorting come before the cut, so that
 * totals and offsets refer to the same order from call to call as long as the list stays the same.
 */
import { z } from 'zod'
import type { RankingChart, RankingEntry } from '../../../shared/research/index.ts'
import { comparableText, cutText, LANGUAGES } from '../../../shared/text/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { officialItem, ownItem, readArgumentsOf } from '../../research/index.ts'
import { warnErrorMetadata } from '../../runtime/index.ts'
import { defineTool } from '../../tools/index.ts'
import { readRankingsList } from '../catalogue/charts.ts'

/** Charts at once. With their books, one of them is all that a model gets whole. */
const MAX_CHARTS = 10
const MAX_ENTRIES = 20
const SYNOPSIS_CHARS = 120
const MAX_OWN_REPORTS = 3

export const listRankings = ({ database, interfaceLanguage }: ToolScope) =>
  defineTool({
    description:
      'List published platform rankings, from the same copy as the Rankings page, so that results still work offline. Filter by ranking name or platform, language, or books that already have an official analysis. Metadata only: with entriesPerRanking above 0, one ranking at a time comes with its first books. Pass the read of a report to read_research_report.',
    input: z.strictObject({
      query: z.string().max(300).default(''),
      language: z.enum(LANGUAGES).optional(),
      officialOnly: z.boolean().default(false),
      entriesPerRanking: z.int().max(MAX_ENTRIES).default(0),
      offset: z.int().min(0).default(0),
      limit: z.int().min(1).max(MAX_CHARTS).default(MAX_CHARTS),
    }),
    async run({ query, language, officialOnly, entriesPerRanking, offset, limit }) {
      // The cause of a failure goes to the log only. The model gets one fixed code and sentence,
      // whatever went wrong.
      const charts = await readRankingsList(database, officialOnly).catch((error: unknown) => {
        warnErrorMetadata('[web] A model could not list the charts', error)
        throw new DocumentError(
          'RANKINGS_UNAVAILABLE',
          'The rankings cannot be reached now: the author is offline or signed out.',
        )
      })
      // Trimmed so that a query of spaces acts like the default, which lets every chart through.
      const wanted = comparableText(query.trim())
      // Minus one sorts before any index in `LANGUAGES`, so the interface language leads and the
      // others follow in the order of that list.
      const rankOf = (chart: RankingChart) =>
        chart.language === interfaceLanguage ? -1 : LANGUAGES.indexOf(chart.language)
      // Name and platform are joined by a space, so a query may run from one into the other.
      // `filter` makes new arrays, so sorting in place leaves the list that was read untouched.
      const found = charts
        .filter((chart) => language === undefined || chart.language === language)
        .filter(({ name, platform }) => comparableText(`${name} ${platform}`).includes(wanted))
        .sort((one, other) => rankOf(one) - rankOf(other) || one.name.localeCompare(other.name))
      // With books the page is one chart and `limit` is ignored. Without them, 12 charts at offset
      // 0 and limit 10 end at 10, which becomes the next offset; from there the end is 20, and
      // null says that nothing follows.
      const end = offset + (entriesPerRanking > 0 ? 1 : limit)
      const hasMore = end < found.length
      return {
        items: found.slice(offset, end).map((chart) => chartView(chart, officialOnly, entriesPerRanking)),
        total: found.length,
        nextOffset: hasMore ? end : null,
        hasMore,
      }
    },
  })

/**
 * The counts are taken from `shown` before it is cut to `entriesPerRanking`, so they describe the
 * whole chart, less the books that `officialOnly` drops.
 */
function chartView(chart: RankingChart, officialOnly: boolean, entriesPerRanking: number) {
  const shown = chart.entries.filter(({ official }) => official || !officialOnly)
  return {
    name: chart.name,
    platform: chart.platform,
    language: chart.language,
    period: chart.period,
    capturedAt: chart.capturedAt,
    publishedAt: chart.publishedAt,
    freshness: chart.freshness,
    sourceUrl: chart.sourceUrl,
    entryCount: shown.length,
    officialEntryCount: shown.filter(({ official }) => official).length,
    ownReportEntryCount: shown.filter(({ reports }) => reports.length > 0).length,
    ...(entriesPerRanking > 0 && { entries: shown.slice(0, entriesPerRanking).map(entryView) }),
  }
}

/**
 * Spreading an empty string, null or false adds nothing, so a missing synopsis, analysis or report
 * leaves no key behind instead of an empty value.
 */
const entryView = ({ rank, title, author, category, synopsis, official, reports, url }: RankingEntry) => ({
  rank,
  title,
  author,
  category,
  ...(synopsis && { synopsis: cutText(synopsis, SYNOPSIS_CHARS) }),
  ...(official && {
    official: {
      reportLanguage: official.reportLanguage,
      researchFocus: official.researchFocus,
      read: readArgumentsOf(officialItem(official)),
    },
  }),
  ...(reports.length > 0 && {
    ownReports: reports
      .slice(0, MAX_OWN_REPORTS)
      .map((report) => ({ read: readArgumentsOf(ownItem(report)) })),
  }),
  url,
})
