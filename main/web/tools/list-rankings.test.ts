/*
 * Runs the ranking list tool through a scripted conversation, against charts that the tests save
 * to the database themselves. `publish` stores a list, `list` calls the tool and hands back its
 * raw answer, and the assertions compare the two. The tools are loaded by name before each test
 * calls them. The last test saves nothing on purpose, so it gets the failure answer instead of a
 * page.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { OfficialBook, RankingChart, RankingEntry } from '../../../shared/research/index.ts'
import { insertResearchReport } from '../../research/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import { saveList } from '../catalogue/charts.ts'
import '../index.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
  await talk.call([{ name: 'load_tools', args: { toolNames: ['list_rankings', 'list_research'] } }])
})
afterEach(() => talk.end())

/**
 * `more` is spread last, so a test can replace any default, such as the empty synopsis.
 */
const bookOf = (rank: number, more: Partial<RankingEntry> = {}): RankingEntry => ({
  rank,
  bookId: `book-${rank}`,
  title: `Book ${rank}`,
  author: 'Ann',
  synopsis: '',
  category: 'Mystery',
  url: `https://harbour.example/${rank}`,
  cover: null,
  official: null,
  reports: [],
  ...more,
})
/**
 * The name doubles as the id, so each chart of a list gets its own name here. The cast covers the
 * fields that are left out, such as the times and the source.
 */
const chartOf = (name: string, language: RankingChart['language'], entries: RankingEntry[] = []) =>
  ({ id: name, snapshotId: 's', name, platform: 'harbour', language, period: 'now', entries }) as RankingChart
/**
 * The flag picks which list is saved. The tool reads by the same flag, so a test has to publish
 * with true before it asks for official books only.
 */
const publish = (charts: RankingChart[], officialOnly = false) =>
  talk.database.writeTransaction((db) => saveList(db, officialOnly, { charts, hasGaps: false }))
const list = async (args: object) => {
  const [page] = await talk.call([{ name: 'list_rankings', args }])
  return page as { items: (Record<string, unknown> & { entries: object[] })[] } & Record<string, unknown>
}

test('charts in the language of the author come first, ten at a time, and books only where they are asked for', async () => {
  // Two digits keep the order of the names equal to that of the numbers, as the tool sorts charts
  // of one language by name.
  const names = Array.from({ length: 11 }, (_, index) => `Chart ${String(index).padStart(2, '0')}`)
  await publish([...names.map((name) => chartOf(name, 'ja-JP')), chartOf('Most read', 'en-US', [bookOf(1)])])
  const first = await list({})
  expect(first.items.map(({ name }) => name)).toEqual(['Most read', ...names.slice(0, 9)])
  expect(first.items[0]).toMatchObject({ entryCount: 1, officialEntryCount: 0 })
  expect(first.items[0]).not.toHaveProperty('entries')
  expect(first).toMatchObject({ total: 12, nextOffset: 10, hasMore: true })
  // An offset equal to the total is no error: the slice is empty, and the end of 22 lies beyond
  // 12, so no next offset is given.
  expect(await list({ offset: 12 })).toEqual({ items: [], total: 12, nextOffset: null, hasMore: false })
  expect(await list({ query: 'CHART 03', language: 'ja-JP' })).toMatchObject({ total: 1 })
  // Asking for books narrows the page to one chart whatever the limit, so the next offset is 1 and
  // not 10.
  expect(await list({ entriesPerRanking: 5 })).toMatchObject({
    items: [{ name: 'Most read' }],
    nextOffset: 1,
  })
})

test('what has been written about a book comes with what reads it', async () => {
  await talk.database.writeTransaction((db) => {
    db.prepare(
      `INSERT INTO deconstruction_tasks
         (id, create_intent_id, request_hash, config_json, config_hash, status, phase, queue_order, created_at, updated_at)
       VALUES ('t', 't', '', '{}', '', 'completed', 'report', 0, 0, 0)`,
    ).run()
    // Title, author and language are what this report shares with the second book below; it is
    // given no id of a book or chart.
    const about = {
      title: 'Why it holds',
      bookTitle: 'Book 2',
      bookAuthor: 'Ann',
      language: 'en-US',
    } as const
    insertResearchReport(db, { taskId: 't', ...about, snapshot: { version: 4 } as never, requestHash: '' })
  })
  const official = {
    pairId: 'pair',
    title: 'Book 3',
    author: 'Ann',
    reportLanguage: 'en-US',
    researchFocus: 'the sea',
    publishedAt: '2026-12-01T00:00:00Z',
    tags: [],
  } as unknown as OfficialBook
  const books = [bookOf(1, { synopsis: '海'.repeat(300) }), bookOf(2), bookOf(3, { official })]
  await publish([chartOf('Most read', 'en-US', books)])
  const [chart] = (await list({ entriesPerRanking: 20 })).items
  expect(chart).toMatchObject({ entryCount: 3, officialEntryCount: 1, ownReportEntryCount: 1 })
  const [found] = await talk.call([{ name: 'list_research', args: { origin: 'local' } }])
  const { items } = found as { items: { read: object }[] }
  // The array must have exactly three entries, but each needs only the fields named here. The 300
  // characters of the first synopsis come back as 120.
  expect(chart!.entries).toMatchObject([
    { synopsis: '海'.repeat(120) },
    { ownReports: [{ read: items[0]!.read }] },
    { official: { researchFocus: 'the sea', read: { name: 'Book 3', origin: 'official' } } },
  ])
  // The id of the official pair stays inside; the model gets only the arguments for reading the
  // report.
  expect(JSON.stringify(chart)).not.toContain('pair')

  // The saved chart still holds all three books, so the count of 1 below shows that the tool
  // itself drops those without an official analysis.
  await publish([chartOf('Most read', 'en-US', books)], true)
  const only = await list({ officialOnly: true, entriesPerRanking: 20 })
  expect(only.items[0]).toMatchObject({ entryCount: 1, entries: [{ title: 'Book 3' }] })
})

test('without any charts the model hears why', async () => {
  expect(await list({})).toMatchObject({ code: 'RANKINGS_UNAVAILABLE' })
})
