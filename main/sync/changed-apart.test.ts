/*
 * Checks that two computers, the desk and the train, come to agree through one test cloud after
 * their novel was changed on each of them apart. The cloud runs for the whole file, while each
 * test gets a new dataset, two new computers and a novel that both already have. A test changes
 * one or both sides, calls `sync` and looks at chapters, trash, recovery entries or story records.
 * The order of statements matters: whatever stands before a `sync` is done without knowing what
 * the other computer did since the last one.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestCloud } from '../../backend/test-cloud.ts'
import {
  captureVolumeRecovery,
  connectNovelPorts,
  createChapter,
  createOutlineNode,
  createProject,
  deleteChaptersInTransaction,
  deleteOutlineNode,
  deleteProject,
  listChapterRecovery,
  listVolumeRecovery,
  restoreChapterRecovery,
  restoreProject,
  restoreVolumePackage,
  updateChapter,
} from '../novel/index.ts'
import { type Connection, systemEnv } from '../runtime/index.ts'
import {
  createAsset,
  prepareChapterStorySync,
  recordRelationChange,
  recordStateDelta,
  retractStateDelta,
  updateAsset,
} from '../story/index.ts'
import { listSyncRecovery, previewSyncRecovery } from './conflicts/recovery-entries.ts'
import { listOpenConflicts } from './rows/conflicts.ts'
import { keepUnsentWords } from './rows/keep-unsent.ts'
import { openDataFolder, SyncedComputer } from './synced-computer.ts'

let cloud: TestCloud
let clearAway: () => void
let desk: SyncedComputer
let train: SyncedComputer
let projectId: string
/**
 * Ids in the order of creation, counted from zero: place 1 is chapter Two.
 */
let ids: string[]

beforeAll(async () => {
  cloud = await TestCloud.start()
  clearAway = openDataFolder(cloud.userId)
  // The novel code gets this function handed in, so it has to be connected before any test changes
  // a chapter.
  connectNovelPorts({ keepUnsentWords })
})
afterAll(async () => {
  await cloud.stop()
  clearAway()
})
/** A novel of four chapters and one character, which both computers have. */
beforeEach(async () => {
  // Comes before the computers are made, so that both start out on the new dataset.
  cloud.backend.cloud.beginDataset(cloud.userId)
  desk = SyncedComputer.withSyncOn(cloud)
  train = SyncedComputer.withSyncOn(cloud)
  projectId = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  ids = []
  // One after the other, so that the numbers of the chapters follow the order of `ids`.
  for (const title of ['One', 'Two', 'Three', 'Four']) {
    const id = await desk.do((db) => createChapter(db, { projectId, title }).id)
    await desk.edit(id, (editor) => editor.write(`This is ${title}.`))
    ids.push(id)
  }
  await desk.do((db) => createAsset(db, { projectId, name: 'Anna', type: 'character' }))
  await sync()
})

/** The train comes to the cloud first. */
async function sync(): Promise<void> {
  // The train hears of the desk's changes only on its second turn. The turns after that carry back
  // what either computer made of the other's changes, such as new numbers.
  for (const computer of [train, desk, train, desk, train, desk]) {
    await computer.syncRows()
    await computer.syncTexts()
  }
}
const remove = (computer: SyncedComputer, place: number) =>
  computer.do((db) => deleteChaptersInTransaction(db, [ids[place]!]))
const trashIn = (computer: SyncedComputer) => computer.db.read((db) => listChapterRecovery(db))
/**
 * Takes the first entry of the list, and passes on what restoring returns, which holds the id of
 * the chapter that came back.
 */
const takeOut = (computer: SyncedComputer) =>
  computer.do((db) => restoreChapterRecovery(db, listChapterRecovery(db)[0]!.id))
/**
 * Gives strings such as '1 One': the number comes first because the query selects it first.
 */
const chaptersIn = (computer: SyncedComputer) =>
  computer
    .all('SELECT order_index AS number, title FROM chapters WHERE deleted_at IS NULL ORDER BY number')
    .map((row) => Object.values(row as object).join(' '))
/**
 * Cuts off one digit and a space, so it suits novels of at most nine chapters.
 */
const titlesIn = (computer: SyncedComputer) => chaptersIn(computer).map((chapter) => chapter.slice(2))

test('what two computers delete while they are apart stays deleted', async () => {
  await remove(train, 1)
  // The desk still has all four chapters here, as nothing has been synced since the train deleted
  // Two.
  await remove(desk, 2)
  await sync()
  expect([titlesIn(desk), titlesIn(train)]).toEqual([
    ['One', 'Four'],
    ['One', 'Four'],
  ])
})

