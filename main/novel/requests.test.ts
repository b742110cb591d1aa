/*
 * Drives the novel requests as a page would, from the call through the registered handlers to a
 * real database in memory, and checks what the page gets back. One database serves all the tests,
 * so each makes a novel of its own and passes its ids on to the later requests. A refusal comes
 * back from the helper as a value, which lets a test compare it like an answer. Two further
 * helpers read the synced tables and the outbox into the same shape, so that the one can be held
 * against the other.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type {
  ChapterDetail,
  ChapterRecoveryItem,
  ChapterSummary,
  NovelContents,
  OutlineNode,
  ProjectRecord,
  RestoredChapter,
} from '../../shared/novel/index.ts'
import { readIpcError, type RequestKey } from '../../shared/requests/index.ts'
import { askAsPage } from '../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../ipc/index.ts'
import { accountRuntime, type Connection, LocalDatabase } from '../runtime/index.ts'
import {
  entityIdOf,
  listDueOperations,
  METADATA_ENTITY_REGISTRY,
  snapshotEntityPayload,
  SYNC_ENTITY_TABLES,
} from '../sync/outbox/index.ts'
import { getChapterDocumentService } from './documents/account.ts'
import { novelSubsystem } from './index.ts'
import { createWritingTask } from './outline/index.ts'
import { connectNovelPorts } from './ports.ts'

/**
 * Rows of earlier tests stay here. The first test expects exactly one novel in the trash, so a
 * test before it must not leave another there.
 */
const database = new LocalDatabase(':memory:')

beforeAll(() => {
  accountRuntime.select('anna')
  // The subsystem's exports are picked by their prefix: a registration whose name does not start
  // with "register" would be left out, and its requests would have no handler here.
  for (const [name, register] of Object.entries(novelSubsystem)) {
    if (name.startsWith('register')) (register as (getDatabase: () => LocalDatabase) => void)(() => database)
  }
})

afterAll(() => {
  clearAccountIpcHandlers()
  database.close()
})

/**
 * Turns a rejection into the error read from its message instead of throwing. An unexpected
 * refusal therefore passes silently unless the caller looks at the result.
 */
async function ask(channel: RequestKey, input?: unknown): Promise<unknown> {
  try {
    return await askAsPage(channel, input as never)
  } catch (error) {
    return readIpcError((error as Error).message)
  }
}

test('a page makes a novel, writes its plan, and throws parts of it away', async () => {
  const novel = (await ask('projectCreate', { title: 'Tides', language: 'en-US' })) as ProjectRecord
  const projectId = novel.id
  // Neither names a volume, yet both land in the same one, which the listing by volume below
  // relies on. The first has no title and is listed as Chapter 1.
  const [first, second] = (await Promise.all([
    ask('chapterCreate', { projectId }),
    ask('chapterCreate', { projectId, title: 'The storm' }),
  ])) as [ChapterDetail, ChapterDetail]
  expect(first).not.toHaveProperty('yjsState')

  const rename = { id: second.id, title: 'Landfall', expectedVersion: second.version }
  expect(await ask('chapterUpdate', rename)).toMatchObject({ title: 'Landfall', version: 2 })
  // The same request again still expects version 1, but the rename has made it 2. Setting the
  // point of view then raises it to 3.
  expect(await ask('chapterUpdate', rename)).toEqual({ code: 'CONFLICT', message: 'ALREADY_EXISTS' })
  expect(
    await ask('chapterSetPov', { chapterId: second.id, povType: 'single', povAssetId: 'a' }),
  ).toMatchObject({
    povAssetId: 'a',
  })
  expect(await ask('outlineListVolumeChapters', { volumeId: first.volumeId })).toMatchObject([
    { title: 'Chapter 1' },
    { title: 'Landfall', povType: 'single', version: 3 },
  ])
  expect(await ask('outlineListVolumeChapters', { projectId, volumeId: null })).toEqual([])
  expect(await ask('chapterDelete', { id: first.id })).toEqual({ ok: true })
  // The chapter that is left is counted anew from 1, whatever stood before it.
  expect(await ask('chapterList', { projectId })).toMatchObject([{ title: 'Landfall', orderIndex: 1 }])
  expect(await ask('chapterListRevisions', { chapterId: second.id })).toEqual([])

  expect(await ask('dashboardGetHomeSnapshot')).toMatchObject({
    goal: { projectId, currentWordCount: 0 },
    progressByProjectId: { [projectId]: { latestChapterTitle: 'Landfall', totalChapterCount: 1 } },
  })
  expect(await ask('projectMarkOpened', { projectId })).toMatchObject({ projectId })
  expect(await ask('projectDelete', { id: projectId })).toEqual({ ok: true })
  expect(await ask('projectListDeleted')).toMatchObject([{ id: projectId }])
  expect(await ask('chapterCreate', { projectId })).toMatchObject({ details: { reason: 'novel_in_trash' } })
})

