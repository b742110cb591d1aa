/*
 * Tests how a reading begun by an earlier version goes on: its chapters are put in order, handed
 * out in groups, and shown again as documents and as events of runs. Each test starts from a fresh
 * database in memory with one conversation, one web book of three chapters and a plan that names
 * them all. Where no function is called for a step, such as completing a group with its notes, the
 * rows are written straight into the tables.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ToolScope } from '../../assistant/index.ts'
import { authorSays } from '../../assistant/record/author-says.ts'
import { createAiAssistantSession } from '../../assistant/record/index.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import { insertRows } from '../../runtime/migrations/database-at.ts'
import { initializeAcquisition, placePage } from '../pages/acquisition.ts'
import { retainPageText } from '../pages/held-pages.ts'
import { insertResearchReport } from '../reports/reports.ts'
import { beginResearchWorkspace, type ResearchAuthority } from '../tasks/index.ts'
import { listResearchDocuments, readResearchDocument } from './documents.ts'
import { answerEarlierReadings, readDeconstructionPlan } from './requests.ts'
import {
  freezeAcquisition,
  materializeSupplementalReads,
  materialNotes,
  nextDeconstructionMaterial,
  registerReadingGroup,
} from './units.ts'

let database: LocalDatabase
let authority: ResearchAuthority
let scope: ToolScope
let pages: string[]
const write = <T>(task: Parameters<typeof database.writeTransaction<T>>[0]) => database.writeTransaction(task)

/**
 * 5000, 7000 and 12000 characters: under the budget of 2500 tokens used below the first fits, but
 * not together with the second.
 */
const TEXTS = ['Ebb. '.repeat(1000), 'Flood. '.repeat(1000), 'Salt. '.repeat(2000)]

/** A book on the web whose site lists the newest chapter first; the last one is in memory no more. */
beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  await write((db) => {
    createAiAssistantSession(db, { scopeType: 'global' }, 's')
    const runId = authorSays(db, 'Read it')
    scope = {
      sessionId: 's',
      runId,
      scopeType: 'global',
      projectId: null,
      role: 'author',
      language: 'en-US',
    } as never
    const url = 'https://books.example-site.com/quay'
    authority = beginResearchWorkspace(db, scope, {
      source: { kind: 'web', url },
      title: 'The Quay',
    }).authority
    // Without an acquisition there is nothing to freeze, and the call passes; with one that has no
    // chapters yet, it is refused as below.
    expect(() => freezeAcquisition(db, authority)).not.toThrow()
    initializeAcquisition(db, authority, url)
    expect(() => freezeAcquisition(db, authority)).toThrow('unreliable_catalog')
    pages = TEXTS.map((text, index) => {
      const page = { requestedUrl: `${url}/${index}`, url: `${url}/${index}`, title: `${index}`, text }
      return placePage(db, authority.taskId, { ...page, sourceTruncated: false }).chapterId
    })
    // Only the first two texts are retained, so chapter '2' is known by its row and its place in
    // the plan but can't be read.
    for (const index of [0, 1]) retainPageText(pages[index]!, 's', TEXTS[index]!)
    db.prepare('UPDATE deconstruction_acquisitions SET descending = 1').run()
    db.prepare('UPDATE deconstruction_tasks SET plan_json = ?').run(
      JSON.stringify({ plannedChapterIds: pages, windows: [{ kind: 'opening', chapterIds: pages }] }),
    )
  })
})
afterEach(() => database.close())

