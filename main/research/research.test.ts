/*
 * Runs scripted conversations against a database and compares what the model was told, what the
 * tools answered and what was stored. A test usually brings a book through the import service,
 * gives `talk.send` a message with the model's answers in order, waits for `talk.settled()`, and
 * then looks at the results from the end of the list. `beforeEach` starts a new conversation and a
 * new import service, and `afterEach` clears the held book texts. `talk.references` is shared
 * state: `bringBook` points it at the new book, and it stays so until a test changes it, so a test
 * of a message that names no book has to empty it first.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { projectAssistantJournal } from '../../shared/assistant/turn/index.ts'
import { type OfficialBook, WITHHELD_NOTICE } from '../../shared/research/index.ts'
import { getActiveAgentCommand, recordPorts } from '../assistant/record/index.ts'
import { parseReferenceDocument } from '../novel/manuscripts/index.ts'
import { localDataPaths } from '../runtime/index.ts'
import { insertRows } from '../runtime/migrations/database-at.ts'
import { skillsSubsystem } from '../skills/index.ts'
import { createTemplate, listTemplates, saveTemplate } from '../templates/index.ts'
import { ScriptedConversation } from '../tools/scripted-conversation.ts'
import { clearImportMaterials } from './books/held-texts.ts'
import { ReferenceImportService } from './books/import-service.ts'
import { getReferenceSource } from './books/index.ts'
import { deleteResearchReport, deleteSource } from './deletion/handlers.ts'
import { listCompletedFindingIds, resolveCompletedFinding } from './earlier/findings.ts'
import { getResearchReport, readPersonalReports, retainOfficialReport } from './index.ts'
import { dropHeldValues } from './material/index.ts'
import { areLongWordsStored, areWordsOwn } from './material/own-words.ts'
import { listUnfinishedTasks } from './tasks/index.ts'
import { mechanismInput, putMechanism } from './templates/mechanisms.ts'

// Replaces just the account service and keeps the rest of the shell module, so code that asks for
// an access token gets a constant one and no sign-in is needed.
vi.mock('../shell/index.ts', async (original) => ({
  ...(await original<object>()),
  authService: () => ({ getAccessToken: () => 'a-token-of-the-account' }),
}))

/** What happens while a report is measured. */
let meanwhile = async () => {}
// The measuring runs here in the same thread, after `meanwhile` has ended. `meanwhile` is read
// when a measurement starts and not when the mock is made, so a test can set it later and slip a
// change in between reading a draft and publishing it.
vi.mock('./measure/measure-in-thread.ts', async () => {
  const { measureReport } = await import('./measure/measured-here.ts')
  const measured = async (job: Parameters<typeof measureReport>[0]) => {
    await meanwhile()
    return measureReport(job)
  }
  return { measureReport: measured }
})

/**
 * The tests look for a piece of this, mostly "so much as turned", in what is stored. That piece
 * holds none of the words that are swapped below, so it also finds the variants of the sentence.
 */
const SENTENCE =
  'When the boat came in at last, nobody on the long grey quay so much as turned to look at him.'
/**
 * Three chapters that differ in their number and one noun: boat in the first, ferry in the second,
 * barge in the third. The noun tells which chapter an answer came from. The sentence about Emma
 * stands outside the passage that is quoted, so it shows whether more than the quotation was kept.
 */
const BOOK = Array.from(
  { length: 3 },
  (_, at) =>
    `Chapter ${at + 1}\n\n${SENTENCE.replace('boat', ['boat', 'ferry', 'barge'][at]!)} Emma waited in the rain.`,
).join('\n\n')

let talk: ScriptedConversation
let imports: ReferenceImportService
beforeEach(async () => {
  // The callback fills the database before the conversation begins. The bundled skills have to be
  // there for the tests that send `/deconstruct`.
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
    return { scopeType: 'global' }
  })
  // The database is handed over as a function, so the service asks `talk` for it at the time of
  // use. Parsing is called directly.
  imports = new ReferenceImportService(
    () => talk.database,
    (job) => parseReferenceDocument(job),
  )
})
afterEach(async () => {
  // The call takes no conversation and no database: the held texts belong to the process, and
  // without this a book of one test could still be readable in the next.
  clearImportMaterials()
  await talk.end()
})

/**
 * Import takes two steps: `stage` parses the bytes and says whether the book is known, and
 * `commit` turns the staging into a source. Bringing the same bytes again takes the second path,
 * in which title, author and revision come from the known book and the `title` argument has no
 * effect.
 */
async function bringBook(text = BOOK, title = 'The Quay') {
  const bytes = new TextEncoder().encode(text)
  const staged = await imports.stage('page', 'r', { name: 'quay.txt', bytes })
  // Without this a book that cannot be parsed would show up later as a puzzling tool result.
  if (staged.status === 'failed') throw new Error(staged.reason)
  const { stagingId, known } = staged.preview
  const named = known ?? { title, bookAuthor: 'Ann Lee' }
  // Undefined for a new book. For a known one it ties the text to the revision that drafts and
  // reports already refer to, which is what lets a draft go on after a restart.
  const reattachRevisionId = known?.revisionId
  const source = await imports.commit('page', {
    stagingId,
    title: named.title,
    bookAuthor: named.bookAuthor,
    reattachRevisionId,
  })
  const { id: sourceId, revisionId, title: label } = source
  // Replaces the list instead of adding to it. A test that needs two books in one message has to
  // keep the first reference before it brings the second.
  talk.references = [{ type: 'research_source', sourceId, revisionId, label }]
  return sourceId
}

/** A report on the book, after one chapter of it. */
async function publishReport() {
  // The shortest way to a report: read one chapter, save a draft with one field, publish. Chapters
  // 2 and 3 stay unread, and `talk.references` still points at the book afterwards, so callers
  // empty it when their next message should name nothing.
  const sourceId = await bringBook()
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes.' })] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  await talk.settled()
  const [made] = talk.database.read(readPersonalReports)
  return { sourceId, made: made! }
}

/**
 * The name is fixed, so this reads from a book called "The Quay" and from no other. Tests with a
 * second book write their own call.
 */
const readChapter = (number: number) => ({
  name: 'read_research_source',
  args: { name: 'The Quay', filter: { number } },
})
const report = (args: object) => ({ name: 'write_deconstruction_report', args })
/**
 * Sends the title along with every save, so a report that is published from such a draft is called
 * "The Quay: why it grips". Later tests look it up by that name.
 */
const save = (analysis: object) => report({ action: 'save_draft', title: 'The Quay: why it grips', analysis })

