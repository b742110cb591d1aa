/*
 * Drives the rankings requests of a page through the registered handlers to a test service, which
 * serves the charts that each test publishes into a temporary folder. The hoisted service object
 * stands between the two: it counts calls, can refuse them, and can act while one is answered.
 * Each test starts with an empty database, no charts and counters at zero, but files on disk stay
 * until the end. Time passes by making stored settings older, and renewals that go on behind an
 * answer are awaited by polling the count of pushes.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { Code, ConnectError } from '@connectrpc/connect'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { idOf, TestCatalogue } from '../../../backend/rankings/test-catalogue.ts'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { setPushTargets } from '../../ipc/index.ts'
import { insertResearchReport } from '../../research/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  selectAccountDataPaths,
} from '../../runtime/index.ts'
import { answerMediaRequest, getLocalR2CachePath } from '../../shell/index.ts'
import { validateCoverDownloadURL } from './covers.ts'
import { registerRankingsHandlers } from './handlers.ts'

/** The way to the service, as the account finds it. */
const service = vi.hoisted(() => ({
  transport: undefined as unknown,
  coversOrigin: '',
  isOut: false,
  calls: 0,
  /** What happens while the service answers. */
  meanwhile: () => {},
}))
// Vitest lifts this above the imports, so the factory can only use what vi.hoisted has made by
// then. All else of the shell stays real, including the media requests and cache paths used
// further down.
vi.mock('../../shell/index.ts', async (original) => ({
  ...(await original<object>()),
  // Read at each call, since the origin is known only once beforeAll has started the service.
  accountServices: () => ({ coverStorageOrigin: () => service.coversOrigin }),
  authService: () => ({
    resolveTransports: () => ({ main: service.transport }),
    async callProtected(call: () => Promise<unknown>) {
      // Counted before the refusal, so attempts made while nobody answers count too.
      service.calls += 1
      if (service.isOut) throw new ConnectError('nobody answers', Code.Unavailable)
      const answer = await call()
      // Runs when the answer is there but the caller doesn't have it yet: the moment in which an
      // account may change under a running fetch.
      service.meanwhile()
      return answer
    },
  }),
}))

const folder = mkdtempSync(join(tmpdir(), 'charts-'))
const catalogue = new TestCatalogue(join(folder, 'catalogue'))
let cloud: TestCloud
let database: LocalDatabase
let pushes = 0

beforeAll(async () => {
  configureDataProfile(false, folder)
  accountRuntime.select('lin')
  selectAccountDataPaths('lin')
  cloud = await TestCloud.start({ catalogue: catalogue.folder })
  service.coversOrigin = cloud.backend.addresses.LARKSPINDLE_API_URL
  service.transport = cloud.connect()
  // Given as a function because beforeEach puts another database in the variable.
  registerRankingsHandlers(() => database)
  const push = (channel: string) => {
    if (channel === 'rankingsChanged') pushes += 1
  }
  setPushTargets(() => [{ push }])
})
afterAll(async () => {
  await cloud.stop()
  rmSync(folder, { recursive: true })
})
beforeEach(() => {
  // A new connection also leaves behind the fetches under way and the own reports, which are both
  // remembered by connection.
  database = new LocalDatabase(':memory:')
  Object.assign(service, { isOut: false, calls: 0, meanwhile: () => {} })
  pushes = 0
  for (const name of readdirSync(join(catalogue.folder, 'charts')))
    catalogue.withdraw(name.replace('.json', ''))
})

const list = () => askAsPage('rankingsList', { officialOnly: false })
/**
 * Moves every stored date back instead of the clock. Twelve hours are 43,200,000 ms, exactly the
 * limit, and since only a smaller age is fresh, that already counts as old.
 */
const letHoursPass = (hours: number) =>
  database.read((db) =>
    db.prepare('UPDATE user_settings SET updated_at = updated_at - ?').run(hours * 3_600_000),
  )
const storedKeys = () =>
  database.read((db) => db.prepare('SELECT key FROM user_settings ORDER BY key').pluck().all())