test('a chapter that is deleted by mistake and taken out of the trash is there once, whatever the other computer deletes', async () => {
  await remove(train, 0)
  await remove(desk, 1)
  await takeOut(desk)
  await sync()
  // Sorted, because the place at which Two comes back is not the point here. One is gone, since
  // the train deleted it.
  expect(titlesIn(desk).toSorted()).toEqual(['Four', 'Three', 'Two'])
})

test('the plan of a deleted chapter can still be found somewhere, whatever the other computer deletes', async () => {
  // The train deletes all but Four, and the desk then deletes Four, so that between them no
  // chapter is left.
  for (const place of [0, 1, 2]) await remove(train, place)
  await desk.do((db) =>
    updateChapter(db, { id: ids[3]!, title: 'The lamp', outlineSummary: 'She finds the letters.' }),
  )
  await remove(desk, 3)
  await sync()
  // Takes out everything, so that a plan which came back with its chapter shows up in the chapters
  // table.
  for (const { id } of trashIn(desk)) await desk.do((db) => restoreChapterRecovery(db, id))
  const everything = desk.db.read((db) => [
    db.prepare('SELECT outline_summary FROM chapters').all(),
    listSyncRecovery(db).map(({ id }) => previewSyncRecovery(db, id)),
  ])
  // Searches the whole as one string, since the plan may turn up either in a chapter or in a
  // recovery entry.
  expect(JSON.stringify(everything)).toContain('She finds the letters.')
})

test('chapters that two computers add while they are apart are numbered one after the other', async () => {
  for (const [computer, title] of [
    [desk, 'Desk'],
    [train, 'Train'],
  ] as const)
    await computer.do((db) => createChapter(db, { projectId, title }))
  await sync()
  // Both new chapters were the fifth on their own computer, so one of them has to move to 6.
  expect(chaptersIn(desk).map((chapter) => chapter[0])).toEqual(['1', '2', '3', '4', '5', '6'])
})

test('new chapters are numbered one after the other while both computers have a name to decide', async () => {
  const rename = (title: string) => (db: Connection) => {
    // Anna is the only asset in this novel, so both computers rename the same one.
    const id = db.prepare('SELECT id FROM assets ORDER BY created_at').pluck().get() as string
    updateAsset(db, { id, name: `Anna of the ${title}` })
  }
  const outline = (outlineSummary: string) => (db: Connection) => {
    updateChapter(db, { id: ids[0]!, outlineSummary })
  }
  // Whoever comes second is asked.
  for (const change of [rename, outline]) {
    await desk.do(change('desk'))
    await train.do(change('train'))
    // The order is turned round for the second change, so that each computer comes second once.
    // The first one syncs again at the end to hear what the second has sent.
    const [first, second] = change === rename ? [desk, train] : [train, desk]
    for (const computer of [first, second, first]) await computer.syncRows()
  }
  // Makes sure of the premise: without one open conflict on each side, the rest would test only
  // plain numbering.
  expect([desk, train].map((computer) => computer.db.read(listOpenConflicts).length)).toEqual([1, 1])
  await desk.do((db) => createChapter(db, { projectId, title: 'Desk' }))
  await train.do((db) => createChapter(db, { projectId, title: 'Train' }))
  await sync()
  for (const computer of [desk, train])
    expect(chaptersIn(computer).map((chapter) => chapter[0])).toEqual(['1', '2', '3', '4', '5', '6'])
})

test('a chapter that was taken out of the trash on one computer is in the trash of neither', async () => {
  await remove(desk, 1)
  await sync()
  // The train has put Two in its own trash by now, so it must learn that the chapter was taken out
  // as well.
  await takeOut(desk)
  await sync()
  expect([trashIn(desk), trashIn(train)].map((trash) => trash.map(({ title }) => title))).toEqual([[], []])
})

test('what was written just before a chapter is deleted comes back with it, whoever takes it out of the trash', async () => {
  await train.edit(ids[1]!, (editor) => editor.write('A ship comes in.'))
  // No sync between writing and deleting: the new words are still only on the train when the
  // chapter goes.
  await remove(train, 1)
  await sync()
  // The other computer takes it out, so the words can only have come to it through the cloud.
  await takeOut(desk)
  await sync()
  train.checkAllTexts()
  await sync()
  // Looked up by title, so the test doesn't depend on the chapter keeping its id on its way
  // through the trash.
  const two = desk.all("SELECT id FROM chapters WHERE deleted_at IS NULL AND title = 'Two'") as {
    id: string
  }[]
  for (const computer of [desk, train]) expect(await computer.read(two[0]!.id)).toContain('A ship comes in.')
})

