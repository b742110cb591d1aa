/*
 * Tests how reports are stored, listed and annotated, against a database and not against mocks of
 * it. Each test starts with an empty one in `db`, into which `storeReport` puts reports that share
 * one snapshot. Two further tests cover what other windows hear of notes and which block quotes
 * count as quotations.
 */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type ResearchReportSnapshot, reportQuoteKey } from '../../../shared/research/index.ts'
import { setPushTargets } from '../../ipc/index.ts'
import { type Connection, createEmptyAccountDatabase, LocalDatabase } from '../../runtime/index.ts'
import { listBookLibrary } from './library.ts'
import { sourceQuotations } from './markdown.ts'
import { deleteReportNote, listReportNotes, saveReportNote } from './notes.ts'
import { getResearchReport, insertResearchReport, readPersonalReports } from './reports.ts'

/**
 * `storeReport` writes to whatever this holds, so a test that needs another database assigns it
 * first.
 */
let db: Connection
beforeEach(() => {
  db = createEmptyAccountDatabase()
})

/**
 * 'opening' is the one section with text, and 'plot' is absent, on which the refusal of a note
 * there relies. Genre and tags of the listed reports come from `metadata`.
 */
const snapshot: ResearchReportSnapshot = {
  version: 4,
  metadata: { genre: 'Comedy of manners', tags: ['matchmaking'] },
  opening: '**She is wrong from the first page.**',
  scope: {
    catalogComplete: true,
    knownChapters: 55,
    readChapters: 1,
    fullyReadChapters: 1,
    charactersRead: 9000,
    limitation: 'One chapter.',
  },
  statistics: { method: 'word-segments-v2', chapters: [], words: [] },
}

/**
 * A report refers to a task, so a finished one is inserted first, under a new id each time.
 * `title` changes only the report's title; the book stays 'Emma'.
 */
function storeReport(title = 'Emma') {
  const taskId = randomUUID()
  db.prepare(
    `INSERT INTO deconstruction_tasks
       (id, create_intent_id, request_hash, config_json, config_hash, status, phase, queue_order, created_at, updated_at)
     VALUES (?, ?, '', '{}', '', 'completed', 'report', 0, 0, 0)`,
  ).run(taskId, taskId)
  const book = { bookTitle: 'Emma', bookAuthor: 'Jane Austen', language: 'en-US' as const }
  return insertResearchReport(db, { taskId, title, ...book, snapshot, requestHash: '' }).id
}

test('a report keeps its own title, is read as it was stored, and never changes', () => {
  const [first, second] = [storeReport(), storeReport()]
  expect(getResearchReport(db, first)).toMatchObject({
    title: 'Emma',
    origin: 'mine',
    snapshot,
    templates: [],
  })
  // 'Emma' is taken by the first report, and counting starts at 2.
  expect(getResearchReport(db, second)?.title).toBe('Emma (2)')
  expect(readPersonalReports(db)).toHaveLength(2)
  expect(readPersonalReports(db)[0]).toMatchObject({ genre: 'Comedy of manners', tags: ['matchmaking'] })
  // The statement goes straight to the database, so it is the database itself that refuses.
  expect(() => db.prepare(`UPDATE research_reports SET title = 'Other'`).run()).toThrow('immutable')
})

test('the library finds a report by whatever its author remembers, and answers the last page there is', () => {
  // One more than a page holds, so page 9 falls back to page 2 with a single item.
  for (let number = 0; number < 21; number++) storeReport()
  // Only a tag contains this word, and neither the space in front nor the capitals keep it from
  // being found.
  expect(listBookLibrary(db, { query: ' MATCHmaking', page: 9 })).toMatchObject({
    total: 21,
    page: 2,
    items: [{}],
  })
  // 'austen' would fit all 21, but they are in English, so the language alone empties the list.
  // The page is still 1.
  expect(listBookLibrary(db, { query: 'austen', language: 'zh-CN' })).toEqual({
    total: 0,
    page: 1,
    items: [],
    cloudStatus: 'notRequested',
  })
  expect(listBookLibrary(db, { filter: 'official' }).items).toEqual([])
})

test('an official report that an earlier version has kept is listed by what it says itself', () => {
  // Genre and tags are absent from this record, while the fields that `listRetainedBooks` insists
  // on are there, `template` among them.
  const book = {
    pairId: 'pair',
    bookId: 'book',
    title: 'Emma',
    author: 'Jane Austen',
    publishedAt: '2026-05-01T00:00:00Z',
    reportLanguage: 'en-US',
    researchFocus: 'Irony',
    template: { title: 'A match is made' },
  }
  db.prepare(
    'INSERT INTO official_report_imports (pair_id, report_id, book_id, book_json) VALUES (?, ?, ?, ?)',
  ).run('pair', storeReport(), 'book', JSON.stringify(book))
  // The word stands only in the snapshot's tags, so a hit shows that the report has filled the
  // gap. The import also takes the report out of the author's own, which leaves one item, not two.
  expect(listBookLibrary(db, { query: 'matchmaking' }).items).toMatchObject([
    { origin: 'official', title: 'Emma · Irony', genre: 'Comedy of manners' },
  ])
})

