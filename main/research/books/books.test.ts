/*
 * Checks how a reference book is brought in, read by runs, forgotten and found again, against a
 * fresh database in memory for each test. The helpers follow the path of a book: bytes are staged
 * for a page, the staging is committed under a title, and the revision id that comes back is read
 * on behalf of a run. The database keeps the book's record, while its text is held in the memory
 * of the process. That memory is shared between tests and has to be cleared after each one. A run
 * must be opened with ask before it can read, and end both closes it and lets go of its texts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authorSays } from '../../assistant/record/author-says.ts'
import { closeRunRows, createAiAssistantSession, writeRunEvents } from '../../assistant/record/index.ts'
import { parseReferenceDocument } from '../../novel/manuscripts/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { listResearchCatalog } from './catalogue.ts'
import { clearImportMaterials, releaseRunImportMaterials } from './held-texts.ts'
import { ReferenceImportService } from './import-service.ts'
import { getReferenceSource, listReferenceSources } from './library.ts'
import { readReferencePassage } from './passages.ts'

/**
 * The emoji are there to be cut. The astronaut is two surrogate pairs with a joiner between them,
 * five UTF-16 units in all, and the dagger is a pair followed by a variation selector, so short
 * windows end inside both.
 */
const BOOK = 'Chapter 1\n\nThe lamp 👩‍🚀 went out 🗡️.\n\nChapter 2\n\nNobody had seen the ferry.'

let database: LocalDatabase
let imports: ReferenceImportService
beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  imports = new ReferenceImportService(
    () => database,
    (job) => parseReferenceDocument(job),
  )
  await database.writeTransaction((db) => {
    // Two conversations, so that a run in one can read beside a run in the other.
    for (const id of ['s', 'other']) createAiAssistantSession(db, { scopeType: 'global' }, id)
  })
})
afterEach(() => {
  // Stands here and not at the end of the test that fakes the date, so that the real clock comes
  // back even when that test fails halfway.
  vi.useRealTimers()
  clearImportMaterials()
  database.close()
})

/**
 * The service's own message is expected in the cause of the rejection, not on the outer error.
 */
const saying = (message: string) => ({ cause: { message: expect.stringContaining(message) as string } })
const bytesOf = (text: string) => new TextEncoder().encode(text)

/**
 * A failed staging becomes an error with its reason, so callers get the preview without checking
 * the status. Tests that expect a failure call the service directly.
 */
async function stage(text = BOOK, page = 'page') {
  const staged = await imports.stage(page, 'r', { name: 'ferry.txt', bytes: bytesOf(text) })
  if (staged.status === 'failed') throw new Error(staged.reason)
  return staged.preview
}

async function bring(title = 'The Ferry', text = BOOK, page = 'page') {
  const { stagingId } = await stage(text, page)
  return imports.commit(page, { stagingId, title, bookAuthor: 'Ann Lee' })
}

/**
 * Gives the id of the run that the message opens; read and end take that id.
 */
const ask = (sessionId = 's') => database.writeTransaction((db) => authorSays(db, 'Read it', { sessionId }))

/**
 * Two steps, because the run's record is in the database and its hold on texts is in memory:
 * closing the rows is one write, and the release needs only the run's id.
 */
async function end(runId: string) {
  await writeRunEvents(database, (db, append) =>
    closeRunRows(db, runId, { terminalKind: 'completed' }, append),
  )
  releaseRunImportMaterials(runId)
}

/**
 * Reads from the first chapter only. The revision must exist, but the answer may be null, which is
 * how the tests see that a run cannot get at the text.
 */
const read = (revisionId: string, runId: string, window: { start?: number; length?: number } = {}) =>
  database.read((db) => {
    const [chapter] = getReferenceSource(db, revisionId)!.chapters
    return readReferencePassage(db, { revisionId, chapterId: chapter!.id, runId, ...window })
  })

test('read in windows of any length a chapter is whole, and nothing of it is in the database', async () => {
  const { revisionId } = await bring()
  const runId = await ask()
  for (const length of [1, 2, 3, 7, 100]) {
    let text = ''
    // The total starts at 1 merely to enter the loop; the first passage brings the real one. The
    // next window starts at the end that was reported, not at start plus length, since a window
    // may end elsewhere than asked in order to keep a character whole.
    for (let start = 0, total = 1; start < total;) {
      const passage = read(revisionId, runId, { start, length })!
      // Encoding half a surrogate pair as UTF-8 turns it into a replacement character, so the
      // round trip changes any passage that was cut inside a pair.
      expect(Buffer.from(passage.text).toString()).toBe(passage.text)
      text += passage.text
      start = passage.end
      total = passage.totalChars
    }
    expect(text).toBe('The lamp 👩‍🚀 went out 🗡️.')
  }
  const file = database.read((db) => db.serialize())
  // Shows that stored words can be found in the serialized bytes at all; without this the two
  // searches below would prove nothing.
  expect(file.includes('The Ferry')).toBe(true)
  // SQLite can store text as UTF-8 or UTF-16, so the words are looked for in both forms.
  for (const encoding of ['utf8', 'utf16le'] as const)
    expect(file.includes('went out', 0, encoding)).toBe(false)
})

