/*
 * Runs the deletions and the recovery at start against a database in memory, and checks what goes,
 * what stays and which runs end. The tests share one setup: a book with a running task, a
 * conversation that works on it, a draft and a report. Most call the same functions as the
 * handlers; those that need a deletion caught halfway call only its first step. `left` takes a
 * picture of the rows, which is compared with `gone`, the picture after a finished deletion of the
 * book.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { authorSays } from '../../assistant/record/author-says.ts'
import {
  beginAgentCommand,
  createAiAssistantSession,
  deleteSessionTree,
  findRun,
  getActiveAgentCommand,
} from '../../assistant/record/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { getReferenceSource, listReferenceSources, writeReferenceRevision } from '../books/index.ts'
import { readTextsOf, readTogether, rememberReadText } from '../material/held-values.ts'
import { insertResearchReport } from '../reports/reports.ts'
import { beginResearchWorkspace, requireResearchWrite } from '../tasks/index.ts'
import { clearDeconstructionTaskMaterials, deleteResearchReport, deleteSource } from './handlers.ts'
import { initializeCreativeReferences, recoverDeconstructionTasks } from './recovery.ts'
import { fenceReferenceDeletion, referenceDeleteImpact } from './sources.ts'
import { fenceReportDeletion } from './tasks.ts'

/**
 * Set anew before each test, so no test sees the rows of another.
 */
let database: LocalDatabase
let revisionId: string
let sourceId: string
let runId: string
let reportId: string

const write = <T>(task: Parameters<typeof database.writeTransaction<T>>[0]) => database.writeTransaction(task)
/**
 * The first column of the first row; undefined when there is no row.
 */
const value = (sql: string) => database.read((db) => db.prepare(sql).pluck().get())

/**
 * The id also serves as create_intent_id. Each task gets a lease, whatever its status, so that
 * tests can see leases being taken away.
 */
const addTask = (id: string, status: string, revision: string | null = null) =>
  write((db) =>
    db
      .prepare(
        `INSERT INTO deconstruction_tasks (id, create_intent_id, request_hash, config_json, config_hash, status, phase,
           queue_order, created_at, updated_at, source_revision_id, lease_token)
         VALUES (@id, @id, '', '{"title":"Ferry"}', '', @status, 'analysis', 0, 0, 0, @revision, 'held')`,
      )
      .run({ id, status, revision }),
  )

/** A book that is being read, and on which there is a report already. */
beforeEach(async () => {
  // Each in-memory database is its own, so it starts empty.
  database = new LocalDatabase(':memory:')
  const document = { format: 'epub', structure: 'chapters', contentHash: 'h', parserVersion: '1' } as const
  revisionId = await write((db) =>
    writeReferenceRevision(db, {
      title: 'The Ferry',
      bookAuthor: 'Ann Lee',
      document: { ...document, chapters: [{ title: 'One', charCount: 9 }] },
    }),
  )
  // The write answers the revision, while deletions go by the source, which is looked up here.
  sourceId = database.read((db) => getReferenceSource(db, revisionId)!.id)
  await addTask('t', 'running', revisionId)
  // Two conversations with different fates: 's' only owns a run on the task, while 'of task' is
  // bound to the task itself and goes with it.
  await write((db) => {
    createAiAssistantSession(db, { scopeType: 'global' }, 's')
    createAiAssistantSession(db, { scopeType: 'global' }, 'of task', { deconstructionTaskId: 't' })
    runId = authorSays(db, 'Read it')
    db.prepare("INSERT INTO research_run_owners VALUES ('t', 's', ?, 'k', 0, 0)").run(runId)
    db.prepare("INSERT INTO research_analysis_drafts VALUES ('t', 's', 'Draft', '{}', 1, 0)").run()
    const statistics = { method: 'word-segments-v2' as const, chapters: [], words: [] }
    const scope = { catalogComplete: true, knownChapters: 1, readChapters: 1, fullyReadChapters: 1 }
    reportId = insertResearchReport(db, {
      taskId: 't',
      title: 'Why it holds',
      bookTitle: 'The Ferry',
      bookAuthor: 'Ann Lee',
      language: 'en-US',
      requestHash: '',
      snapshot: { version: 4, scope: { ...scope, charactersRead: 9, limitation: '' }, statistics },
    }).id
  })
})
afterEach(() => database.close())