test('a note stays with its passage, and only its comment changes', () => {
  const reportId = storeReport()
  // 4 to 9 spans five characters, as many as 'wrong' has. Saving doesn't look the quote up in the
  // report.
  const passage = { reportId, sectionId: 'opening' as const, start: 4, end: 9, quote: 'wrong' }
  const note = saveReportNote(db, { ...passage, comment: 'How soon?' })
  // Without `before` the new comment simply replaces the old one.
  saveReportNote(db, { ...passage, id: note.id, comment: 'At once.' })
  expect(listReportNotes(db, reportId)).toMatchObject([{ ...passage, id: note.id, comment: 'At once.' }])

  // The same note one character further on is another passage.
  const elsewhere = { ...passage, start: 5, end: 10, id: note.id, comment: 'Moved' }
  expect(() => saveReportNote(db, elsewhere)).toThrow('Note not found at this selection.')
  expect(() => saveReportNote(db, { ...passage, sectionId: 'plot', comment: 'No' })).toThrow('section')

  // The note's id is right but the report isn't, so nothing is deleted.
  deleteReportNote(db, { reportId: storeReport(), id: note.id })
  expect(listReportNotes(db, reportId)).toHaveLength(1)
  // Somebody still wrote on in another window.
  deleteReportNote(db, { reportId, id: note.id })
  // The id is no longer found, so the note is inserted again under it.
  saveReportNote(db, { ...passage, id: note.id, comment: 'Still mine.' })
  expect(listReportNotes(db, reportId)).toMatchObject([{ comment: 'Still mine.' }])
})

test('a comment that its author has never seen is not replaced', () => {
  const reportId = storeReport()
  const passage = { reportId, sectionId: 'opening' as const, start: 4, end: 9, quote: 'wrong' }
  const { id } = saveReportNote(db, { ...passage, comment: 'How soon?' })
  const save = (comment: string, before: string) =>
    saveReportNote(db, { ...passage, id, comment, before: { comment: before } }).comment
  expect(save('At once.', 'How soon?')).toBe('At once.')
  // 'At once.' is stored by now, so 'How soon?' is out of date as the comment last seen.
  expect(() => save('Never.', 'How soon?')).toThrow('ALREADY_EXISTS')
  // Its answer was lost, so it comes again.
  expect(save('At once.', 'How soon?')).toBe('At once.')
  // The refused 'Never.' has left no trace, and the repeated request has made no second note.
  expect(listReportNotes(db, reportId)).toMatchObject([{ comment: 'At once.' }])
})

test('other windows hear of a note that is written, changed or deleted', async () => {
  // The push is observed around `writeTransaction`, which the plain connection of the other tests
  // isn't used for.
  const database = new LocalDatabase(':memory:')
  onTestFinished(() => database.close())
  const reportId = await database.writeTransaction((connection) => {
    // Lets `storeReport` and the writes below work on this database.
    db = connection
    return storeReport()
  })
  const push = vi.fn()
  // The targets outlast a test, so they are emptied again afterwards.
  setPushTargets(() => [{ push }])
  onTestFinished(() => setPushTargets(() => []))
  const note = { id: 'n', reportId, sectionId: 'opening' as const, start: 4, end: 9, quote: 'wrong' }
  // The order counts: the first creates the note under a fixed id, the second finds it there, the
  // third removes it.
  for (const write of [
    () => saveReportNote(db, { ...note, comment: 'How soon?' }),
    () => saveReportNote(db, { ...note, comment: 'At once.' }),
    () => deleteReportNote(db, note),
  ]) {
    // Forgets the earlier pushes, so that each write has to cause exactly one.
    push.mockClear()
    await database.writeTransaction(write)
    expect(push.mock.calls).toEqual([['dataChanged', { projectId: null, kinds: ['reports'] }]])
  }
})

test('quotations are those block quotes that name their source, in the words that pages show', () => {
  // Of four block quotes two name a source: the first, with a dash, and the one inside a list,
  // with '来源'. The tip and the plain remark don't count.
  const markdown = `> “Emma” **停了。**她说 &amp; went[^1]
>
> — Chapter 3

> [!TIP]
> Let her be wrong.
>
> — No quotation

> Only a remark.

- > 船靠岸的时候
  >
  > 来源：第 3 章

[^1]: A note.`
  // Bold marks, the footnote's mark and the line with the source are gone, and `&amp;` has become
  // `&`.
  expect(sourceQuotations(markdown).map(({ text }) => text)).toEqual([
    '“Emma” 停了。她说 & went',
    '船靠岸的时候',
  ])
  // Other quotation marks, a missing full stop and a line break give the same key; one changed
  // letter, 'wont' for 'went', gives another.
  expect(reportQuoteKey('"Emma"  停了\n她说 & went')).toBe(sourceQuotations(markdown)[0]?.key)
  expect(reportQuoteKey('Emma 停了 她说 & wont')).not.toBe(sourceQuotations(markdown)[0]?.key)
})