test('the chapters of a site that lists the newest first are turned round, once', async () => {
  const order = () =>
    database.read((db) =>
      db.prepare('SELECT id FROM deconstruction_acquired_chapters ORDER BY ordinal').pluck().all(),
    )
  // The second round proves that freezing again doesn't turn the chapters back: 0, 1, 2 becomes 2,
  // 1, 0 and stays so.
  for (let time = 0; time < 2; time++) await write((db) => freezeAcquisition(db, authority))
  expect(order()).toEqual([...pages].reverse())
  const plan = (offset: number) => database.read((db) => readDeconstructionPlan(db, authority.taskId, offset))
  expect(plan(0)).toMatchObject({
    total: 3,
    windows: [{ kind: 'opening', chapters: 3 }],
    chapters: [{ title: '2', available: false }, { title: '1' }, { title: '0', available: true }],
  })
  // An offset at the end gives no chapters but still the full total, so a caller can tell the end
  // from an empty plan.
  expect(plan(3)).toMatchObject({ total: 3, chapters: [] })
})

test('a reader gets what fits, and more once it has written down what it makes of that', async () => {
  const call = { ...authority, id: 'call' }
  const next = (options = {}) => write((db) => nextDeconstructionMaterial(db, authority, call, options))
  // Called twice to show that units aren't made a second time: the first answer below gives one
  // unit and leaves one, for the two chapters whose text is held.
  await write((db) => {
    materializeSupplementalReads(db, authority)
    materializeSupplementalReads(db, authority)
  })
  const first = await next({ inputTokenBudget: 2500 })
  expect(first.units.map(({ text }) => text)).toEqual([TEXTS[0]])
  expect(first).toMatchObject({ groupRevision: 0, remainingUnits: 1, nextUnitId: first.units[0]!.unitId })
  // As long as the group is open, a plain call hands out nothing new and only names the units that
  // wait for notes; repeat gives the same group again, in equal form.
  expect(await next()).toMatchObject({ units: [], pendingUnitIds: [first.units[0]!.unitId] })
  expect(await next({ repeat: true, inputTokenBudget: 2500 })).toEqual(first)
  await write((db) => {
    const refused = (options: object) => () =>
      nextDeconstructionMaterial(db, authority, call, { repeat: true, ...options })
    expect(refused({ inputTokenBudget: 10 })).toThrow('cannot fit one source passage')
    expect(refused({ afterUnitId: 'x' })).toThrow('cursor')
  })

  const groupId = (first as { groupId: string }).groupId
  // Stands for the reader having noted down what it found: with the unit and its group completed,
  // the next call goes on to the second chapter.
  await write((db) => {
    db.prepare("UPDATE deconstruction_units SET status = 'completed' WHERE id = ?").run(
      first.units[0]!.unitId,
    )
    db.prepare(
      `UPDATE deconstruction_reading_groups SET status = 'completed', note_id = 'n', notes_json = ? WHERE id = ?`,
    ).run(JSON.stringify({ summary: 'She waits.', findings: [] }), groupId)
  })
  const second = await next()
  expect(second.units.map(({ text }) => text)).toEqual([TEXTS[1]])
  await write((db) => {
    const ids = second.units.map(({ unitId }) => unitId)
    // The same units lead back to the group that already holds them instead of to a new one. That
    // group has no notes yet, so materialNotes lists only the first.
    expect(registerReadingGroup(db, authority, 's', ids)).toBe((second as { groupId: string }).groupId)
    expect(materialNotes(db, authority.taskId).notes).toMatchObject([{ id: 'n', groupId }])
    expect(() => materialNotes(db, authority.taskId, { ids: ['other'] })).toThrow('outside this task')
  })

  const path = `app://research/${authority.taskId}/`
  const read = (file: string, asked = scope) =>
    database.read((db) => readResearchDocument(db, asked, path + file).text)
  const list = (folder = '') =>
    database.read((db) =>
      listResearchDocuments(db, scope, path + folder).map((entry) => entry.path.slice(path.length)),
    )
  expect(read(`groups/${groupId}/notes.md`)).toBe('---\nfindings: []\n---\n\nShe waits.')
  expect(() => read(`groups/${groupId}/notes.md`, { ...scope, sessionId: 'other' })).toThrow('main general')
  // No publication folder is listed until the task names a report.
  expect(list()).toEqual(['groups/'])
  await write((db) => {
    const counts = { catalogComplete: true, knownChapters: 3, readChapters: 1, fullyReadChapters: 1 }
    const { id } = insertResearchReport(db, {
      taskId: authority.taskId,
      title: 'Why it holds',
      bookTitle: 'The Quay',
      bookAuthor: 'Ann Lee',
      language: 'en-US',
      requestHash: '',
      snapshot: {
        version: 4,
        scope: { ...counts, charactersRead: 9, limitation: '' },
        statistics: { method: 'word-segments-v2', chapters: [], words: [] },
      },
    })
    // The report counts as published only through this column, which readPublication follows.
    db.prepare('UPDATE deconstruction_tasks SET report_revision_id = ?').run(id)
  })
  expect(list('publication/')).toEqual(['publication/publication.yaml', 'publication/report.md'])
  expect(read('publication/report.md')).toContain('bookTitle: "The Quay"')
  expect(() => read('publication/template.yaml')).toThrow('unavailable')
  // The second group is still open, but nothing is left after it, as the third chapter has no
  // text.
  expect((await next()).remainingUnits).toBe(0)
})