test('a chapter is where its author put it, for every reader, and found by its old id once restored', async () => {
  const { id: projectId } = (await ask('projectCreate', { title: 'Wreck' })) as ProjectRecord
  const volume = async (title: string) =>
    ((await ask('outlineCreateNode', { projectId, nodeType: 'volume', title })) as OutlineNode).id
  const [one, two] = [await volume('One'), await volume('Two')]
  const add = async (title: string, volumeId: string) =>
    ((await ask('chapterCreate', { projectId, title, volumeId })) as ChapterDetail).id
  // Made in the order A, C, B but read as A, B, C: the volume decides first, so B in One comes
  // before the older C in Two.
  const ids = [await add('A', one), await add('C', two), await add('B', one)]
  const { volumes } = (await ask('novelContentsGet', { projectId })) as NovelContents
  const seen = volumes.flatMap(({ chapters }) => chapters)
  const read = async () =>
    ((await ask('chapterList', { projectId })) as ChapterSummary[]).map(({ title }) => title)
  expect(seen.map(({ title }) => title)).toEqual(['A', 'B', 'C'])
  expect(await read()).toEqual(['A', 'B', 'C'])
  // A moves into Two and stands before C there, not at its end, which gives B, A, C.
  await ask('chapterUpdate', { id: ids[0], volumeId: two })
  expect(await read()).toEqual(['B', 'A', 'C'])

  await ask('chapterDelete', { id: ids[0] })
  // The list is not narrowed to a novel, so this counts on the copy of A being its first item.
  const [copy] = (await ask('chapterRecoveryList', {})) as ChapterRecoveryItem[]
  const { chapterId } = (await ask('chapterRecoveryRestore', { id: copy!.id })) as RestoredChapter
  // The restored chapter has a new id, and the old one still leads to it. It is second again, as
  // in B, A, C.
  expect(await ask('chapterGet', { id: ids[0] })).toMatchObject({ id: chapterId, orderIndex: 2 })
})

/** Every synced row as it stands, by its name on all devices. */
function syncedRows(connection: Connection) {
  const rows = SYNC_ENTITY_TABLES.flatMap((table) => {
    // There is no condition on deleted_at: a row in the trash must be in the outbox too, with its
    // deletion in the payload.
    const keys = connection.prepare(
      `SELECT ${METADATA_ENTITY_REGISTRY[table].pkColumns.join()} FROM ${table}`,
    )
    return (keys.all() as Record<string, unknown>[]).map((key) => {
      const id = entityIdOf(table, key)
      return [`${table} ${id}`, snapshotEntityPayload(connection, table, id)]
    })
  })
  return Object.fromEntries(rows) as Record<string, unknown>
}

function rowsToSend(connection: Connection) {
  const due = listDueOperations(connection, 200)
  // The keys are built as in syncedRows, table and id with a space between, so the two objects can
  // be compared whole.
  return Object.fromEntries(
    due.map((row) => [`${row.entity_table} ${row.entity_id}`, JSON.parse(row.payload_json) as unknown]),
  )
}