test('two windows read an old list at once, one of them renews it, and then all is quiet', async () => {
  await catalogue.publish({ id: 'most-read' })
  expect(await list()).toHaveLength(1)
  await list()
  // The first list waited for the service and was announced; the second found it fresh, so it
  // neither called nor pushed.
  expect([service.calls, pushes]).toEqual([1, 1])

  await catalogue.publish({ id: 'most-read', snapshot: 2 })
  letHoursPass(12)
  // Both get the old snapshot at once and share one renewal, because the second finds the first
  // one's fetch under way.
  const [one, other] = await Promise.all([list(), list()])
  expect([one, other].map(([chart]) => chart!.snapshotId)).toEqual([idOf('snapshot', 1), idOf('snapshot', 1)])
  await expect.poll(() => pushes).toBe(2)
  expect((await list())[0]!.snapshotId).toBe(idOf('snapshot', 2))
  expect([service.calls, pushes]).toEqual([2, 2])
})

/**
 * A cover without fault. The wrong charts change one value of it at a time, so that nothing else
 * can be the reason for leaving them out.
 */
const cover = { assetId: idOf('cover', 1), coverRevision: '1', width: 120, height: 180 }
/** By what is wrong with them. */
const WRONG_CHARTS: Record<string, Parameters<TestCatalogue['publish']>[0]['entries']> = {
  'ranks-repeat': { 3: { rank: 2 } },
  'ranks-end-at-50': { 50: { rank: 51 } },
  'book-repeats': { 3: { bookId: idOf('book', 1) } },
  'address-is-not-safe': { 3: { url: 'http://harbour.example/3' } },
  'picture-is-too-wide': { 3: { cover: { ...cover, width: 1201 } } },
  'picture-has-no-revision': { 3: { cover: { ...cover, coverRevision: '-1' } } },
}

test('a chart that is wrong keeps no other away, and those that went leave nothing behind', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await catalogue.publish({ id: 'most-read' })
  // Seven entries, the last with rank 9: a list only asks that ranks rise and books differ, not
  // that the chart is whole.
  await catalogue.publish({ id: 'short', length: 7, entries: { 7: { rank: 9 } } })
  for (const [id, entries] of Object.entries(WRONG_CHARTS)) await catalogue.publish({ id, entries })
  expect((await list()).map(({ id }) => id)).toEqual(['most-read', 'short'])
  const told = warn.mock.calls.map(
    ([line]) => /^\[web\] A published chart is left out .*chart=(\S+)/.exec(String(line))?.[1],
  )
  // As sets, because the order doesn't matter. A warning of another kind would add undefined and
  // fail here.
  expect(new Set(told)).toEqual(new Set(Object.keys(WRONG_CHARTS)))
  warn.mockRestore()
  // The service gives only whole charts one by one.
  const short = { chartId: 'short', snapshotId: idOf('snapshot', 1) }
  // Answered from what the list stored under the chart's own key. Asked of the service, getRanking
  // would refuse a chart this short.
  expect((await askAsPage('rankingsGet', short)).entries).toHaveLength(7)

  const before = storedKeys()
  catalogue.withdraw('short')
  await catalogue.publish({ id: 'most-read', snapshot: 2 })
  letHoursPass(12)
  await list()
  // The push comes after the transaction that also deletes, so the keys can be counted from here
  // on.
  await expect.poll(() => pushes).toBe(2)
  // Two old charts go and one new snapshot comes, while the key of the list stays: one key less.
  expect(storedKeys()).toHaveLength(before.length - 1)
})

test('charts of which none can be read are there as soon as the service has mended them', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await catalogue.publish({ id: 'most-read', entries: { 3: { rank: 2 } } })
  // With nothing readable the fetch throws before anything is stored, so the next list asks again
  // at once.
  await expect(list()).rejects.toThrow()
  await catalogue.publish({ id: 'most-read' })
  await catalogue.publish({ id: 'rising', entries: { 3: { rank: 2 } } })
  expect(await list()).toHaveLength(1)
  warn.mockRestore()

  // Nor does anybody wait half a day for one that was left out.
  await catalogue.publish({ id: 'rising' })
  // Half an hour is beyond the ten minutes for a list with gaps, though far within the twelve
  // hours for a whole one.
  letHoursPass(0.5)
  await expect.poll(list).toHaveLength(2)
})

