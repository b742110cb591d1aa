/*
 * Runs the chapter functions against a fresh account database for each test and reads the results
 * back through the public readers, the queue of sync operations or plain SQL. The tests share a
 * connection, one project and a clock that stands still until a test moves it. Much of what they
 * check is the version: it has to rise once for a real change and stay put for an empty one, since
 * a writer who expects an older version is turned away.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { paragraphOf } from '../../../shared/document/index.ts'
import type { UpdateChapterInput } from '../../../shared/novel/index.ts'
import {
  type Connection,
  createEmptyAccountDatabase,
  type Env,
  runInTransaction,
  systemEnv,
} from '../../runtime/index.ts'
import {
  appendJournal,
  finishedBodyOf,
  listChaptersWithUnfoldedJournal,
  listPushPending,
  projectYjsState,
  setChapterTombstoneHandler,
  sha256,
} from '../documents/index.ts'
import { getTodayGoal, listActivities } from '../goals/index.ts'
import { createOutlineNode, listOutlineNodes } from '../outline/index.ts'
import { novelPorts } from '../ports.ts'
import { createProject, getProject } from '../projects/index.ts'
import {
  createChapter,
  deleteChaptersInTransaction,
  getChapter,
  hashChapterContent,
  invalidateChapterStorySync,
  listChapters,
  listRecentUnsyncedChaptersBefore,
  markChapterSynced,
  placeOfNumber,
  readChapter,
  readDanglingLedgerForChapter,
  setChapterPov,
  StaleChapterWriteError,
  updateChapter,
} from './index.ts'
import { listLatestChapters } from './read-chapters.ts'

let connection: Connection
let projectId: string
let now: number
/**
 * Reads the variable at each call, so assigning `now` moves the clock for everything that is given
 * this env. Calls without it run on the system's clock.
 */
const env: Env = { ...systemEnv, now: () => now }

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  now = 1000
  projectId = createProject(connection, { title: 'Tides', language: 'en-US' }, env).id
})

const create = (title?: string) => createChapter(connection, { projectId, title }, {}, env)
/**
 * Deletion refuses to run outside a transaction, so the helper opens one.
 */
const remove = (...ids: string[]) =>
  runInTransaction(connection, () => deleteChaptersInTransaction(connection, ids, env))
/**
 * Writes text and hash straight into the row, past updateChapter: the version does not rise and no
 * operation is queued. The hash must go along, because the sync state is judged by it and not by
 * the text.
 */
const setText = (id: string, text: string) =>
  connection
    .prepare('UPDATE chapters SET plain_text = ?, text_hash = ? WHERE id = ?')
    .run(text, hashChapterContent(text), id)

/**
 * In raw mode each row is an array, such as ['create', 1], in the order in which the operations
 * were queued.
 */
const operations = (entityId: string) =>
  connection
    .prepare(`SELECT operation_type, next_version FROM sync_operations WHERE entity_id = ? ORDER BY rowid`)
    .raw()
    .all(entityId)

test('whatever was written last comes first, on whichever computer, and a new title is no writing', () => {
  const [one, two, three] = [create('One'), create('Two'), create('Three')].map(({ id }) => id)
  const write = (id: string, here: number | null, elsewhere: number | null) =>
    connection
      .prepare(
        `INSERT INTO chapter_yjs_sync_state (chapter_id, updated_at, last_local_edit_at, last_remote_edit_at)
         VALUES (?, 0, ?, ?)
         ON CONFLICT (chapter_id) DO UPDATE SET
           last_local_edit_at = excluded.last_local_edit_at, last_remote_edit_at = excluded.last_remote_edit_at`,
      )
      .run(id, here, elsewhere)
  // The later of the two times counts: 4000 from elsewhere beats 2000 from here, so One leads Two
  // with its 3000.
  write(one!, 2000, 4000)
  write(two!, 3000, null)
  expect(getProject(connection, projectId)?.stats.lastUpdatedAt).toBe(4000)
  // The rename happens at 5000, later than all the writing, yet Three still shows 1000, the time
  // it was created.
  now = 5000
  updateChapter(connection, { id: three!, title: 'Ebb' }, env)
  const latest = listLatestChapters(connection, projectId, 3)
  expect(latest.map(({ id, writtenAt }) => [id, writtenAt])).toEqual([
    [one, 4000],
    [two, 3000],
    [three, 1000],
  ])
  // Somebody has written there long ago, and since then only planned.
  connection.prepare('UPDATE chapters SET word_count = 900 WHERE id = ?').run(three)
  // The 900 words are all that has changed since the list above, and they alone bring Three from
  // the last place to the first.
  expect(listLatestChapters(connection, projectId, 1)).toMatchObject([{ id: three, isWritten: true }])
})