/**
 * Reads everything in one go, so a test can compare the whole state and not just the part it has
 * changed.
 */
const left = () =>
  database.read((db) => ({
    books: listReferenceSources(db).items.length,
    reports: value('SELECT count(*) FROM research_reports'),
    conversations: db.prepare('SELECT id FROM ai_assistant_sessions').pluck().all(),
    drafts: value('SELECT count(*) FROM research_analysis_drafts'),
    config: value("SELECT config_json FROM deconstruction_tasks WHERE id = 't'"),
    chapters: value('SELECT count(*) FROM reference_source_chapters'),
  }))
/**
 * The number of reports is missing on purpose, since it depends on what the deletion was asked to
 * take along; each test adds it. The task row itself stays, with its config emptied to '{}'.
 */
const gone = { books: 0, conversations: ['s'], drafts: 0, config: '{}', chapters: 0 }

test('a helper stops reading for a book that is deleted, also when the run that has sent it out has ended', async () => {
  // This run has no row in research_run_owners. Only the delegation ties it to the task, so the
  // test fails if the drain looks at owners alone.
  const helperRun = await write((db) => {
    createAiAssistantSession(db, { scopeType: 'global' }, 'helper')
    db.prepare(
      `INSERT INTO research_reader_delegations (child_session_id, task_id, parent_session_id) VALUES ('helper', 't', 's')`,
    ).run()
    return authorSays(db, 'Read on', { sessionId: 'helper' })
  })
  await deleteSource(database, sourceId, false)
  expect(database.read((db) => findRun(db, helperRun)?.status)).toBe('cancelled')
})

test('a conversation that is at another book by now still knows its words when the one that its helper has read is deleted', async () => {
  const words = 'The widow counted her keys and found that one of them was missing.'
  await write((db) => {
    // The sender has no tie to task 't' except as the parent of the helper, so the deletion has no
    // reason to stop its run.
    for (const id of ['sender', 'helper']) createAiAssistantSession(db, { scopeType: 'global' }, id)
    db.prepare(
      `INSERT INTO research_reader_delegations (child_session_id, task_id, parent_session_id) VALUES ('helper', 't', 'sender')`,
    ).run()
    authorSays(db, 'Read on', { sessionId: 'helper' })
    const readerRun = authorSays(db, 'Now this one', { sessionId: 'sender' })
    // Once the helper's run has ended, the drain asks whether any conversation in this group still
    // has a live run. The sender has one, so the held words are kept.
    readTogether('helper', 'sender')
    rememberReadText({ sessionId: 'sender', runId: readerRun }, words)
  })
  await deleteSource(database, sourceId, false)
  expect(readTextsOf('sender')?.areIn(words)).toBe(true)
})

test('a book that is read is deleted: its run ends, its conversation and its report stay', async () => {
  await write((db) => {
    db.prepare("INSERT INTO report_notes VALUES ('n', ?, 'plot', 0, 3, 'One', 'Why?', 0, 0)").run(reportId)
    beginAgentCommand(db, 's', 'deconstruct')
  })
  // The unfinished title is that of the conversation, taken from its first message, and not the
  // task's own title 'Ferry'.
  expect(database.read((db) => referenceDeleteImpact(db, sourceId))).toMatchObject({
    unfinished: [{ title: 'Read it' }],
    reports: [{ title: 'Why it holds' }],
    notes: [{ id: 'n' }],
    pending: false,
  })
  // The report outlives its book here, since reports weren't asked for.
  await deleteSource(database, sourceId, false)
  expect(database.read((db) => findRun(db, runId)?.status)).toBe('cancelled')
  expect(database.read((db) => getActiveAgentCommand(db, 's'))).toBeNull()
  expect(left()).toEqual({ ...gone, reports: 1 })
  // Deleting the same book again opens its finished job once more and raises delete_reports from 0
  // to 1, so now the report goes as well.
  await deleteSource(database, sourceId, true)
  expect(left()).toEqual({ ...gone, reports: 0 })
})