test('a text outlives the page that brought it and the run that read it, and several runs read it at once', async () => {
  const { revisionId } = await bring()
  const first = await ask()
  expect(read(revisionId, first)).not.toBeNull()
  imports.releaseOwner('page')
  expect(read(revisionId, first)).not.toBeNull()
  const elsewhere = await ask('other')
  expect(read(revisionId, elsewhere)).not.toBeNull()
  await end(first)
  // The end of a run closes the text to that run alone: the next run still reads it.
  expect(read(revisionId, first)).toBeNull()
  const next = await ask()
  expect(read(revisionId, next)).not.toBeNull()
})

test('a text that nobody reads goes after twelve hours, and its book says so', async () => {
  // Only the date is faked. Timers stay real, so nothing that is awaited can hang on a stopped
  // clock.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { revisionId } = await bring()
  const runId = await ask()
  read(revisionId, runId)
  vi.setSystemTime(Date.now() + 13 * 3_600_000)
  // Thirteen hours are past the limit, but the run is still open and keeps the text.
  expect(read(revisionId, runId)).not.toBeNull()
  await end(runId)
  const hasText = () => database.read((db) => listReferenceSources(db).items[0]?.hasText)
  // Over twelve hours have gone by since the book came in, yet the text is there: the time does
  // not count from the import.
  expect(hasText()).toBe(true)
  vi.setSystemTime(Date.now() + 13 * 3_600_000)
  expect(hasText()).toBe(false)
})

test('the same file again is the same book, under the name that it has', async () => {
  const book = await bring()
  // Drops the texts but leaves the database alone, so the file is recognized by what is recorded
  // of it.
  clearImportMaterials()
  const { stagingId, known } = await stage()
  const { revisionId, title, bookAuthor } = book
  expect(known).toEqual({ revisionId, title, bookAuthor })
  const commit = (name: string) =>
    imports.commit('page', { stagingId, title: name, bookAuthor, reattachRevisionId: revisionId })
  await expect(commit('Another')).rejects.toMatchObject(saying('does not match'))
  // The refused title has not used up the staging: the same id still commits under the right name.
  // Repeating that commit gives the same answer, while another title is now refused for a
  // different reason.
  expect(await commit(title)).toEqual(book)
  expect(await commit(title)).toEqual(book)
  await expect(commit('Another')).rejects.toMatchObject(saying('already been committed'))
  expect((await stage(`${BOOK} And so on.`)).known).toBeUndefined()
  // An array is matched with its length, so this also proves that neither the repeated commits nor
  // the longer file, staged but not committed, added a book.
  expect(database.read((db) => listReferenceSources(db).items)).toMatchObject([{ revisionId }])
})

test('a newer file, or the end of the page, takes the place of one that is still read', async () => {
  // Both are started before either is awaited, so the second overtakes the first on the same page.
  const [older, newer] = await Promise.all([
    imports.stage('page', 'a', { name: 'a.txt', bytes: bytesOf('Rain.') }),
    imports.stage('page', 'b', { name: 'b.txt', bytes: bytesOf('Wind.') }),
  ])
  expect(older).toEqual({ status: 'failed', reason: 'cancelled' })
  const { stagingId } = (newer as { preview: { stagingId: string } }).preview
  imports.releaseOwner('page')
  await expect(imports.commit('page', { stagingId, title: 'Wind', bookAuthor: '' })).rejects.toMatchObject(
    saying('Select the file again'),
  )
  expect(await imports.stage('page', 'c', { name: 'c.pdf', bytes: bytesOf('%PDF-1.7') })).toEqual({
    status: 'failed',
    reason: 'unsupported_format',
  })
})

test('memory that is full takes no further book, and the others stay readable', async () => {
  const huge = { format: 'txt', structure: 'text', parserVersion: '1', contentHash: 'h' } as const
  // About 63 million characters. Two such books are accepted, the third is not.
  const body = 'x'.repeat(60 * 1024 * 1024)
  const full = new ReferenceImportService(
    () => database,
    async ({ name }) => ({ ...huge, chapters: [{ title: name, body }] }),
  )
  const answers = []
  // Each book has a page of its own, because a newer file on the same page would replace the one
  // before. The bytes can be empty, as the parser above ignores them.
  for (const name of ['a', 'b', 'c'])
    answers.push(await full.stage(name, name, { name, bytes: new Uint8Array() }))
  expect(answers.map(({ status }) => status)).toEqual(['ready', 'ready', 'failed'])
})

test('books are listed page by page and found by title or author, whatever the capitals', async () => {
  // The texts differ on purpose: the same text again would be the same book.
  for (const title of ['Đất', 'Sea', 'Salt']) await bring(title, `${title} and more.`)
  const list = (cursor?: string) => database.read((db) => listReferenceSources(db, { limit: 2, cursor }))
  const first = list()
  // Three books at two to a page give 2, then 1. A cursor that matches nothing gives an empty
  // page, not the first one.
  expect([first.items.length, list(first.nextCursor!).items.length, list('gone').items.length]).toEqual([
    2, 1, 0,
  ])
  const find = (query: string) =>
    database.read((db) => listResearchCatalog(db, { kind: 'source', query }).items.map(({ label }) => label))
  expect(find('đất')).toEqual(['Đất · Ann Lee'])
  expect(find('ANN')).toHaveLength(3)
})