test('a chapter that two computers take out of the trash while they are apart is there once', async () => {
  await remove(desk, 1)
  await sync()
  // Both have Two in the trash and restore it without knowing of each other, which could easily
  // give two copies.
  for (const computer of [desk, train]) await takeOut(computer)
  await sync()
  for (const computer of [desk, train]) {
    expect(chaptersIn(computer)).toEqual(['1 One', '2 Two', '3 Three', '4 Four'])
    // Skips One and takes the second chapter by its number, which the lines above have shown to be
    // Two.
    const [, { id }] = computer.all(
      'SELECT id FROM chapters WHERE deleted_at IS NULL ORDER BY order_index',
    ) as [unknown, { id: string }]
    expect((await computer.read(id)).trim()).toBe('This is Two.')
  }
})

test('what is planned elsewhere for a deleted chapter is kept where its copy out of the trash has another plan', async () => {
  await remove(desk, 1)
  // Deleted and restored before any sync, so the train still has the chapter under its first id
  // and plans for that one.
  await takeOut(desk)
  const [copy] = desk.all("SELECT id FROM chapters WHERE deleted_at IS NULL AND title = 'Two'") as [
    { id: string },
  ]
  await desk.do((db) => updateChapter(db, { id: copy.id, outlineSummary: 'The lamp goes out.' }))
  await train.do((db) => updateChapter(db, { id: ids[1]!, outlineSummary: 'A ship comes in.' }))
  await sync()
  const plans = "SELECT outline_summary AS plan FROM chapters WHERE deleted_at IS NULL AND title = 'Two'"
  // The plan written on the copy wins on both computers.
  for (const computer of [desk, train]) expect(computer.all(plans)).toEqual([{ plan: 'The lamp goes out.' }])
  const kept = desk.db.read((db) => listSyncRecovery(db).map(({ id }) => previewSyncRecovery(db, id)?.texts))
  // The plan that lost is not dropped: the desk lists it among its recovery entries, with the
  // column it belongs to.
  expect(kept.flat()).toContainEqual({ column: 'outline_summary', text: 'A ship comes in.' })
})

test('a deleted volume comes back with its other chapters when one of them lives on elsewhere', async () => {
  const volume = await desk.do(
    (db) => createOutlineNode(db, { projectId, nodeType: 'volume', title: 'Ebb' }).id,
  )
  for (const place of [2, 3]) await desk.do((db) => updateChapter(db, { id: ids[place]!, volumeId: volume }))
  await sync()
  // The desk doesn't know of these new titles when it deletes the chapter, and they keep it alive.
  for (const title of ['The lamp', 'The tower', 'The tide'])
    await train.do((db) => updateChapter(db, { id: ids[2]!, title }))
  await desk.do((db) => {
    // Captured while the volume and its chapters are still there; after the deletions there would
    // be nothing left to capture.
    captureVolumeRecovery(db, volume)
    deleteChaptersInTransaction(db, [ids[2]!, ids[3]!])
    deleteOutlineNode(db, volume)
  })
  await sync()
  // Three lives on under its last title, while Four is gone with the volume.
  expect(titlesIn(desk)).toEqual(['One', 'Two', 'The tide'])
  await desk.do((db) => restoreVolumePackage(db, listVolumeRecovery(db)[0]!.id))
  await sync()
  // Restoring brings Four back and must not add a second copy of the chapter that never went away.
  for (const computer of [desk, train]) expect(titlesIn(computer)).toEqual(['One', 'Two', 'The tide', 'Four'])
})

test('a chapter that somebody adds while another computer deletes every volume has one', async () => {
  const volumes = train.all("SELECT id FROM outline_nodes WHERE node_type = 'volume'") as { id: string }[]
  // Leaves the train with neither chapters nor volumes, while the desk adds Five to a novel that
  // still has them.
  await train.do((db) => {
    deleteChaptersInTransaction(db, ids)
    for (const { id } of volumes) deleteOutlineNode(db, id)
  })
  await desk.do((db) => createChapter(db, { projectId, title: 'Five' }))
  await sync()
  for (const computer of [desk, train]) {
    expect(chaptersIn(computer)).toEqual(['1 Five'])
    // The join drops a chapter whose volume is missing or deleted, so one row means that Five has
    // a living volume.
    const homes = computer.all(
      `SELECT 1 FROM chapters JOIN outline_nodes AS volumes ON volumes.id = volume_id
       WHERE chapters.deleted_at IS NULL AND volumes.deleted_at IS NULL`,
    )
    expect(homes).toHaveLength(1)
  }
})