test('a new chapter is empty, has a volume and begins the day', () => {
  // A title of nothing but white space counts as none, so the chapter is named by its number.
  const first = create(' ')
  const second = createChapter(
    connection,
    {
      projectId,
      title: ' Ebb ',
      outlineSummary: ' The storm ',
      estimatedWordCount: 2999.6,
      povAssetId: 'anna',
    },
    {},
    env,
  )
  expect(first).toMatchObject({ title: 'Chapter 1', orderIndex: 1, plainText: '', wordCount: 0, version: 1 })
  // Title and outline are trimmed and 2999.6 is rounded to 3000. The character is dropped, because
  // no point of view was set that could belong to it.
  expect(second).toMatchObject({
    title: 'Ebb',
    orderIndex: 2,
    outlineSummary: 'The storm',
    estimatedWordCount: 3000,
    povAssetId: null,
    volumeId: first.volumeId,
    syncState: 'never_synced',
  })
  // The first chapter brought the volume into being, and the second joined it instead of making
  // another.
  expect(listOutlineNodes(connection, projectId)).toMatchObject([{ id: first.volumeId, title: 'Volume One' }])
  // Even an empty chapter has a stored document state that can be read, not merely an empty
  // column.
  const stored = projectYjsState(Buffer.from(getChapter(connection, first.id)!.yjsState!, 'base64'))
  expect(stored).toMatchObject({ plainText: '', wordCount: 0 })
  expect(listActivities(connection, projectId)).toMatchObject([{ detail: 'Chapter 1' }, { detail: 'Ebb' }])
  expect(getTodayGoal(connection, projectId, false, env)).not.toBeNull()
  expect(operations(first.id)).toEqual([['create', 1]])
  expect(() => createChapter(connection, { projectId: 'x' }, {}, env)).toThrow('NOT_FOUND')
})

test('a chapter keeps all that its author says of it', () => {
  const { id, volumeId } = create('Ebb')
  // `Required` makes this list complete: a new optional field of UpdateChapterInput fails the type
  // check here until the test covers it.
  const said = {
    title: 'Flow',
    volumeId,
    outlineSummary: 'The lamp goes out.',
    estimatedWordCount: 900,
    authorNote: 'Ask Ben.',
  } satisfies Omit<Required<UpdateChapterInput>, 'id' | 'expectedVersion' | 'before'>
  expect(updateChapter(connection, { id, ...said }, env)).toMatchObject(said)
})

test('a change raises the version once, and one that changes nothing never', () => {
  const { id, volumeId } = create('Ebb')
  const update = (changes: object) => updateChapter(connection, { id, ...changes }, env)
  // Each of these comes down to what is stored: the title after trimming, a blank note and a null
  // outline as empty, an empty volume id as no move. So the version stays 1.
  expect(update({ title: ' Ebb ', authorNote: ' ', outlineSummary: null, volumeId: '' }).version).toBe(1)
  // The blank title is ignored and does not erase the old one; the note alone takes the version
  // from 1 to 2.
  expect(update({ title: '  ', authorNote: ' Ask Ben. ' })).toMatchObject({
    title: 'Ebb',
    authorNote: 'Ask Ben.',
    version: 2,
    volumeId,
  })
  update({ title: 'Flow', expectedVersion: 2 })
  expect(listActivities(connection, projectId)[0]).toMatchObject({ title: 'Created a new chapter' })
  expect(listActivities(connection, projectId)).toContainEqual(
    expect.objectContaining({ title: 'Renamed a chapter', detail: 'Renamed from: Ebb to: Flow' }),
  )
  // The rename before has made it version 3, so a writer who still expects 2 is refused. The lines
  // below show that the refusal left neither a change nor an operation behind.
  expect(() => update({ title: 'Late', expectedVersion: 2 })).toThrow(StaleChapterWriteError)
  expect(readChapter(connection, id)).toMatchObject({ title: 'Flow', version: 3, authorNote: 'Ask Ben.' })
  expect(operations(id)).toEqual([
    ['create', 1],
    ['update', 2],
    ['update', 3],
  ])
  expect(() => updateChapter(connection, { id: 'x' })).toThrow('Chapter does not exist: x')
})