/**
 * Turns every table into one string, so a search covers columns that a test does not know of. JSON
 * escapes quotes and line breaks, and text that was already JSON is escaped twice, so search for a
 * phrase that has neither.
 */
const everythingStored = () =>
  talk.database.read((db) => {
    const tables = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all() as string[]
    return JSON.stringify(tables.map((name) => db.prepare(`SELECT * FROM "${name}"`).all()))
  })

// Follows one book through two messages: reading and a first draft, then the remaining chapters,
// two refusals and the report. The book's own words may reach the model and the finished
// quotation, but not the other rows.
test('a book is read over several messages and becomes a report, and no other sentence of it is stored', async () => {
  const sourceId = await bringBook()
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes, and **nobody** cares.' })] },
    { text: [`I have begun.\n\nHe writes: ${SENTENCE}`] },
  )
  expect(await talk.settled()).toBe('completed')
  // Shows that the model did get the sentence. Without this the next check would also pass if the
  // chapter had not been read at all.
  expect(talk.toolAnswers()[0]).toContain(SENTENCE)
  expect(everythingStored()).not.toContain('so much as turned')
  expect(everythingStored()).toContain(WITHHELD_NOTICE)

  // The next message names no book.
  talk.references = []
  // The form in which a passage may be quoted: a block quote followed by its source. The same
  // sentence as plain text counts as copied.
  const quotation = `> ${SENTENCE}\n>\n> — Chapter 1`
  // One word differs from the book. Saving accepts this and publishing refuses it, so the two
  // checks are seen apart.
  const wrong = quotation.replace('nobody', 'noone')
  await talk.send(
    'Go on',
    { calls: [report({ action: 'inspect' })] },
    { calls: [readChapter(2), readChapter(3)] },
    { calls: [save({ prose: `Bare.\n\n${SENTENCE}` })] },
    { calls: [save({ prose: `Bare.\n\n${wrong}`, cast: [{ name: 'Emma' }, { name: 'Nobody else' }] })] },
    { calls: [report({ action: 'publish' })] },
    { calls: [save({ prose: `Bare.\n\n${quotation}` })] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // One entry for each of the eight calls above. The bare sentence is refused on saving and leaves
  // the revision at 1, the misquotation is saved as 2, and the corrected quotation as 3. A refused
  // save or publish therefore does not count up.
  expect(talk.results().slice(-8)).toMatchObject([
    { revision: 1, analysis: { plot: 'He comes, and **nobody** cares.' } },
    { number: 2, hasMore: false },
    { number: 3 },
    { code: 'COPIED_PASSAGE', issues: [{ field: 'analysis.prose' }] },
    { revision: 2 },
    { code: 'QUOTATION_MISMATCH', message: expect.stringContaining('analysis.prose: source quotation 1') },
    { revision: 3 },
    { artifactRefs: [{ kind: 'report' }] },
  ])
  const [made] = talk.database.read(readPersonalReports)
  // `toMatchObject` compares the length of arrays, so "Nobody else", a name that the book does not
  // contain, has dropped out of the cast. The quotation opens Chapter 1, which gives unit 0 and
  // position 0.
  expect(talk.database.read((db) => getResearchReport(db, made!.id))).toMatchObject({
    bookTitle: 'The Quay',
    snapshot: {
      scope: { readChapters: 3, fullyReadChapters: 3, knownChapters: 3 },
      statistics: { quotes: [{ unit: 0, at: 0 }] },
      cast: [{ name: 'Emma' }],
    },
  })
  expect(everythingStored()).not.toContain('waited in the rain')
  // Splitting at a phrase gives one part more than it has occurrences, so two parts mean exactly
  // one. The quotation is stored once, and neither the draft nor the messages keep a second copy.
  expect(everythingStored().split('so much as turned')).toHaveLength(2)
  // Publishing ends the `/deconstruct` command, which had stayed active over both messages.
  expect(talk.database.read((db) => getActiveAgentCommand(db, talk.sessionId))).toBeNull()

  const document = { kind: 'research-report', name: made!.title }
  // Called before and after the book is deleted. The report has to be found and read with its
  // quotation both times, and cannot be edited.
  const findReport = async () =>
    expect(
      await talk.call(
        [{ name: 'find_documents', args: { query: 'quay' } }],
        [{ name: 'read_document', args: document }],
      ),
    ).toMatchObject([
      { items: [{ read: document }] },
      { content: expect.stringContaining(SENTENCE), editable: false },
    ])
  await findReport()
  // With `false` as the last argument the report outlives its source.
  await deleteSource(talk.database, sourceId, false)
  await findReport()
})

// Asks the port that decides about storing directly, since a conversation would hardly reach all
// of these places. The run has to have read a chapter first, because the book is what the words
// are compared with.
test('of a run that has read a book no sentence of it is kept, wherever the record would put it', async () => {
  await bringBook()
  await talk.send('/deconstruct', { calls: [readChapter(1)] }, { text: ['Read.'] })
  await talk.settled()
  // `place` is spread last, so it can add to or replace the two ids. The casts let a test name
  // just the fields that matter for its kind.
  const keep = (place: object, value: unknown) =>
    talk.database.read((db) =>
      recordPorts.whatMayBeStored(db, { runId: talk.runId, id: 'part', ...place } as never, value as never),
    ) as unknown
  const own = 'He comes home, and nobody cares.'
  const question = (text: string) => [{ question: text, options: [] }]
  // Each place comes with a function that puts a text into the shape stored there: plain text, a
  // list of questions or JSON arguments. So the same two sentences can be tried everywhere.
  for (const [place, say] of [
    [{ kind: 'said' }, (text: string) => text],
    [{ kind: 'summary' }, (text: string) => text],
    [{ kind: 'title' }, (text: string) => text],
    [{ kind: 'failure' }, (text: string) => text],
    [{ kind: 'mail' }, (text: string) => text],
    [{ kind: 'proposal', toolName: 'ask' }, question],
    [{ kind: 'args', toolName: 'manage_template' }, (text: string) => JSON.stringify({ title: text })],
    [{ kind: 'result', toolName: 'find_documents' }, question],
  ] as const) {
    // The place is part of both sides so that a failure names it. Own words have to come back
    // unchanged, or the guard would also swallow what the model says itself.
    expect([place, keep(place, say(own))]).toEqual([place, say(own)])
    // The place is equal on both sides, so this fails only if the value still holds the phrase
    // from the book.
    expect([place, JSON.stringify(keep(place, say(SENTENCE)))]).not.toMatchObject([
      place,
      expect.stringContaining('so much as turned'),
    ])
  }
  // Here nothing of the value is left: the thought becomes an empty string, and the items become
  // null even though their text is the model's own.
  expect(keep({ kind: 'thought', phase: 'final' }, SENTENCE)).toBe('')
  expect(keep({ kind: 'items' }, [{ text: own }])).toBeNull()
})

test('the end of the longest passage is known as well as its beginning', async () => {
  // Puts the sentence at the far end of a passage of the greatest length used here. It is 93
  // characters long and starts at 19,987 of the body, so it ends at 20,080. The reading covers 100
  // to 20,100, and even with the 11 characters of the heading and blank line counted in, the
  // sentence lies inside it.
  await bringBook(
    `Chapter 1\n\n${'Rain. '.repeat(4000).slice(0, 20_080 - SENTENCE.length)}${SENTENCE} ${'More rain. '.repeat(50)}`,
  )
  const args = { name: 'The Quay', filter: { number: 1 }, offset: 100, limit: 20_000 }
  await talk.send(
    '/deconstruct',
    { calls: [{ name: 'read_research_source', args }] },
    { text: [`He writes: ${SENTENCE}`] },
  )
  expect(await talk.settled()).toBe('completed')
  // The read has to reach the sentence, or the check on storage would prove nothing.
  expect(talk.toolAnswers()[0]).toContain(SENTENCE)
  expect(everythingStored()).not.toContain('so much as turned')
})

test('whoever words a message anew loses nothing that was read of the book, and may give it up', async () => {
  await bringBook()
  // Looks the id up at each call, because the message may have another id after it was replaced.
  const again = () =>
    talk.database.read(
      (db) => db.prepare("SELECT id FROM ai_assistant_messages WHERE role = 'user'").pluck().get() as string,
    )
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1), readChapter(2)] },
    { calls: [save({ plot: 'He comes.' })] },
    { text: ['So far.'] },
  )
  await talk.settled()
  talk.references = []
  // The next send takes the place of the first message instead of following it.
  talk.replaceMessageId = again()
  await talk.send('Forget it. Good morning!', { text: ['Good morning.'] })
  await talk.settled()
  // The new wording no longer has the command, so the command is given up. What was read and
  // drafted is not, as the next message shows.
  expect(talk.database.read((db) => getActiveAgentCommand(db, talk.sessionId))).toBeNull()

  talk.replaceMessageId = again()
  await talk.send(
    '/deconstruct after all',
    { calls: [readChapter(3)] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  await talk.settled()
  const [made] = talk.database.read(readPersonalReports)
  // Chapters 1 and 2 were read under the first wording, chapter 3 under the last, and they count
  // together. Publishing without another save shows that the draft came through as well.
  expect(talk.database.read((db) => getResearchReport(db, made!.id))?.snapshot.scope).toMatchObject({
    readChapters: 3,
  })
})

