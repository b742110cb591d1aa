/*
 * Asks for official templates and reports as a page would, against a test cloud and with a new
 * database in memory for each test. Broadcasts are gathered in pushes, which tells a test when
 * reading in the background has ended. The monotonic clock stands still, and tests make stored
 * lists stale by moving the wall clock instead. Swapping the transport shows what remains when the
 * service can't be reached.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import type { OfficialPairMessage } from '../../../proto/index.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { setPushTargets } from '../../ipc/index.ts'
import { researchSubsystem } from '../../research/index.ts'
import { accountRuntime, LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { templatesSubsystem } from '../../templates/index.ts'
import { webSubsystem } from '../index.ts'
import { storeCatalogue } from './cached.ts'
import { askCatalogue } from './client.ts'
import { listOfficialBooks } from './directory.ts'
import { mapPair } from './pairs.ts'

const here = vi.hoisted(() => ({ transport: undefined as unknown }))
vi.mock('../../shell/index.ts', async (original) => ({
  ...(await original<object>()),
  authService: () => ({
    // Read anew at each call, so a test that swaps the transport is heard by the very next
    // request.
    resolveTransports: () => ({ main: here.transport }),
    callProtected: (call: () => Promise<unknown>) => call(),
  }),
}))

let cloud: TestCloud
let database: LocalDatabase
let pushes: string[] = []

beforeAll(async () => {
  cloud = await TestCloud.start()
  // Without a user, the directory would answer "notRequested" and fetch nothing.
  accountRuntime.select('somebody')
  // The handlers are registered once, but the database is replaced before each test, so they need
  // a way to the current one.
  const getDatabase = () => database
  webSubsystem.registerRankingsHandlers!(getDatabase)
  researchSubsystem.registerDeconstructionHandlers!(getDatabase)
  templatesSubsystem.registerTemplateHandlers!(getDatabase)
  setPushTargets(() => [{ push: (channel) => void pushes.push(channel) }])
})
afterAll(() => cloud.stop())
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  pushes = []
  // Also undoes a disconnect by the test before.
  here.transport = cloud.connect()
  // However slow this computer is, a failure has just been.
  vi.spyOn(systemEnv, 'monotonic').mockReturnValue(0)
})

/** Nobody answers at this address. */
const disconnect = () => void (here.transport = cloud.connect('http://127.0.0.1:9'))

test('every official template can be copied, each in the author’s language, and is there offline once it was seen', async () => {
  const list = (locale: 'zh-CN' | 'en-US') => askAsPage('officialTemplateList', { locale })
  const [chinese, english] = [await list('zh-CN'), await list('en-US')]
  if (chinese.status !== 'available' || english.status !== 'available') throw new Error('No templates')
  expect(english.items.map(({ title }) => title)).toContain('The last boat')
  expect(chinese.items.map(({ title }) => title)).not.toContain('The last boat')
  // Titles differ but the numbers agree: each list has one version of the same templates.
  expect(chinese.items).toHaveLength(english.items.length)
  for (const { id, title } of [...chinese.items, ...english.items]) {
    const intentId = crypto.randomUUID()
    const copy = await askAsPage('officialTemplateCopy', { id, intentId })
    expect(copy).toMatchObject({ title, derivedFrom: { kind: 'official', id } })
    // The same intent sent twice gives the copy that was already made, not a second one.
    expect((await askAsPage('officialTemplateCopy', { id, intentId })).id).toBe(copy.id)
  }
  disconnect()
  // The first listing has stored both sources, so the answer is equal without the service.
  expect(await list('en-US')).toEqual(english)
})

const library = () => askAsPage('researchBooksList', { filter: 'official' })
/**
 * The list answers before the reading in the background is done, so a test waits for the push
 * before it asks again.
 */
const heard = () => expect.poll(() => pushes).toContain('rankingsChanged')