test('only a chapter told by one character keeps that character', () => {
  const { id } = create()
  const pov = (povType: 'single' | 'unset', povAssetId: string | null, expectedVersion?: number) => {
    const chapter = setChapterPov(connection, { chapterId: id, povType, povAssetId, expectedVersion }, env)
    return [chapter.povType, chapter.povAssetId, chapter.version]
  }
  // Without a single narrator the character is discarded, which leaves nothing to change: still
  // version 1.
  expect(pov('unset', 'anna')).toEqual(['unset', null, 1])
  expect(pov('single', ' anna ')).toEqual(['single', 'anna', 2])
  // The same choice again is no change, and the expected version 2 is the present one.
  expect(pov('single', 'anna', 2)).toEqual(['single', 'anna', 2])
  expect(() => pov('unset', null, 1)).toThrow(StaleChapterWriteError)
  // Leaving `single` clears the character as well, though one is passed along.
  expect(pov('unset', 'anna')).toEqual(['unset', null, 3])
})

test('deleting chapters leaves a package of each and a novel without gaps', () => {
  const [one, two, three, four] = ['1', '2', '3', '4'].map((title) => create(title).id) as [
    string,
    string,
    string,
    string,
  ]
  // What was written since the last checkpoint stands only in the journal.
  const written = Buffer.from(getChapter(connection, four)!.yjsState!, 'base64')
  // Chapter two borrows the state of chapter four as its journal entry. The entry, like the
  // revision below, is there so that the deletion has something to clear away.
  const update = { id: 'u', chapterId: two, updateBytes: written, updateHash: sha256(written) }
  appendJournal(connection, { ...update, origin: 'local', syncedAt: null, createdAt: now }, env)
  connection
    .prepare(
      `INSERT INTO chapter_revisions (id, chapter_id, project_id, source, title, created_at)
       VALUES ('r', ?, ?, 'agent_write', '', 0)`,
    )
    .run(two, projectId)
  // The spy counts the calls: what follows from the facts of a novel is to be rebuilt once,
  // however many chapters go.
  const rebuild = vi.spyOn(novelPorts, 'rebuildStoryProjections')
  const closed: string[] = []
  setChapterTombstoneHandler(({ chapterId }) => closed.push(chapterId))

  expect(() => deleteChaptersInTransaction(connection, [two])).toThrow('requires an enclosing transaction')
  // The padded id is trimmed and falls together with the first, and the unknown one is passed
  // over, so exactly two chapters are deleted.
  remove(two, ` ${two} `, 'unknown', three)
  // Chapter two is no longer found, so this call does nothing: the checks below see one delete
  // operation, one signal and one rebuild.
  remove(two)

  expect(listChapters(connection, projectId).map(({ title, orderIndex }) => [title, orderIndex])).toEqual([
    ['1', 1],
    ['4', 2],
  ])
  // Chapter 4 moved up from place 4 to 2, which raised its version; chapter 1 kept its place and
  // so its version.
  expect([one, four].map((id) => readChapter(connection, id)?.version)).toEqual([1, 2])
  expect(operations(two)).toEqual([
    ['create', 1],
    ['delete', 2],
  ])
  expect(closed).toEqual([two, three])
  expect(rebuild.mock.calls).toEqual([[connection, projectId, { relationRefs: [], states: [] }]])
  const left = connection.prepare(`
    SELECT (SELECT count(*) FROM chapter_yjs_journal) + (SELECT count(*) FROM chapter_yjs_sync_state)
      + (SELECT count(*) FROM chapter_revisions) + (SELECT count(yjs_state) + count(content) FROM chapters WHERE deleted_at > 0)
  `)
  // The first three counts take in the whole tables, so the two chapters that stay have no rows
  // there either. In the last one count() skips NULL: the deleted rows may remain, but without
  // state and content.
  expect(left.pluck().get()).toBe(0)
  const packages = connection.prepare('SELECT source_chapter_id FROM chapter_recovery_packages').pluck().all()
  expect(new Set(packages)).toEqual(new Set([two, three]))
})

