// What charts and published reports cost whoever has written many reports of their own.

import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { askAsPage } from '../../../main/ipc/ask-as-page.ts'
import { insertResearchReport, researchSubsystem } from '../../../main/research/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  localDataPaths,
  SETTING_KEYS,
} from '../../../main/runtime/index.ts'
import { openAccountServices } from '../../../main/shell/index.ts'
import { storeCatalogue } from '../../../main/web/catalogue/cached.ts'
import { readRankingsList, saveList } from '../../../main/web/catalogue/charts.ts'
import type { OfficialBook, RankingChart, ResearchReportSnapshot } from '../../../shared/research/index.ts'
import { type Line, median, timeOf } from '../figures.mjs'

const CHARTS = 30
const REPORTS = 200
const OFFICIAL_BOOKS = 500
const ROUNDS = 60

export async function run(): Promise<Line[]> {
  // The folder, the profile and the account come before the services, since the path of the auth
  // file is asked for while these are being opened. The databases that are compared are in memory
  // and not in this folder.
  const folder = mkdtempSync(join(tmpdir(), 'bench-rankings-'))
  const sockets = new Set<Socket>()
  // It takes every call, and says nothing.
  const silent = createServer((socket) => sockets.add(socket))
  // Port 0 lets the system choose a free one. It is known only once the server listens, which is
  // why this is awaited before `address()` is read below.
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve))
  configureDataProfile(false, folder)
  accountRuntime.select('lin')
  openAccountServices({
    host: {
      secrets: {
        opened: Promise.resolve(),
        keptIn: 'file',
        encrypt: (text) => Buffer.from(text),
        decrypt: (bytes) => Buffer.from(bytes).toString(),
      },
      openOutside: async () => {},
      registerLinkScheme: async () => {},
      locale: 'en-US',
      windows: [],
    },
    authFilePath: localDataPaths().authFilePath,
    isPackaged: false,
    environment: { LARKSPINDLE_GRPC_URL: `http://127.0.0.1:${(silent.address() as { port: number }).port}` },
  })
  try {
    return [
      {
        name: `charts opened again, with ${REPORTS} reports of one's own / with none`,
        ratio: await compareCharts(),
        target: 1.2,
      },
      {
        name: "one's own reports in the library, while the backend is silent / answers",
        ratio: await compareLibraries(),
        target: 1.2,
      },
    ]
  } finally {
    // `close` takes no new connections but leaves the open ones alone. As the server never
    // answers, they are cut here, or they could keep the process alive.
    for (const socket of sockets) socket.destroy()
    silent.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

/**
 * Both databases get the same 30 charts with 50 books each, and differ only in the 200 reports.
 * What the ratio shows above 1 is the price of matching reports to charts.
 */
async function compareCharts(): Promise<number> {
  const many = await openWithReports(REPORTS)
  const none = await openWithReports(0)
  const charts = Array.from({ length: CHARTS }, (_, index) => chartOf(index))
  for (const database of [many, none])
    await database.writeTransaction((db) => saveList(db, false, { charts, hasGaps: false }))
  return compare(
    () => readRankingsList(many),
    () => readRankingsList(none),
  )
}

/** Where the backend answers, its books have been read just now; where it doesn't, they are asked for each time. */
async function compareLibraries(): Promise<number> {
  // Two databases with the same reports and the same 500 books. The age of the stored directory is
  // their only difference.
  const silent = await openWithReports(REPORTS)
  const answered = await openWithReports(REPORTS)
  const books = Array.from({ length: OFFICIAL_BOOKS }, (_, index) => officialBook(index))
  for (const database of [silent, answered])
    await database.writeTransaction((db) => storeCatalogue(db, 'directory', { books, isComplete: true }))
  // The books stay where they are; only their time is set back to 0, so that they count as read
  // long ago.
  silent.read((db) =>
    db
      .prepare('UPDATE user_settings SET updated_at = 0 WHERE key = ?')
      .run(`${SETTING_KEYS.cataloguePrefix}directory`),
  )
  // The handler is registered once and looks up `open` at each call, so a list chooses its
  // database by setting it just before it asks. This works because `compare` waits for one call
  // before it makes the next; two at a time could read the wrong database.
  let open = silent
  researchSubsystem.registerDeconstructionHandlers!(() => open)
  const list = (database: LocalDatabase) => () => {
    open = database
    return askAsPage('researchBooksList', { filter: 'all' })
  }
  return compare(list(silent), list(answered))
}

/**
 * The two take turns for 60 rounds, and the result is the median of `one` divided by that of
 * `other`.
 */
async function compare(one: () => Promise<unknown>, other: () => Promise<unknown>): Promise<number> {
  const times: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    times[0].push(await timeOf(one))
    times[1].push(await timeOf(other))
  }
  // The first ones read every report once.
  const [first, second] = times.map((own) => median(own.slice(10))) as [number, number]
  return first / second
}