// The desk always deletes first. The first column says who restores, the others whether desk and
// train delete the cast along with the novel.
test.each([
  ['the first one', 'with its cast', 'alone'],
  ['the first one', 'alone', 'with its cast'],
  ['the other one', 'with its cast', 'alone'],
  ['the other one', 'with its cast', 'with its cast'],
])(
  'a novel comes back on %s with its cast where one has deleted it %s, and the other %s',
  async (who, first, second) => {
    const deleteOn = (computer: SyncedComputer, how: string) =>
      computer.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: how !== 'alone' }))
    await deleteOn(desk, first)
    // Keeps the two deletions from falling into the same millisecond, so that one is plainly the
    // later.
    await new Promise((resolve) => setTimeout(resolve, 5))
    await deleteOn(train, second)
    await sync()
    await (who === 'the first one' ? desk : train).do((db) => restoreProject(db, projectId))
    await sync()
    for (const computer of [desk, train])
      expect(computer.all('SELECT name FROM assets WHERE deleted_at IS NULL')).toEqual([{ name: 'Anna' }])
  },
)

test('what a chapter told comes back with it, also where its novel was in the trash when the other computer deleted it', async () => {
  const wren = await desk.do((db) => createAsset(db, { projectId, name: 'Wren', type: 'character' }).id)
  const anna = (desk.all("SELECT id FROM assets WHERE name = 'Anna'") as [{ id: string }])[0].id
  const sisters = { action: 'set', sourceAssetId: anna, targetAssetId: wren, relationType: 'Sister' } as const
  await desk.do((db) => recordRelationChange(db, projectId, { ...sisters, sourceChapterId: ids[1]! }))
  // The desk's novel is in the trash, cast included, when the deletion of Two reaches it.
  await desk.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }))
  await remove(train, 1)
  await sync()
  // The novel comes back first, since the chapter needs it to return to.
  await desk.do((db) => restoreProject(db, projectId))
  await takeOut(desk)
  expect(desk.all('SELECT relation_type AS type FROM asset_relation_current')).toEqual([{ type: 'Sister' }])
})

test('what its author took back of a chapter is still theirs on the other computer after the trash', async () => {
  const anna = (desk.all("SELECT id FROM assets WHERE name = 'Anna'") as [{ id: string }])[0].id
  const wet = { assetId: anna, facet: 'health', action: 'set', value: 'wet' } as const
  await desk.do((db) => {
    recordStateDelta(db, projectId, { ...wet, sourceChapterId: ids[1]! })
    // Marks the chapter as synced with the story directly in the table, without running that step.
    db.prepare('UPDATE chapters SET continuity_synced_at = 1 WHERE id = ?').run(ids[1])
  })
  const [state] = desk.all('SELECT id FROM asset_state_deltas') as [{ id: string }]
  // Dates the retraction a second back, so that it is clearly older than the deletion that
  // follows.
  const earlier = { ...systemEnv, now: () => Date.now() - 1000 }
  await desk.do((db) => retractStateDelta(db, projectId, state.id, earlier))
  await sync()
  await remove(desk, 1)
  await sync()
  // The id comes from the restoring itself, and both computers are then asked about that same
  // chapter.
  const { chapterId } = await takeOut(desk)
  await sync()
  for (const computer of [desk, train]) {
    const { removedByAuthor } = computer.db.read((db) => prepareChapterStorySync(db, projectId, chapterId))
    // The train never saw the author take it back, yet must list it too.
    expect(removedByAuthor).toMatchObject([{ section: 'states', was: 'Anna · health' }])
  }
})

test('what was told of a chapter is kept where its text never came, if whoever deletes it has not heard of it', async () => {
  const anna = (train.all('SELECT id FROM assets') as [{ id: string }])[0].id
  const id = await desk.do((db) => createChapter(db, { projectId, title: 'Five' }).id)
  // Rows only: the train learns that Five exists but never receives its text.
  for (const computer of [desk, train]) await computer.syncRows()
  const wet = { assetId: anna, facet: 'health', action: 'set', value: 'wet to the skin' } as const
  await train.do((db) => recordStateDelta(db, projectId, { ...wet, sourceChapterId: id }))
  // The desk doesn't sync between this and its deletion, so it deletes the chapter without having
  // heard of the state.
  await train.syncRows()
  await desk.do((db) => deleteChaptersInTransaction(db, [id]))
  await sync()
  // Looks on the train, where the state was recorded, for a recovery entry that still holds its
  // words.
  const kept = train.db.read((db) => listSyncRecovery(db).map((entry) => previewSyncRecovery(db, entry.id)))
  expect(JSON.stringify(kept)).toContain('wet to the skin')
})