test('a settled chapter shows when its text has moved on', () => {
  const { id } = create()
  // The white space is deliberate: hashes are taken from the trimmed text, so the mark below
  // equals that of the bare sentence.
  setText(id, ' Anna leaves. ')
  const marked = markChapterSynced(connection, projectId, id, env)
  expect(marked).toMatchObject({ syncedContentHash: hashChapterContent('Anna leaves.'), syncedAt: now })
  expect(readChapter(connection, id)).toMatchObject({ syncState: 'synced', isSynced: true, version: 2 })
  // Nothing touches the settlement here. The state turns to drifted only because the hash of the
  // text no longer equals the one that was settled.
  setText(id, 'Anna stays.')
  expect(readChapter(connection, id)?.syncState).toBe('drifted')

  // The id is given twice and the call is made twice, yet the version goes from 2 to 3 only: a
  // chapter that is no longer settled is left alone.
  const invalidate = () => invalidateChapterStorySync(connection, projectId, [id, id], env)
  expect(invalidate).toThrow('requires a transaction')
  runInTransaction(connection, invalidate)
  runInTransaction(connection, invalidate)
  expect(readChapter(connection, id)).toMatchObject({
    syncState: 'never_synced',
    isSynced: false,
    version: 3,
  })
  expect(() => markChapterSynced(connection, 'other', id)).toThrow('章节不属于当前作品。')
})

test('the chapters before a place that the ledger does not know', () => {
  const ids = Array.from({ length: 8 }, () => create().id)
  const settle = (order: number) => markChapterSynced(connection, projectId, ids[order - 1]!, env)
  for (const order of [2, 3, 4]) setText(ids[order - 1]!, 'Text.')
  // Chapters 5 and 7 are settled while empty, and 4 with a text that changes right after. That
  // leaves 2 and 3 with text but never settled, 4 drifted, and 1 and 6 without any text, which are
  // never listed.
  for (const order of [4, 5, 7]) settle(order)
  setText(ids[3]!, 'Other text.')
  const before = (order: number, lookback?: number) =>
    listRecentUnsyncedChaptersBefore(connection, projectId, placeOfNumber(order), lookback).map(
      ({ orderIndex, syncState }) => [orderIndex, syncState],
    )
  const known = [
    [3, 'never_synced'],
    [4, 'drifted'],
  ]
  // Seen from place 8, the usual look back reaches chapter 3 but no longer chapter 2; six places,
  // 2 to 7, take that in too.
  expect(before(8)).toEqual(known)
  expect(before(8, 6)).toEqual([[2, 'never_synced'], ...known])
  expect(before(1)).toEqual([])
  // Its text has yet to come from another computer.
  connection.prepare('UPDATE chapters SET text_hash = NULL WHERE id = ?').run(ids[2])
  // A missing hash means that the text is not known here, so chapter 3 is not reported as
  // unsettled.
  expect(before(8)).toEqual([[4, 'drifted']])
})

test('facts of a text that is gone are named, as long as there are any', () => {
  const { id } = create()
  setText(id, 'Anna is hurt.')
  markChapterSynced(connection, projectId, id, env)
  const dangling = () => readDanglingLedgerForChapter(connection, projectId, id)
  // The text is gone, but no facts were recorded from it, so there is nothing to name yet.
  setText(id, ' ')
  expect(dangling()).toBeNull()
  connection.exec(`
    INSERT INTO assets (id, project_id, type, name, created_at, updated_at)
      VALUES ('anna', '${projectId}', 'character', 'Anna', 0, 0);
    INSERT INTO asset_state_deltas (
      id, project_id, asset_id, facet, action, value, source_chapter_id, created_at, updated_at
    ) VALUES ('d', '${projectId}', 'anna', 'health', 'set', 'hurt', '${id}', 0, 0);
  `)
  // The fact inserted above names this chapter as its source, and now it hangs in the air.
  expect(dangling()).toMatchObject({
    reason: 'emptied',
    recordCount: 1,
    stateSamples: [{ facet: 'health', value: 'hurt' }],
  })
  setText(id, 'Anna is well.')
  expect(dangling()?.reason).toBe('drifted')
  // With the settled text back, the hashes agree again, and the same fact is no longer dangling.
  setText(id, 'Anna is hurt.')
  expect(dangling()).toBeNull()
})