test('a text that its author has never read is not written over', async () => {
  const { id: projectId } = (await ask('projectCreate', { title: 'Flow' })) as ProjectRecord
  const chapter = (await ask('chapterCreate', { projectId, outlineSummary: 'Rain' })) as ChapterDetail
  const { id } = chapter
  const conflict = { code: 'CONFLICT', message: 'ALREADY_EXISTS' }
  const outline = (outlineSummary: string, before: string) =>
    ask('chapterUpdate', { id, outlineSummary, before: { outlineSummary: before } })
  // The space after Rain does not count as a difference. The next call still names Rain while Fog
  // is stored, and is refused.
  expect(await outline('Fog', 'Rain ')).toMatchObject({ outlineSummary: 'Fog' })
  expect(await outline('Snow', 'Rain')).toEqual(conflict)

  const summary = (text: string, before: string) =>
    ask('outlineUpdateNode', { id: chapter.volumeId, summary: text, before: { summary: before } })
  // An empty text stands for a summary that was not written yet, so the first save passes and the
  // second, with the same empty text, does not.
  expect(await summary('Winter', '')).toMatchObject({ summary: 'Winter' })
  expect(await summary('Spring', '')).toEqual(conflict)
})

test('after every request the outbox holds each synced row as it stands', async () => {
  const { id: projectId } = (await ask('projectCreate', {
    title: 'Ebb',
    instructionsMarkdown: 'Short sentences.',
  })) as ProjectRecord
  const [first, second] = [
    (await ask('chapterCreate', { projectId })) as ChapterDetail,
    (await ask('chapterCreate', { projectId })) as ChapterDetail,
  ]
  const { id: taskId } = await database.writeTransaction((connection) =>
    createWritingTask(connection, { projectId, title: 'Plan', goal: 'Three acts' }),
  )
  // The order matters: the note saved with "Rain" as its earlier text needs the update that wrote
  // it, and the novel can only be restored after it was deleted.
  const requests: [RequestKey, unknown][] = [
    ['projectUpdateStatus', { id: projectId, status: 'paused' }],
    ['projectUpdateMetadata', { id: projectId, title: 'Flood', instructionsMarkdown: 'Long ones.' }],
    ['projectUpdateCover', { id: projectId, coverUrl: null }],
    ['projectInstructionsUpsert', { projectId, content: 'None.' }],
    ['outlineCreateNode', { projectId, nodeType: 'volume', title: 'Two' }],
    ['outlineUpdateNode', { id: first.volumeId, title: 'One' }],
    ['writingTaskSetCompleted', { projectId, id: taskId, completed: true }],
    ['chapterUpdate', { id: second.id, volumeId: null, authorNote: 'Rain' }],
    ['chapterSetPov', { chapterId: second.id, povType: 'single', povAssetId: 'a' }],
    ['chapterSaveNote', { id: second.id, note: ' Snow ', before: 'Rain' }],
    ['chapterDelete', { id: first.id }],
    ['projectDelete', { id: projectId, deleteAssociatedAssets: true }],
    ['projectRestore', { id: projectId }],
  ]
  for (const [request, input] of requests) {
    const before = database.read(syncedRows)
    expect(await ask(request, input)).not.toHaveProperty('code')
    const after = database.read(syncedRows)
    // Without this a request that changed nothing would pass the next check for free. The
    // request's name stands in both pairs so that a failure shows which one it was.
    expect([request, after]).not.toEqual([request, before])
    expect([request, database.read(rowsToSend)]).toEqual([request, after])
  }
})