// A publish call can carry title and analysis. When it is refused, its fields are still kept, so
// the second call sends just `prose`, and `plot` and the title come from the first.
test('of a report that is refused only the wrong field is said again', async () => {
  await bringBook()
  const publish = (args: object) => report({ action: 'publish', ...args })
  const prose = `> ${SENTENCE}\n>\n> — Chapter 1`
  const analysis = { plot: 'He comes.', prose: prose.replace('nobody', 'noone') }
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [publish({ title: 'The Quay: why it grips', analysis })] },
    { calls: [publish({ analysis: { prose } })] },
    { text: ['Done.'] },
  )
  await talk.settled()
  expect(talk.results().slice(-2)).toMatchObject([{ code: 'QUOTATION_MISMATCH' }, { status: 'committed' }])
  const [made] = talk.database.read(readPersonalReports)
  expect(talk.database.read((db) => getResearchReport(db, made!.id))?.snapshot).toMatchObject({
    plot: 'He comes.',
    prose,
  })
})

test('a draft of an earlier version goes on, and names the places of its book as readers do', async () => {
  // The prologue has no chapter number, so position and number part ways: position 1 is the
  // prologue, 2 is Chapter 1 and 3 is Chapter 2. The expectations below rest on this shift.
  await bringBook(`Prologue\n\n${SENTENCE.replace('boat', 'raft')} Emma wrote it down.\n\n${BOOK}`)
  const readPrologue = { name: 'read_research_source', args: { name: 'The Quay', chapter: 'Prologue' } }
  await talk.send(
    '/deconstruct',
    { calls: [readPrologue, readChapter(1), readChapter(2)] },
    { calls: [save({ plot: 'He comes.' })] },
    { text: ['So far.'] },
  )
  await talk.settled()
  // Places as positions in the book. The promise is made at 3 and kept at 1, which is the wrong
  // way round, so this draft can be read but not published as it is.
  const stored = {
    plot: 'He comes.',
    promises: [{ label: 'raft', setup: 3, payoff: 1 }],
    rhythm: [{ label: 'ferry', chapter: 3 }],
  }
  // Written past the tool, since a save would take places as readers name them. There is no WHERE
  // because the test has a single draft.
  await talk.database.writeTransaction((db) =>
    db.prepare('UPDATE research_analysis_drafts SET analysis_json = ?').run(JSON.stringify(stored)),
  )
  // The same promise the right way round and in the new form: "Prologue" by its title, Chapter 2
  // by its number.
  const promise = { label: 'raft', setup: 'Prologue', payoff: 2 }
  await talk.send(
    'Go on',
    { calls: [report({ action: 'inspect' })] },
    { calls: [save({ prose: 'Bare.' })] },
    { calls: [report({ action: 'publish' })] },
    { calls: [save({ promises: [{ ...promise, setup: 'Preface' }] })] },
    { calls: [save({ promises: [promise] })] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  await talk.settled()
  // Position 3 is shown as chapter 2 and position 1 as "Prologue". The save of `prose` leaves the
  // old promise in the draft, so publishing stops at it, and an unknown chapter name is already
  // refused on saving. Correcting the promise alone is enough for the report.
  expect(talk.results().slice(-6)).toMatchObject([
    { analysis: { promises: [{ setup: 2, payoff: 'Prologue' }], rhythm: [{ chapter: 2 }] } },
    { status: 'committed' },
    { ok: false, issues: [{ message: expect.stringContaining('kept after it is given') as string }] },
    { ok: false, issues: [{ message: expect.stringContaining('No such chapter') as string }] },
    { status: 'committed' },
    { artifactRefs: [{ kind: 'report' }] },
  ])
  const [made] = talk.database.read(readPersonalReports)
  // The report holds positions again: "Prologue" becomes 1 and chapter 2 becomes 3. Statistics
  // cover the three chapters that were read, and the prologue has null for its number.
  expect(talk.database.read((db) => getResearchReport(db, made!.id))?.snapshot).toMatchObject({
    promises: [{ setup: 1, payoff: 3 }],
    rhythm: [{ chapter: 3 }],
    statistics: { chapters: [{ number: null }, { number: 1 }, { number: 2 }] },
  })
})

// Save and publish stand in the same answer of the model, which has not seen the result of the
// save when it asks to publish. The first draft alone could be published, but that would give a
// report without the change just asked for.
test('a report is not published together with a save that was refused', async () => {
  await bringBook()
  const publish = report({ action: 'publish' })
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes.' })] },
    { calls: [save({ prose: SENTENCE }), publish] },
    { calls: [save({ style: 'Bare.' }), publish] },
    { calls: [save({ prose: 'Bare.' }), publish] },
    { text: ['Done.'] },
  )
  await talk.settled()
  const notPublished = { ok: false, message: expect.stringContaining('Nothing was published') as string }
  // Two results for each of the three answers. Both refused saves leave the draft at revision 1,
  // so the one that succeeds makes 2.
  expect(talk.results().slice(-6)).toMatchObject([
    { code: 'COPIED_PASSAGE' },
    notPublished,
    { ok: false },
    notPublished,
    { revision: 2 },
    { artifactRefs: [{ kind: 'report' }] },
  ])
})

test('a draft that changes while it is measured is not published', async () => {
  await bringBook()
  // Runs after publishing has begun and before the measured figures come back. The report would
  // otherwise join figures from "He comes." with a draft that now says "He stays."
  meanwhile = async () => {
    await talk.database.writeTransaction((db) =>
      db.exec(`UPDATE research_analysis_drafts SET analysis_json = '{"plot":"He stays."}'`),
    )
  }
  // The variable belongs to the module, so it is put back even if the test fails. Otherwise the
  // reports of later tests would meet the same conflict.
  onTestFinished(() => void (meanwhile = async () => {}))
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes.' })] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Once more.'] },
  )
  await talk.settled()
  expect(talk.results().at(-1)).toMatchObject({ code: 'CONFLICT' })
  expect(talk.database.read(readPersonalReports)).toEqual([])
})