test('a chapter with a finished body owes the cloud all of it, and nothing to its own row', () => {
  const nodes = ['The storm', 'Wren counted the steps.'].map(paragraphOf)
  const { id, wordCount, plainText } = createChapter(
    connection,
    { projectId },
    { body: finishedBodyOf(nodes) },
    env,
  )
  // Two words and four make six, and paragraphs are parted by a blank line.
  expect([wordCount, plainText]).toEqual([6, 'The storm\n\nWren counted the steps.'])
  expect(listPushPending(connection, id, 9).map((row) => projectYjsState(row.updateBytes).plainText)).toEqual(
    [plainText],
  )
  // The whole body waits to be pushed, but the row already holds it, so no journal is left to fold
  // in.
  expect(listChaptersWithUnfoldedJournal(connection, projectId)).toEqual([])
  // Words that a chapter is born with don't count towards the goal of the day.
  expect(getTodayGoal(connection, projectId, false, env)?.currentWordCount).toBe(0)
})

test('chapters that were put into another volume by mistake stand where they stood once they are back', () => {
  const chapters = new Map(['A', 'B', 'C', 'D', 'E'].map((title) => [title, create(title)]))
  const home = chapters.get('A')!.volumeId
  const away = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'Later' }).id
  const move = (title: string, volumeId: string) =>
    updateChapter(connection, { id: chapters.get(title)!.id, volumeId })
  const order = () =>
    listChapters(connection, projectId)
      .map(({ title }) => title)
      .join('')
  // Each pair says who leaves and who comes back, in that order. The rounds share one database, so
  // each starts from the ABCDE that the one before restored; in the last the volume is emptied
  // entirely and refilled out of order.
  for (const [left = '', back = ''] of [
    ['C', 'C'],
    ['A', 'A'],
    ['CD', 'CD'],
    ['CD', 'DC'],
    ['DCB', 'CDB'],
    ['ABCDE', 'ECADB'],
  ]) {
    for (const title of left) move(title, away)
    for (const title of back) move(title, home)
    // The pair is compared along with the order only so that a failure tells which round it was.
    expect([left, back, order()]).toEqual([left, back, 'ABCDE'])
  }
})

test('chapters that go to another volume one after the other stay in their order', () => {
  const earlier = create('A').volumeId
  for (const title of 'BCDE') create(title)
  const middle = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'Second' }).id
  createChapter(connection, { projectId, volumeId: middle, title: 'X' })
  const later = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'Third' }).id
  createChapter(connection, { projectId, volumeId: later, title: 'Y' })
  const order = () =>
    listChapters(connection, projectId)
      .map(({ title }) => title)
      .join('')
  // Looked up by title at each move, which works because no two chapters here share one.
  const idOf = (title: string) =>
    listChapters(connection, projectId).find((chapter) => chapter.title === title)!.id
  const move = (moved: string, volumeId: string) => {
    for (const title of moved) updateChapter(connection, { id: idOf(title), volumeId })
    return order()
  }
  // A and D stay in front of X, while B, C and E come from an earlier volume and so line up before
  // Y.
  expect(move('BCE', later)).toBe('ADXBCEY')
  // D arrives last, yet goes between C and E, where it stood before they parted.
  expect(move('D', later)).toBe('AXBCDEY')
  // Moved backwards and in reverse, the four still end up behind A in their old order.
  expect(move('EDCB', earlier)).toBe('ABCDEXY')
  expect(move('EB', middle)).toBe('ACDBEXY')
  // It stood behind both, and does at the end, too.
  expect(move('Y', middle)).toBe('ACDBEXY')
})