test('a deletion that a crash has interrupted is finished by the next start', async () => {
  // Only the first step is run, which is the state a crash would leave: the deletion is noted and
  // nothing is removed yet.
  await write((db) => fenceReferenceDeletion(db, sourceId, true))
  expect(left()).toMatchObject({ books: 1, reports: 1, chapters: 1 })
  // The book is still listed until the deletion is finished, marked as pending.
  expect(database.read((db) => listReferenceSources(db).items[0]?.deletionPending)).toBe(true)
  // The wish to delete the reports was stored with the job, so the start knows it without being
  // told again.
  await initializeCreativeReferences(database)
  expect(left()).toEqual({ ...gone, reports: 0 })
})

test('a start clears what was read on the web for a conversation that is gone', async () => {
  // Each call opens a conversation of its own and answers the id of the task that reading the page
  // has begun.
  const read = (sessionId: string) =>
    write((db) => {
      createAiAssistantSession(db, { scopeType: 'global' }, sessionId)
      const scope = { scopeType: 'global', projectId: null, role: 'author', language: 'en-US' } as const
      return beginResearchWorkspace(
        db,
        { ...scope, sessionId, runId: authorSays(db, 'Read it', { sessionId }) },
        { source: { kind: 'web', url: 'https://example.org/ferry' }, title: 'The Ferry' },
      ).authority.taskId
    })
  // One after the other, each awaited. This `left` is a task id and hides the function of the same
  // name within the test.
  const [left, kept] = [await read('gone'), await read('still there')]
  await write((db) => deleteSessionTree(db, 'gone'))
  await initializeCreativeReferences(database)
  const titleOf = (id: string) =>
    value(`SELECT config_json ->> 'title' FROM deconstruction_tasks WHERE id = '${id}'`)
  // An emptied config has no title, hence null. Task 't' has an empty request_hash, not one that
  // begins with 'web:', so it is left alone too.
  expect([left, kept, 't'].map(titleOf)).toEqual([null, 'The Ferry', 'Ferry'])
})

test('a start goes on where nothing can be cleared', async () => {
  // Without this table the query for pending jobs throws. The error has to be logged and
  // swallowed, because the start waits for this step.
  await write((db) => db.exec('DROP TABLE research_cleanup_jobs'))
  await expect(initializeCreativeReferences(database)).resolves.toBeUndefined()
})

test('a report goes without its book, and what was gathered without its report', async () => {
  // The second call and the unknown id find nothing to delete and must end quietly.
  await deleteResearchReport(database, reportId)
  await deleteResearchReport(database, reportId)
  await deleteResearchReport(database, 'never there')
  // The draft goes with the report, but the config is still there, so the task keeps its title
  // until its materials are cleared.
  expect(left()).toMatchObject({ books: 1, reports: 0, drafts: 0, config: '{"title":"Ferry"}' })
  await clearDeconstructionTaskMaterials(database, 't')
  expect(left()).toMatchObject({ books: 1, config: '{}', conversations: ['s'] })
})

test('while a report is being deleted nobody works on its book', async () => {
  const work = () =>
    database.read((db) => requireResearchWrite(db, { taskId: 't', runId, sessionId: 's' }).status)
  // Shows first that this run may write, so that the refusal below can only come from the noted
  // deletion.
  expect(work()).toBe('running')
  await write((db) => fenceReportDeletion(db, reportId))
  expect(work).toThrow()
})

// The ids are the statuses the tasks begin with; the values are what they should be afterwards.
// Paused and completed tasks keep their status.
test('a start finds no task at work', async () => {
  const found = { queued: 'interrupted', stopping: 'stopped', paused: 'paused', completed: 'completed' }
  for (const status of Object.keys(found)) await addTask(status, status)
  await write((db) => recoverDeconstructionTasks(db))
  for (const [was, is] of Object.entries(found))
    expect(value(`SELECT status FROM deconstruction_tasks WHERE id = '${was}'`)).toBe(is)
  // Also counts 't' and the tasks whose status stays: they lose their lease all the same.
  expect(value('SELECT count(*) FROM deconstruction_tasks WHERE lease_token IS NOT NULL')).toBe(0)
})