test('without the service there is what was seen last, and without that the reason', async () => {
  await catalogue.publish({ id: 'most-read' })
  const chart = { chartId: 'most-read', snapshotId: idOf('snapshot', 1) }
  service.isOut = true
  await expect(list()).rejects.toThrow('"NETWORK"')
  await expect(askAsPage('rankingsGet', chart)).rejects.toThrow('"NETWORK"')

  service.isOut = false
  await askAsPage('rankingsGet', chart)
  letHoursPass(12)
  service.isOut = true
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A single chart that is old is asked for first; only after that fails does the stored one come,
  // with one warning.
  expect((await askAsPage('rankingsGet', chart)).entries).toHaveLength(50)
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()

  service.isOut = false
  const gone = { chartId: 'most-read', snapshotId: idOf('snapshot', 9) }
  await expect(askAsPage('rankingsGet', gone)).rejects.toThrow('"NOT_FOUND"')
})

test("what was asked for one account never gets among another's data", async () => {
  await catalogue.publish({ id: 'most-read' })
  const before = storedKeys()
  // The account changes between the answer and its storing. Whatever is fetched for the old
  // account must then be neither written nor announced.
  service.meanwhile = () => {
    accountRuntime.beginChange('mei')
    accountRuntime.replace('mei')
    accountRuntime.finishChange()
  }
  await expect(list()).rejects.toThrow()
  expect([storedKeys(), pushes]).toEqual([before, 0])
})

test("the author's own reports stand at their books, whatever the book was matched to", async () => {
  const report = (bookTitle: string, bookAuthor: string) =>
    database.writeTransaction((db) => {
      const taskId = crypto.randomUUID()
      db.prepare(
        `INSERT INTO deconstruction_tasks
           (id, create_intent_id, request_hash, config_json, config_hash, status, phase, queue_order, created_at, updated_at)
         VALUES (?, ?, '', '{}', '', 'completed', 'report', (SELECT count(*) FROM deconstruction_tasks), 0, 0)`,
      ).run(taskId, taskId)
      const about = { title: `On ${bookTitle}`, bookTitle, bookAuthor, language: 'en-US' } as const
      return insertResearchReport(db, {
        taskId,
        ...about,
        snapshot: { version: 4 } as never,
        requestHash: '',
      }).id
    })
  // Differs from the chart's book in case, quotation marks and spaces, and has to match by name
  // all the same.
  const byName = await report('“BOOK 2”', 'author  2')
  // Its name matches nothing in the chart; only the row in research_book_identities leads to book
  // 2.
  const byBook = await report('The second one', 'Somebody')
  // Must not turn up at book 2 merely because its title begins alike.
  await report('Book 22', 'Author 2')
  await database.writeTransaction((db) =>
    db
      .prepare('INSERT INTO research_book_identities (report_id, book_id) VALUES (?, ?)')
      .run(byBook, idOf('book', 2)),
  )
  await catalogue.publish({ id: 'most-read' })
  // First from the service, then from the store. Charts are stored without reports, which are
  // attached at each reading, so both must show the same.
  for (const time of ['first', 'stored']) {
    const [chart] = await list()
    const found = chart!.entries.map(({ reports }) => reports.map(({ id }) => id).sort())
    expect(found.slice(0, 3), time).toEqual([[], [byName, byBook].sort(), []])
  }
})

const covers = (...books: number[]) =>
  askAsPage('rankingsCovers', { bookIds: books.map((book) => idOf('book', book)) })
const typeOf = async (url: string | null | undefined) => {
  const { status, headers } = await answerMediaRequest(new URL(url!))
  return [status, (headers as Record<string, string> | undefined)?.['Content-Type']]
}