test('official reports join the list when they come, and one that was opened stays without the service', async () => {
  expect(await library()).toMatchObject({ total: 0, cloudStatus: 'loading' })
  await heard()
  const listed = await library()
  expect(listed.cloudStatus).toBe('available')
  const english = listed.items.find(({ language }) => language === 'en-US')!
  // There is no report of one's own to name until the official one has been opened.
  expect(english).toMatchObject({ bookTitle: 'Persuasion', origin: 'official', reportId: null })

  const { report, template } = await askAsPage('researchBooksOfficial', english.official!)
  expect(report).toMatchObject({ origin: 'official', bookTitle: 'Persuasion' })
  expect(template.id).toBe(english.official!.pairId)
  disconnect()
  // The same id as before shows that the stored report is opened, and no second one made.
  expect((await askAsPage('researchBooksOfficial', english.official!)).report.id).toBe(report.id)
  expect((await library()).items.map(({ reportId }) => reportId)).toContain(report.id)

  // A day later the list is still there, and only a failed renewal is told.
  vi.spyOn(systemEnv, 'now').mockReturnValue(Date.now() + 24 * 60 * 60 * 1000)
  // Emptied so that the next wait needs a new push and isn't met by the earlier one.
  pushes = []
  expect(await library()).toMatchObject({ total: 2, cloudStatus: 'loading' })
  await heard()
  // The failure was noted at 0 and the clock still says 0, which is within the 2000 ms of quiet.
  // The stored books are given as "partial", and nothing new is asked.
  expect(await library()).toMatchObject({ total: 2, cloudStatus: 'partial' })
  // Puts the wall clock back as well, which would otherwise stay a day ahead for the tests that
  // follow.
  vi.restoreAllMocks()
})

test('the rest of a list that was read in part is asked for again before long', async () => {
  const half = { books: [], isComplete: false }
  await database.writeTransaction((connection) => storeCatalogue(connection, 'directory', half))
  // Still fresh, so it is given as it stands and no request is made.
  expect(await library()).toMatchObject({ total: 0, cloudStatus: 'partial' })
  // A quarter of an hour is enough to make an incomplete list stale.
  const now = vi.spyOn(systemEnv, 'now').mockReturnValue(Date.now() + 15 * 60 * 1000)
  expect((await library()).cloudStatus).toBe('loading')
  await heard()
  expect(await library()).toMatchObject({ total: 2, cloudStatus: 'available' })
  now.mockRestore()
})

test('a service that is out of reach is told once, and asked again only by somebody who wants to know', async () => {
  disconnect()
  // Without a noted failure, the time since the last one counts as 0 + 2000 ms, which isn't less
  // than 2000, so the service is asked.
  expect((await library()).cloudStatus).toBe('loading')
  await heard()
  expect((await library()).cloudStatus).toBe('unavailable')
  // The author's own reports don't need the directory, so its state isn't looked into.
  expect((await askAsPage('researchBooksList', { filter: 'mine' })).cloudStatus).toBe('notRequested')
  // The one push is that of the failure: neither of the later lists has started another attempt.
  expect(pushes).toHaveLength(1)
})

test('reports that there is no room to store are told as missing, and nobody waits for them', async () => {
  // The service answers here and only storing fails. That has to count as a failure too, or the
  // list would stay at "loading".
  const write = vi.spyOn(database, 'writeTransaction').mockRejectedValue(new Error('The disk is full.'))
  expect((await library()).cloudStatus).toBe('loading')
  await heard()
  expect((await library()).cloudStatus).toBe('unavailable')
  write.mockRestore()
})

/**
 * Takes the pair as the service sends it, before mapPair has checked it, so that a test can change
 * it first.
 */
async function publishedPair(): Promise<OfficialPairMessage> {
  const { books } = await listOfficialBooks(database)
  const { bookId, pairId } = books.find(({ reportLanguage }) => reportLanguage === 'en-US')!
  const { pair } = await askCatalogue((catalogue, options) =>
    catalogue.getPublishedOfficialPair({ bookId, pairId }, options),
  )
  return pair!
}

// Each case changes or removes the content and leaves the summary as announced, so the two no
// longer agree.
test.each<[string, (pair: OfficialPairMessage) => void]>([
  ['another report', ({ content }) => (content!.reportJson = content!.reportJson.replace('Anne', 'Emma'))],
  [
    'another template',
    ({ content }) => (content!.templateJson = content!.templateJson.replace('Clara', 'Emma')),
  ],
  ['another language', ({ content }) => (content!.reportLanguage = 'ja-JP')],
  ['no report', (pair) => (pair.content = undefined)],
])('%s than the one that was announced is refused', async (_what, spoil) => {
  const pair = await publishedPair()
  // The untouched pair has to pass first, which shows that the refusal below comes from the change
  // alone.
  expect(mapPair(pair).book.bookId).toBe(pair.summary!.bookId)
  spoil(pair)
  expect(() => mapPair(pair)).toThrow()
})