test('a note to readers replaces only the one that its author knows', async () => {
  const { id: projectId } = (await ask('projectCreate', { title: 'Neap' })) as ProjectRecord
  const { id } = (await ask('chapterCreate', { projectId })) as ChapterDetail
  const save = (note: string, before: string) => ask('chapterSaveNote', { id, note, before })
  expect(await save(' Thanks ', '')).toEqual({ isSaved: true, note: 'Thanks' })
  // A stale save is no error here: the answer carries the note that stands, and nothing is written
  // over.
  expect(await save('Sorry', '')).toEqual({ isSaved: false, note: 'Thanks' })
  expect(await save('Sorry', 'Thanks ')).toEqual({ isSaved: true, note: 'Sorry' })
  expect(await ask('chapterGetNote', { id })).toBe('Sorry')
  await ask('chapterDelete', { id })
  expect([await save('Bye', 'Sorry'), await ask('chapterGetNote', { id })]).toEqual([null, null])
})

// The ids belong to nothing, so the refusal has to come from the input itself: a wrong type, an
// unknown choice, a blank id, a fraction.
test.each<[RequestKey, unknown]>([
  ['projectCreate', { title: 5 }],
  ['projectOpenStateUpdate', { projectId: 'p', lastDestination: 'elsewhere' }],
  ['projectMarkOpened', { projectId: ' ' }],
  ['chapterSetPov', { chapterId: 'c', povType: 'many', povAssetId: null }],
  ['goalUpdateTarget', { projectId: 'p', target: 1.5 }],
])('%s refuses %o', async (channel, input) => {
  expect(await ask(channel, input)).toMatchObject({ code: 'VALIDATION_FAILED' })
})

test('whoever asks how much is written hears of the latest words, stored or not', async () => {
  const { id: projectId } = (await ask('projectCreate', { title: 'Flow' })) as ProjectRecord
  const { id, volumeId } = (await ask('chapterCreate', { projectId })) as ChapterDetail
  const requests: [RequestKey, unknown?][] = [
    ['projectList'],
    ['projectGet', { id: projectId }],
    ['chapterList', { projectId }],
    ['chapterGet', { id }],
    ['outlineListVolumeChapters', { volumeId }],
    ['novelContentsGet', { projectId }],
    ['goalGetToday', { projectId }],
    ['dashboardGetHomeSnapshot'],
    ['writingStatsGetOverview', {}],
  ]
  let written = 0
  for (const [channel, input] of requests) {
    const text = 'word '.repeat(1009)
    // Each round adds 1009 words before it asks, so the totals run 1009, 2018 and on to 9081 for
    // the ninth request. An answer left over from an earlier round cannot match.
    written += 1009
    await getChapterDocumentService(database).applyProseEdit(id, { mode: 'append', text, writer: 'author' })
    // The colon before and the comma or brace after make it a whole JSON number: 2018 is not found
    // within 20180.
    expect(JSON.stringify(await ask(channel, input)), channel).toMatch(new RegExp(`:${written}[,}]`))
  }
})

test('a chapter whose text is still on its way is not thrown away without it', async () => {
  const { id: projectId } = (await ask('projectCreate', { title: 'Ebb', language: 'en-US' })) as ProjectRecord
  const { id } = (await ask('chapterCreate', { projectId })) as ChapterDetail
  // Both text columns are emptied directly, which leaves a chapter whose row is here without its
  // text.
  await database.writeTransaction((db) =>
    db.prepare('UPDATE chapters SET yjs_state = NULL, content = NULL WHERE id = ?').run(id),
  )
  let isHere = false
  // The port reads isHere at each call, so the test can change the answer midway. What connecting
  // returns is run when the test ends, also when it fails.
  onTestFinished(connectNovelPorts({ pullChapterTexts: async () => isHere }))
  expect(await ask('chapterDelete', { id })).toMatchObject({ code: 'NETWORK' })
  expect(await ask('chapterList', { projectId })).toHaveLength(1)
  isHere = true
  // The columns are still empty; only the port's answer has changed, and that is enough for the
  // deletion to go through.
  expect(await ask('chapterDelete', { id })).toEqual({ ok: true })
})