test('after a restart the same file brings back the book, and the draft goes on', async () => {
  await bringBook()
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes.' })] },
    { text: ['So far.'] },
  )
  await talk.settled()
  // Together these two stand for a restart: the rows in the database stay, while the book's text
  // and the values held for the conversation are gone.
  clearImportMaterials()
  dropHeldValues(talk.sessionId)

  talk.references = []
  await talk.send('Go on', { calls: [readChapter(2)] }, { text: ['I need the file.'] })
  await talk.settled()
  // Compares the whole list and not its end. The chapter and the draft come from before the
  // restart, and the third call finds the book known but its text out of reach.
  expect(talk.results()).toMatchObject([
    { digest: expect.any(String) },
    { revision: 1 },
    { status: 'unavailable' },
  ])

  // The bytes are the same, so `stage` recognises the book and `commit` reattaches the text to the
  // old revision. A new revision would leave the draft behind.
  await bringBook()
  await talk.send(
    'Here it is',
    { calls: [readChapter(2)] },
    { calls: [report({ action: 'inspect' })] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  await talk.settled()
  // The draft is still at revision 1 with its plot, and one chapter from before and one from after
  // the restart are enough to publish it.
  expect(talk.results().slice(-2)).toMatchObject([
    { revision: 1, analysis: { plot: 'He comes.' } },
    { status: 'committed' },
  ])
  expect(talk.database.read(readPersonalReports)).toHaveLength(1)
})

test('a message about two books at once is refused', async () => {
  await bringBook()
  // Kept now, because bringing the second book replaces the list.
  const [first] = talk.references
  await bringBook('Chapter 1\n\nThe widow counted her keys.', 'Keys')
  talk.references = [first!, first!, ...talk.references]
  // The refusal comes from `send` itself, before a run starts, which is why no answers are
  // scripted.
  await expect(talk.send('/deconstruct')).rejects.toThrow('one source')
})

test('a long request is read and not stored, and sent twice it is one run', async () => {
  await bringBook()
  // The sentence is 28 characters with its space, so 50 of them make 1,400 characters of
  // instructions.
  const content = `/deconstruct ${'This is how I want it done. '.repeat(50)}`
  const { sessionId, model, language } = talk
  // Calls the channel directly instead of `send`, because both attempts have to carry the same
  // message id. That id is what makes the second one a repetition.
  const turn = { sessionId, userMessageId: crypto.randomUUID(), content, model, language }
  // One answer for two calls: a second run would find none left.
  talk.answers = [{ text: ['Yes.'] }]
  const first = await talk.ask('aiAssistantRunCreate', turn)
  const second = await talk.ask('aiAssistantRunCreate', turn)
  expect(second.runId).toBe(first.runId)
  // `send` was not used, so the run that `settled` waits for has to be set by hand.
  talk.runId = first.runId
  await talk.settled()
  // The model gets the full request, the database does not. The title of the conversation in the
  // list takes nothing from it either.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('This is how I want it done.')
  expect(everythingStored()).not.toContain('This is how I want it done.')
  expect(await talk.ask('aiAssistantListSessions', { scopeType: 'global' })).toMatchObject([
    { title: 'Deconstruct a book' },
  ])
})

test('a long reason for a refusal is stored, but for what it repeats of a chapter that nobody has read', async () => {
  await bringBook()
  const letters = { name: 'letters', description: 'How he writes.', body: 'Short.' }
  const create = { name: 'manage_skill', args: { action: 'create', ...letters } }
  await talk.send('/deconstruct', { calls: [readChapter(1)] }, { calls: [create] }, { text: ['I see.'] })
  expect(await talk.settled()).toBe('waiting_user')
  const [card] = await talk.cards()
  // Well over 1,200 characters of the user's own words, and then the sentence as it stands in
  // Chapter 3. Only Chapter 1 was read, so the comparison has to cover the whole book and not just
  // the passages the model saw.
  const reason = `${'He writes at length. '.repeat(60)}\n\nLike this: ${SENTENCE.replace('boat', 'barge')}`
  const { interactionId } = card!
  const refuse = (words: string) =>
    talk.ask('aiAssistantApprovalRespond', { ...talk.run, interactionId, approved: false, reason: words })
  // From two windows the first one counts.
  expect(
    await Promise.allSettled([refuse(reason), refuse(reason), refuse(`Or not: ${reason}`)]),
  ).toMatchObject([
    { value: { outcome: 'recorded' } },
    { value: { outcome: 'already_recorded' } },
    { reason: { message: expect.stringContaining('CONFLICT') as string } },
  ])
  expect(await talk.settled()).toBe('completed')
  // The model gets the reason whole, quotation included. The three checks on storage and ownership
  // below concern what is kept of it.
  expect(talk.toolAnswers().at(-1)).toContain(reason.trim())
  expect(everythingStored()).toContain('He writes at length.')
  expect(everythingStored()).not.toContain('the barge came in')
  const willBeStored = () => {
    const message = { sessionId: talk.sessionId, isAboutBook: false, revisionIds: [] }
    return talk.database.read((db) => areLongWordsStored(db, message))
  }
  expect(willBeStored()).toBe(true)
  // No revision is passed, and the words from Chapter 3 are still recognised: the book is found
  // through the conversation.
  const isOwn = (words: string) =>
    areWordsOwn(talk.database, { sessionId: talk.sessionId, revisionIds: [], words })
  expect([await isOwn('He writes at length.'), await isOwn(reason)]).toEqual([true, false])
  clearImportMaterials()
  // With the texts gone there is nothing to hold long words against, so they are no longer stored,
  // not even the user's own.
  expect(willBeStored()).toBe(false)
})

test('an answer is shown paragraph by paragraph, each once it was held against the book', async () => {
  await bringBook()
  const pause = { pauseMs: 300 }
  // Cut so that paragraph ends do not fall on the ends of the pieces. "He waits." is complete once
  // the second piece brings the blank line, and the paragraph with the doubled sentence once the
  // fourth does. "Nobody " arrives in that same piece and has to wait.
  const text = ['He waits.\n', `\n${SENTENCE} `, SENTENCE, '\n\nNobody ', 'comes.']
  await talk.send('/deconstruct', { calls: [readChapter(1)] }, { text, ...pause })
  // Builds what a reader sees from the events so far. Items that are not text become empty arrays,
  // which `flatMap` drops.
  const shown = async () => {
    const { items } = projectAssistantJournal(talk.runId, await talk.events())
    return items.flatMap((item) => (item.kind === 'text' ? item.text.trim() : []))
  }
  // Polling has to catch each state while it lasts. The pause of 300 ms between pieces is longer
  // than the default polling interval of 50 ms.
  await expect.poll(shown).toEqual(['He waits.'])
  await expect.poll(shown).toEqual([`He waits.\n\n${WITHHELD_NOTICE}`])
  // Proves that the notice was shown while the answer was still coming and not put in at the end.
  expect(await talk.status()).toBe('running')
  await talk.settled()
  expect(await shown()).toEqual([`He waits.\n\n${WITHHELD_NOTICE}\n\nNobody comes.`])
})

// The second book's run is halted at a question when the first book is deleted. Clearing up after
// the first must take neither the chapter that the run has read nor the protection of its words.
test('a book that is deleted takes nothing from another one that the conversation reads meanwhile', async () => {
  const sourceId = await bringBook()
  await talk.send('/deconstruct', { calls: [readChapter(1)] }, { text: ['So far.'] })
  await talk.settled()
  const words = 'The widow counted her seventeen keys twice before she opened the door to the sea.'
  await bringBook(`Chapter 1\n\n${words}`, 'Keys')
  const read = { name: 'read_research_source', args: { name: 'Keys', filter: { number: 1 } } }
  const options = [{ label: 'This' }, { label: 'That' }]
  const ask = { name: 'ask', args: { questions: [{ question: 'Which way?', options }] } }
  await talk.send('And this one', { calls: [read] }, { calls: [ask] }, { text: [words] })
  expect(await talk.settled()).toBe('waiting_user')
  // Happens between the reading of "Keys" and the answer that repeats it, which is the moment at
  // which the held text is needed again.
  await deleteSource(talk.database, sourceId, true)
  const { interactionId } = (await talk.cards())[0]!
  const answers = [{ question: 'Which way?', answers: ['This'] }]
  await talk.ask('aiAssistantAskRespond', { ...talk.run, interactionId, answers })
  expect(await talk.settled()).toBe('completed')
  // The last tool answer is the reply to the question, the one before it the chapter. The model
  // still has that chapter in full, and its repetition in the final text is not stored.
  expect(talk.toolAnswers().at(-2)).toContain(words)
  expect(everythingStored()).not.toContain('seventeen keys')
})

test('a second book is taken apart while the first is unfinished, and each keeps its draft', async () => {
  await bringBook()
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes.' })] },
    { text: ['So far.'] },
  )
  await talk.settled()
  await bringBook('Chapter 1\n\nThe widow counted her keys.', 'Keys')
  const read = { name: 'read_research_source', args: { name: 'Keys', filter: { number: 1 } } }
  const inspect = { calls: [report({ action: 'inspect' })] }
  await talk.send(
    '/deconstruct',
    inspect,
    { calls: [read] },
    { calls: [save({ plot: 'She counts.' })] },
    { text: ['So far.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // The message points at the second book, so `inspect` asks for a reading first instead of
  // showing the draft of the first. Its own draft then starts at revision 1.
  expect(talk.results().slice(-3)).toMatchObject([{ code: 'READ_REQUIRED' }, { number: 1 }, { revision: 1 }])

  talk.references = []
  await talk.send('Go on with the first', inspect, { calls: [readChapter(2)] }, inspect, { text: ['On.'] })
  expect(await talk.settled()).toBe('completed')
  // No book is named and two are unfinished, so `inspect` cannot choose. Reading a chapter of "The
  // Quay" settles it, and the same call then shows that book's draft and not the later one.
  expect(talk.results().slice(-3)).toMatchObject([
    { code: 'SEVERAL_SOURCES' },
    { number: 2 },
    { analysis: { plot: 'He comes.' } },
  ])
})

test('after its report the conversation can look into the book again, and into the report without asking', async () => {
  const { made } = await publishReport()
  talk.references = []
  const readReport = (offset: number) => ({
    name: 'read_research_report',
    args: { name: made.title, offset, limit: 5 },
  })
  await talk.send(
    'How does chapter 2 begin?',
    { calls: [readChapter(2)] },
    { calls: [readReport(0)] },
    { text: ['With a ferry.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // Finished with "completed" and not "waiting_user": neither the book nor the report made here
  // needed a new permission.
  expect(talk.results().slice(-2)).toMatchObject([{ number: 2 }, { status: 'available' }])
  // Nothing was begun that "go on" could mean.
  expect(talk.database.read((db) => listUnfinishedTasks(db, talk.sessionId))).toEqual([])
})

test('a report from elsewhere is read on after one yes, and a template can be made of an official one', async () => {
  const { made } = await publishReport()
  const { snapshot } = talk.database.read((db) => getResearchReport(db, made.id))!
  // Borrows the snapshot of the report just made and gives it another book, so the two reports
  // have different names and cannot be mixed up here.
  const book = {
    pairId: 'pair',
    bookId: 'book',
    title: 'The Pier',
    author: 'Ann Lee',
    reportLanguage: 'en-US',
  }
  const name = 'The Pier'
  await talk.database.writeTransaction((db) =>
    retainOfficialReport(db, { book: book as OfficialBook, snapshot }),
  )
  const page = (offset: number) => ({
    calls: [{ name: 'read_research_report', args: { name, origin: 'local', offset, limit: 5 } }],
  })
  const authorize = { name: 'authorize_research_template', args: { name, templateTitle: 'Nobody waits' } }
  await talk.send('A template of it', page(0), page(5), { calls: [authorize] }, { text: ['Soon.'] })
  // Three calls, two questions. The first yes allows reading, and the second page passes without
  // asking. The second yes is for the template.
  expect(await talk.settled()).toBe('waiting_user')
  expect(await talk.decide(true)).toBe('waiting_user')
  expect(await talk.decide(true)).toBe('completed')
  expect(talk.results().slice(-3)).toMatchObject([{ offset: 0 }, { offset: 5 }, { status: 'editing' }])
})

test('a template is made of the official report that the message points at, not of one’s own of that name', async () => {
  const { made } = await publishReport()
  const { snapshot } = talk.database.read((db) => getResearchReport(db, made.id))!
  // Exactly the title of the report that `publishReport` made, so the name alone fits two reports.
  const title = 'The Quay: why it grips'
  const book = { pairId: 'pair', bookId: 'book', title, author: 'Ann Lee', reportLanguage: 'en-US' }
  const reportId = await talk.database.writeTransaction((db) =>
    retainOfficialReport(db, { book: book as OfficialBook, snapshot }),
  )
  // The newest template task is the one with the highest rowid, so this gives the report that the
  // last authorisation chose.
  const reportOf = () =>
    talk.database.read((db) =>
      db
        .prepare(
          "SELECT report_revision_id FROM deconstruction_tasks WHERE phase = 'template' ORDER BY rowid DESC",
        )
        .pluck()
        .get(),
    )
  const authorize = async (args: object) => {
    const call = { name: 'authorize_research_template', args: { name: title, ...args } }
    await talk.send('A template of it', { calls: [call] }, { text: ['Soon.'] })
    await talk.settled()
    expect(await talk.decide(true)).toBe('completed')
    return reportOf()
  }
  // The reference outranks the name. Without one, `origin` decides, and without either the user's
  // own report is taken.
  talk.references = [{ type: 'research_report', reportId, sectionId: 'body', label: title }]
  expect(await authorize({ templateTitle: 'One' })).toBe(reportId)
  talk.references = []
  expect(await authorize({ templateTitle: 'Two', origin: 'official' })).toBe(reportId)
  expect(await authorize({ templateTitle: 'Three' })).toBe(made.id)
})

test('a message that points at a deleted report is sent, and says so', async () => {
  // No report has this id, which is how a deleted one looks to the message. The run still
  // completes, and the model is told why there is nothing to read.
  const reportId = crypto.randomUUID()
  talk.references = [{ type: 'research_report', reportId, sectionId: 'body', label: 'Emma' }]
  await talk.send('What does it say?', { text: ['It is gone.'] })
  expect(await talk.settled()).toBe('completed')
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('was deleted')
})

test('a novel shows the report that was named on the way to it', async () => {
  const { made } = await publishReport()
  talk.references = [{ type: 'research_report', reportId: made.id, sectionId: 'body', label: 'The Quay' }]
  await talk.send('A novel like it', { text: ['Where does it play?'] })
  await talk.settled()
  talk.references = []
  const novel = { name: 'create_project', args: { title: 'Tides', genre: 'Mystery' } }
  await talk.send('In a ferry town', { calls: [novel] }, { text: ['Done.'] })
  await talk.settled()
  expect(await talk.decide(true)).toBe('completed')
  const linked = 'SELECT report_id FROM project_research_reports'
  // The report was named in the first message and the project made in the second, which names
  // nothing. The link therefore comes from the conversation and not from the message that creates
  // the novel.
  expect(talk.database.read((db) => db.prepare(linked).pluck().all())).toEqual([made.id])
})

test('a template is made of a report once its author agrees, and goes on after an interruption', async () => {
  const { sourceId, made } = await publishReport()
  const authorize = {
    name: 'authorize_research_template',
    args: { name: 'The Quay: why it grips', templateTitle: 'Nobody waits' },
  }
  const component = (kind: string, value: object) => ({
    name: 'manage_template_components',
    args: { action: 'upsert', kind, component: value },
  })
  const hero = { key: 'hero', label: 'Who comes home?', description: '', defaultValue: 'Ann' }
  // The parameter is given before the character whose name refers to it as `{{hero}}`. Each of the
  // two calls counts the draft up by one, giving revisions 1 and 2.
  await talk.send(
    'Make a template of it',
    { calls: [authorize] },
    { calls: [component('parameter', hero), component('asset', { type: 'character', name: '{{hero}}' })] },
    { text: ['More tomorrow.'] },
  )
  expect(await talk.settled()).toBe('waiting_user')
  expect(await talk.decide(true)).toBe('completed')
  expect(talk.results().slice(-2)).toMatchObject([{ revision: 1, componentId: 'hero' }, { revision: 2 }])

  // The template hangs on the report, which stays.
  await deleteSource(talk.database, sourceId, false)
  talk.references = []
  const publish = { name: 'manage_template', args: { action: 'publish' } }
  // Permission does not carry over to a new message, so the first publish is denied. Authorising
  // again takes up the existing draft with its two components instead of starting an empty one,
  // and then it can be published.
  await talk.send(
    'Go on',
    { calls: [publish] },
    { calls: [authorize] },
    { calls: [publish] },
    { text: ['Done.'] },
  )
  await talk.settled()
  await talk.decide(true)
  expect(talk.results().slice(-3)).toMatchObject([
    { code: 'SCOPE_DENIED' },
    { isContinued: true },
    { status: 'committed', title: 'Nobody waits' },
  ])
  expect(talk.database.read((db) => getResearchReport(db, made.id))?.templates).toMatchObject([
    { title: 'Nobody waits' },
  ])
})

test('whoever runs out of credit in the middle of a book goes on with it once there is some', async () => {
  await bringBook()
  await talk.send(
    '/deconstruct',
    { calls: [readChapter(1)] },
    { calls: [save({ plot: 'He comes.' })] },
    { status: 402, body: { error: { message: 'No credit left' } } },
  )
  // The provider's 402 ends the run as an error, but the chapter and the draft from before it are
  // kept. The next message can publish after reading one more chapter, without naming the book.
  expect(await talk.settled()).toBe('error')
  talk.references = []
  await talk.send(
    'Go on',
    { calls: [readChapter(2)] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  expect(talk.toolAnswers().at(-2)).toContain('ferry')
  expect(talk.database.read(readPersonalReports)).toHaveLength(1)
})

test('a template that is made outlives its report, and nobody goes on with one that is not', async () => {
  const { id, title: name } = (await publishReport()).made
  const person = {
    name: 'manage_template_components',
    args: { action: 'upsert', kind: 'asset', component: { type: 'character', name: 'Ann' } },
  }
  // Authorises a template and adds a character, then plays whatever answers the caller gives. With
  // a publish call among them the template gets finished, without one it stays a draft.
  const begin = async (templateTitle: string, ...answers: ScriptedConversation['answers']) => {
    const authorize = { name: 'authorize_research_template', args: { name, templateTitle } }
    await talk.send('A template, please', { calls: [authorize] }, { calls: [person] }, ...answers)
    await talk.settled()
    await talk.decide(true)
  }
  await begin(
    'Made',
    { calls: [{ name: 'manage_template', args: { action: 'publish' } }] },
    { text: ['Yes.'] },
  )
  await begin('Begun', { text: ['More tomorrow.'] })
  // Deleted while one template is finished and one is open. The finished one is a document in its
  // own right, while the open draft still depends on its report and is refused.
  await deleteResearchReport(talk.database, id)
  await talk.send('Go on', { calls: [person] }, { text: ['A pity.'] })
  await talk.settled()
  expect(talk.results().at(-1)).toMatchObject({ code: 'REPORT_UNAVAILABLE' })
  expect(talk.database.read((db) => listTemplates(db, {})).items).toMatchObject([{ title: 'Made' }])
})

/**
 * Shared by the two tests below. Its rules show up as a section of their own, "Template content",
 * when a template is read.
 */
const RULES = { summary: 'Boats.', useCases: [], rulesTemplate: { content: 'Short sentences.' } }

test('the assistant finds each template of its author, however many there are, also by the book behind it', async () => {
  const list = async (args: object) => {
    const [found] = await talk.call([{ name: 'list_templates', args: { origin: 'local', ...args } }])
    return (found as { items: { title: string }[] }).items.map(({ title }) => title)
  }
  const make = (title: string, provenance?: Parameters<typeof createTemplate>[2]) =>
    talk.database.writeTransaction((db) =>
      createTemplate(
        db,
        { title, sections: [], structure: RULES, intentId: crypto.randomUUID() },
        provenance,
      ),
    )
  const book = { bookTitle: 'Persuasion', bookAuthor: 'Jane Austen', limitation: '' }
  await make('The oldest', { provenance: { ...book, reportRevisionId: 'r' } })
  // Others are made within the same millisecond.
  await talk.database.writeTransaction((db) => db.exec('UPDATE templates SET updated_at = 0'))
  for (let at = 1; at <= 100; at++) await make(`Harbour ${at}`)
  // A hundred newer ones come first, so offset 100 is the 101st and last. A list that stopped at a
  // hundred would miss it.
  expect(await list({ offset: 100 })).toEqual(['The oldest'])
  // The title says neither word. Both are found in the provenance, regardless of case, and
  // "austen" is just a part of the author's name.
  expect(await list({ query: 'persuasion' })).toEqual(['The oldest'])
  expect(await list({ author: 'austen' })).toEqual(['The oldest'])
})

test('pages of a template belong to one text, and each of its sections can be read alone', async () => {
  // 20 characters repeated 20 times make 400, so a page of 100 cannot hold one section.
  const method = { kind: 'method', category: 'conflict', content: 'Every answer costs. '.repeat(20) } as const
  const sections = ['The price', 'The debt'].map((title, at) => ({ ...method, id: `s${at}`, title }))
  const content = { title: 'Harbour', sections, structure: RULES }
  const { id, contentHash } = await talk.database.writeTransaction((db) =>
    createTemplate(db, { ...content, intentId: crypto.randomUUID() }),
  )
  talk.references = [{ type: 'template', templateId: id, label: 'Harbour' }]
  // `args` comes last, so a call can raise the limit of 100 to get a section in one piece.
  const read = (args: object) => [{ name: 'read_template', args: { name: 'Harbour', limit: 100, ...args } }]
  const [whole, debt, none] = await talk.call(
    read({}),
    read({ section: 'The debt', limit: 20_000 }),
    read({ sectionNumber: 9 }),
  )
  expect(whole).toMatchObject({
    nextOffset: 100,
    sections: [{ section: 'The price' }, { sectionNumber: 2 }, { section: 'Template content' }],
  })
  expect(debt).toMatchObject({ content: method.content, hasMore: false })
  expect(none).toMatchObject({ code: 'DOCUMENT_NOT_FOUND' })
  // The hash states which text the change is based on. Taking the sections out makes the text a
  // different one.
  await talk.database.writeTransaction((db) =>
    saveTemplate(db, { ...content, sections: [], id, expectedContentHash: contentHash }),
  )
  // Offset 100 continued the old text and would now land somewhere else, so it is refused.
  // Starting again at the beginning is allowed.
  const [stale, anew] = await talk.call(read({ offset: 100 }), read({}))
  expect(stale).toMatchObject({ code: 'STALE_PAGE' })
  expect(anew).toMatchObject({ status: 'available' })
})

test('a conversation that is recorded keeps what is said, until it reads a page or a book', async () => {
  const { logsPath } = localDataPaths()
  const control = join(logsPath, 'harness-diagnostics-control.json')
  const lease = { id: crypto.randomUUID(), sessionId: talk.sessionId, includeChildren: true }
  mkdirSync(logsPath, { recursive: true })
  // The file switches recording on for this conversation and runs out after ten minutes, far
  // longer than the test takes.
  writeFileSync(control, JSON.stringify({ ...lease, expiresAt: Date.now() + 10 * 60_000 }))
  // A control file left behind would outlast this test, so it goes even if a check fails.
  onTestFinished(() => rmSync(control, { force: true }))
  /** Of the run that was sent last, once it has ended. */
  const recorded = async () => {
    const folder = join(logsPath, 'harness-diagnostics')
    const read = () => {
      const name = readdirSync(folder).find((file) => file.includes(talk.runId) && file.endsWith('.json'))
      return name ? readFileSync(join(folder, name), 'utf8') : ''
    }
    // The file is found by the id of the run and may still be missing or unfinished when the run
    // has settled. Until it exists `read` gives an empty string, which simply makes the poll go
    // on.
    await expect.poll(read).toContain('"terminal"')
    return read()
  }
  await talk.send('Good morning.', { text: ['The quay is empty.'] })
  expect(await talk.settled()).toBe('completed')
  expect(await recorded()).toContain('The quay is empty.')

  // The call is enough, although "x" is not an absolute URL. The check looks at the message after
  // this one, which reads nothing itself: once outside material has come in, later bodies are left
  // out too.
  await talk.send(
    'What does the page say?',
    { calls: [{ name: 'web_fetch', args: { url: 'x' } }] },
    { text: ['Nothing.'] },
  )
  expect(await talk.settled()).toBe('completed')
  await talk.send('And what do you make of it?', { text: ['Ask the gulls.'] })
  expect(await talk.settled()).toBe('completed')
  expect(await recorded()).toContain('research_material_bodies_omitted')

  await bringBook()
  await talk.send('/deconstruct', { calls: [readChapter(1)] }, { text: [SENTENCE] })
  expect(await talk.settled()).toBe('completed')
  const file = await recorded()
  expect(file).toContain('research_material_bodies_omitted')
  // The answer repeats the book word for word, so it would be in the record if bodies were still
  // kept.
  expect(file).not.toContain('long grey quay')
})

test('a book that an earlier version has half read goes on, with what was found in it', async () => {
  // The line before Chapter 1 becomes a unit of its own, called "Opening". Chapter 1 is therefore
  // `chapters[1]`.
  const sourceId = await bringBook(`The Quay\n\n${BOOK}`)
  talk.references = []
  await talk.database.writeTransaction((db) => {
    const { revisionId, chapters } = getReferenceSource(
      db,
      db
        .prepare('SELECT latest_revision_id FROM reference_sources WHERE id = ?')
        .pluck()
        .get(sourceId) as string,
    )!
    const task = { id: 'task', create_intent_id: 'task', request_hash: 'h', config_hash: 'h', queue_order: 0 }
    const unit = { task_id: 'task', input_hash: 'h', chapter_id: chapters[1]!.id, title: 'Chapter 1' }
    const finding = (title: string) => ({ title, content: `${title} counts.` })
    // Inserts rows directly to build a half-finished state: an interrupted task, Chapter 1 read to
    // offset 40 of 80, notes with two findings, and a template draft that uses the second one.
    insertRows(db, {
      deconstruction_tasks: [
        {
          ...task,
          config_json: '{"title":"The Quay"}',
          status: 'interrupted',
          phase: 'analysis',
          agent_session_id: talk.sessionId,
          source_revision_id: revisionId,
        },
      ],
      research_run_owners: [
        { task_id: 'task', session_id: talk.sessionId, run_id: '', source_key: `local:${revisionId}` },
      ],
      deconstruction_units: [
        { ...unit, id: 'a', unit_key: 'a', start_offset: 0, end_offset: 40, ordinal: 1, status: 'completed' },
        { ...unit, id: 'b', unit_key: 'b', start_offset: 40, end_offset: 80, ordinal: 2, status: 'pending' },
      ],
      deconstruction_reading_groups: [
        {
          id: 'group',
          task_id: 'task',
          group_key: 'a',
          session_id: 's',
          unit_ids_json: '["a"]',
          status: 'completed',
          note_id: 'note',
          notes_json: JSON.stringify({ findings: [finding('Rain'), finding('Silence')] }),
          draft_json: '{"findings":["f1","f2"]}',
        },
      ],
      agent_template_drafts: [
        {
          id: 'draft',
          session_id: talk.sessionId,
          task_id: 'task',
          language: 'en-US',
          title: 'Quays',
          use_cases_json: '[]',
          mechanisms_json: JSON.stringify([
            { id: 'm', title: 'Wait', afterMechanismIds: [], findingIds: ['f2'] },
          ]),
        },
      ],
    })
  })
  talk.database.read((db) => {
    // The ids come from the draft of the reading group and the titles from its notes, matched by
    // order. So f2 is the second finding, at index 1, and an id that is in neither throws.
    expect(listCompletedFindingIds(db, 'task')).toEqual([
      { id: 'f1', title: 'Rain' },
      { id: 'f2', title: 'Silence' },
    ])
    expect(resolveCompletedFinding(db, 'task', 'f2')).toMatchObject({ noteId: 'note', findingIndex: 1 })
    expect(() => resolveCompletedFinding(db, 'task', 'gone')).toThrow('unavailable')
  })
  // The mechanism lists f2 alone, so the answer has to bring "Silence" and leave "Rain" out.
  const chosen = { name: 'manage_template', args: { action: 'get', mechanismId: 'm' } }
  await talk.send(
    'Go on',
    {
      calls: [{ name: 'read_document', args: { kind: 'research-notes', name: 'The Quay' } }, readChapter(2)],
    },
    { calls: [chosen] },
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  const [notes, chapter, template] = talk.toolAnswers()
  expect(notes).toContain('Silence counts.')
  // The answer is JSON, in which a line break is a backslash and an n. `\W+` takes the backslash,
  // and the n stands literally before each entry. Chapter 1 is listed from 40 because its first
  // part is done.
  expect(notes).toMatch(/Not read yet:\W+nOpening\W+n1. Chapter 1, from offset 40\W+n2. Chapter 2/)
  expect(chapter).toContain('ferry')
  expect(template).toContain('Silence counts.')
  expect(template).not.toContain('Rain counts.')
  const tasks = talk.database.read((db) =>
    db.prepare('SELECT status FROM deconstruction_tasks').pluck().all(),
  )
  // One row, now running: the interrupted task was taken up again and no second one was made
  // beside it.
  expect(tasks).toEqual(['running'])
  const wait = { title: 'Wait', description: 'Nobody comes.', category: 'pacing' }
  const known = { ...mechanismInput.parse(wait), id: 'm', findingIds: ['f2'] }
  // The new input names no findings. Putting it in place of "m" keeps those the mechanism already
  // had, so rewording it does not cut it off from its evidence.
  expect(putMechanism([known], 'm', mechanismInput.parse(wait)).mechanisms).toEqual([known])
})