test('each picture is fetched once, and stays when the service is gone', async () => {
  await catalogue.publish({ id: 'most-read' })
  const fetched = vi.spyOn(globalThis, 'fetch')
  const found = await covers(1, 2, 2, 10)
  expect(Object.keys(found)).toHaveLength(3)
  // Null says that the book has no picture. A picture that can't be had is missing from the answer
  // instead, as book 3 is below.
  expect(found[idOf('book', 10)]).toBeNull()
  expect(await typeOf(found[idOf('book', 1)])).toEqual([200, 'image/jpeg'])
  expect(await covers(1, 2, 10)).toEqual(found)
  // Two downloads, for books 1 and 2: neither the repeated 2 nor the second request adds one.
  expect([fetched.mock.calls.length, service.calls]).toEqual([2, 1])

  letHoursPass(12)
  service.isOut = true
  expect(await covers(1, 3)).toEqual({ [idOf('book', 1)]: found[idOf('book', 1)] })
  service.isOut = false

  // The author has cleared what is only a copy.
  const file = getLocalR2CachePath(`book-covers/cache/${idOf('cover', 1)}-1.jpg`)
  rmSync(file)
  // The address outlives its file and answers 404 until the covers are asked for again, which
  // fetches the picture anew under the same address.
  expect(await typeOf(found[idOf('book', 1)])).toEqual([404, undefined])
  expect(await covers(1)).toEqual({ [idOf('book', 1)]: found[idOf('book', 1)] })
  expect(await typeOf(found[idOf('book', 1)])).toEqual([200, 'image/jpeg'])
  // Nothing but finished pictures may lie in the folder, so no partial file under another ending.
  expect(readdirSync(dirname(file)).filter((name) => !name.endsWith('.jpg'))).toEqual([])
  fetched.mockRestore()
})

test('what is no picture, or a huge one, is left out, and the others come', async () => {
  await catalogue.publish({ id: 'most-read' })
  const write = (book: number, bytes: Buffer) =>
    writeFileSync(join(catalogue.folder, 'covers', `${idOf('cover', book)}-1-thumb.jpg`), bytes)
  // Books 4 to 7 were not asked for in the test before, whose files are still on disk.
  write(4, Buffer.from('\x89PNG'))
  // Begins as a JPEG does, but has 2 + 524,288 bytes, two over 512 KiB. The next one has exactly
  // 524,288 and is still let in.
  write(5, Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(512 * 1024)]))
  write(6, Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(512 * 1024 - 2)]))
  expect(Object.keys(await covers(4, 5, 6, 7)).sort()).toEqual([idOf('book', 6), idOf('book', 7)])
})

const COVER = '/book-covers/a-1-thumb.jpg'
// The origin alone doesn't decide: the third row matches its own and is refused for plain http,
// which passes only on the loopback address. The others fail by port, credentials, fragment,
// folder, missing "-thumb", or as no address at all.
test.each([
  [`https://covers.example${COVER}?v=1`, 'https://covers.example', true],
  [`http://127.0.0.1:81${COVER}`, 'http://127.0.0.1:81', true],
  [`http://covers.example${COVER}`, 'http://covers.example', false],
  [`http://127.0.0.1:82${COVER}`, 'http://127.0.0.1:81', false],
  [`https://covers.example:444${COVER}`, 'https://covers.example', false],
  [`https://a:b@covers.example${COVER}`, 'https://covers.example', false],
  [`https://covers.example${COVER}#x`, 'https://covers.example', false],
  ['https://covers.example/other/a-1-thumb.jpg', 'https://covers.example', false],
  ['https://covers.example/book-covers/a-1.jpg', 'https://covers.example', false],
  ['no address', 'https://covers.example', false],
])('a picture at %s, where they come from %s: %s', (address, origin, isTrusted) => {
  const check = () => validateCoverDownloadURL(address, origin).href
  // The address has to come back unchanged, its query included.
  if (isTrusted) expect(check()).toBe(address)
  else expect(check).toThrow()
})