test('what a run has done is shown with the book that it has read, and with no other', async () => {
  accountRuntime.select('somebody')
  answerEarlierReadings(() => database)
  const { taskId } = authority
  const run = { turn_sequence: 1, status: 'completed', provider_id: 'p', model_id: 'm' }
  const conversation = { scope_type: 'global', title: '', deconstruction_task_id: taskId }
  await write((db) => {
    insertRows(db, {
      ai_assistant_sessions: [
        { ...conversation, id: 'reader' },
        { ...conversation, id: 'helper', parent_session_id: 'reader' },
      ],
      ai_assistant_runs: [
        { ...run, id: 'talk', session_id: 's', turn_sequence: 2 },
        { ...run, id: 'reading', session_id: 'reader' },
        { ...run, id: 'helping', session_id: 'helper' },
        { ...run, id: 'sent by nobody', session_id: 'helper', turn_sequence: 2 },
      ],
      ai_assistant_subagents: [
        {
          id: 'h',
          parent_session_id: 'reader',
          parent_run_id: 'reading',
          parent_tool_call_id: 'c',
          child_session_id: 'helper',
          instructions: '',
        },
      ],
      ai_assistant_subagent_activations: [
        { child_run_id: 'helping', subagent_id: 'h', parent_run_id: 'reading', activation: 1 },
      ],
    })
    db.prepare(`UPDATE deconstruction_tasks SET agent_session_id = 'reader'`).run()
  })
  // The first three belong to the task. 'talk' is a later run of the same conversation, 'sent by
  // nobody' has no activation that ties it to the reader, and the last pair names a run under a
  // session that isn't its own.
  const runs = [
    ['s', scope.runId!],
    ['reader', 'reading'],
    ['helper', 'helping'],
    ['s', 'talk'],
    ['helper', 'sent by nobody'],
    ['s', 'reading'],
  ] as const
  // Gathers the runs that are answered. A refusal must say 'unavailable', so any other error fails
  // the test instead of passing for a hidden run.
  const shown = async () => {
    const ids: string[] = []
    for (const [sessionId, runId] of runs) {
      const events = askAsPage('deconstructionAgentEvents', { taskId, sessionId, runId })
      await events.then(
        () => ids.push(runId),
        (error: unknown) => expect(String(error)).toContain('unavailable'),
      )
    }
    return ids
  }
  expect(await shown()).toEqual([scope.runId, 'reading', 'helping'])
  // Revoking the reader hides its helper's run as well, though this statement doesn't touch the
  // helper's row.
  await write((db) => db.prepare(`UPDATE ai_assistant_sessions SET revoked_at = 1 WHERE id = 'reader'`).run())
  expect(await shown()).toEqual([scope.runId])
  // With a deletion job for the task even the run that began it isn't shown.
  await write((db) => insertRows(db, { research_task_deletions: [{ task_id: taskId }] }))
  expect(await shown()).toEqual([])
})