/**
 * Answers a new database in memory with `count` finished reports, written in one transaction. With
 * 0 it has the same tables and no reports, which makes it the measure for the other.
 */
async function openWithReports(count: number): Promise<LocalDatabase> {
  const database = new LocalDatabase(':memory:')
  const snapshot = { version: 4, metadata: { genre: '世情', tags: ['渡船'] } } as ResearchReportSnapshot
  await database.writeTransaction((db) => {
    for (let number = 0; number < count; number++) {
      // The task goes in ahead of its report, which refers to it by `taskId`. The number serves as
      // the id and as the intent's id, so neither occurs twice.
      db.prepare(
        `INSERT INTO deconstruction_tasks (id, create_intent_id, request_hash, config_json, config_hash, status, phase,
           queue_order, created_at, updated_at) VALUES (@id, @id, '', '{}', '', 'completed', 'report', 0, 0, 0)`,
      ).run({ id: `${number}` })
      // Every other one is about a book on the charts.
      const book = { bookTitle: titleOf(number * 2), bookAuthor: '林晚舟', language: 'zh-CN' } as const
      // Report 3 is about book 6, and the last of 200 about book 398. So the reports fall on the
      // charts 0 to 7, which hold the books 0 to 399, while the charts from 8 on have none to
      // match.
      insertResearchReport(db, {
        taskId: `${number}`,
        title: `拆 ${number}`,
        ...book,
        snapshot,
        requestHash: '',
      })
    }
  })
  return database
}

/**
 * Reports, charts and official books all take their titles from here, so the same number means the
 * same title wherever it turns up.
 */
const titleOf = (book: number) => `渡口夜行 ${book}`
/**
 * The number fills the last group up to twelve digits, in the form of a version 4 UUID: 7 becomes
 * `00000000-0000-4000-8000-000000000007`.
 */
const uuidOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

/**
 * Chart 2 has the books 100 to 149, so no book is on two charts, and 30 charts come to 1,500 of
 * them. The covers do repeat: their ids follow the place and not the book.
 */
function chartOf(index: number): RankingChart {
  const entries = Array.from({ length: 50 }, (_, place) => ({
    rank: place + 1,
    bookId: uuidOf(index * 50 + place),
    title: titleOf(index * 50 + place),
    author: '林晚舟',
    synopsis: '最后一班船多了一位客人，船票是十年前的。'.repeat(12),
    category: '悬疑',
    url: `https://harbour.example/books/${index * 50 + place}`,
    cover: { assetId: uuidOf(place), coverRevision: 1, width: 120, height: 180 },
    official: null,
    reports: [],
  }))
  return {
    id: `chart-${index}`,
    name: '热读榜',
    platform: 'harbour',
    language: 'zh-CN',
    sourceUrl: 'https://harbour.example',
    snapshotId: uuidOf(index),
    period: '2026-12-23/2026-12-29',
    capturedAt: '2026-12-29T22:00:00Z',
    publishedAt: '2026-12-30T04:00:00Z',
    freshness: 'fresh',
    entries,
  }
}

/**
 * Numbered like the books of the charts. With 500 of them, the 200 reports on even numbers up to
 * 398 each share a title with one of these.
 */
const officialBook = (index: number): OfficialBook => ({
  bookId: uuidOf(index),
  pairId: uuidOf(index),
  title: titleOf(index),
  author: '林晚舟',
  cover: null,
  publishedAt: '2026-12-30T04:00:00Z',
  reportLanguage: 'zh-CN',
  researchFocus: '悬念',
  genre: '悬疑',
  tags: ['渡船'],
  scope: {
    catalogComplete: true,
    knownChapters: 100,
    readChapters: 100,
    fullyReadChapters: 100,
    charactersRead: 300_000,
    limitation: '',
  },
  sourceUrl: null,
  template: {
    id: uuidOf(index),
    title: '渡口',
    description: '',
    sourceDisplay: '',
    contentHash: 'a'.repeat(64),
    sectionCount: 1,
    language: 'zh-CN',
  },
})
