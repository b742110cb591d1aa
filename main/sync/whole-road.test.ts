/*
 * Plays whole syncs between several computers that share one test cloud, and looks at what each
 * ends up with. Rows and texts go up and down through that cloud alone, so a change reaches
 * another computer only once its writer has synced and the other syncs after it. The tests delete,
 * edit, lose data or stop half way between those syncs, then read the tables and chapter texts.
 * The cloud is shared by the whole run, and a new dataset before each test empties it.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { TestCloud } from '../../backend/test-cloud.ts'
import { bodyOf } from '../../shared/document/index.ts'
import {
  captureVolumeRecovery,
  createChapter,
  createOutlineNode,
  createProject,
  deleteChaptersInTransaction,
  deleteOutlineNode,
  deleteProject,
  listChapters,
  listDeletedProjects,
  listProjects,
  listVolumeRecovery,
  restoreProject,
  restoreVolumePackage,
  updateChapter,
} from '../novel/index.ts'
import { createAsset, recordRelationChange } from '../story/index.ts'
import { recordEntityCreate } from './outbox/index.ts'
import { SyncedComputer } from './synced-computer.ts'

let cloud: TestCloud
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())
beforeEach(() => cloud.backend.cloud.beginDataset(cloud.userId))

/**
 * Takes the computers strictly in the order given, and the same one may come twice. With (desk,
 * train) the train gets the desk's changes, but the desk hears of the train's only in (desk,
 * train, desk).
 */
async function sync(...computers: SyncedComputer[]): Promise<void> {
  for (const computer of computers) {
    await computer.syncRows()
    await computer.syncTexts()
  }
}

async function writeNovel(computer: SyncedComputer, title: string) {
  const projectId = await computer.do((db) => createProject(db, { title, language: 'en-US' }).id)
  const chapterIds = []
  for (const chapter of ['One', 'Two']) {
    const id = await computer.do((db) => createChapter(db, { projectId, title: chapter }).id)
    // Gives each chapter two words and the title, such as "Tides, One.", so a novel adds four
    // words to the day of whoever writes it. The word counts further down rest on this.
    await computer.edit(id, (editor) => editor.write(`${title}, ${chapter}.`))
    chapterIds.push(id)
  }
  return { projectId, chapterIds }
}

const titles = (computer: SyncedComputer) => ({
  shelf: computer.db.read(listProjects).map(({ title }) => title),
  bin: computer.db.read(listDeletedProjects).map(({ title }) => title),
})

test('what was deleted before sync was switched on stays deleted elsewhere, and comes out of the bin with its text', async () => {
  const desk = new SyncedComputer(cloud)
  const { chapterIds } = await writeNovel(desk, 'Tides')
  const old = await writeNovel(desk, 'Old')
  // Both deletions come before the first sync, so the cloud has never known these as living.
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterIds[0]!]))
  await desk.do((db) => deleteProject(db, old.projectId))
  await sync(desk)

  const train = new SyncedComputer(cloud)
  await sync(train)
  expect(titles(train)).toEqual({ shelf: ['Tides'], bin: ['Old'] })
  // Leaves out the chapters of Old, which lies in the bin as a whole, so that only the chapter
  // deleted by itself is put to the test.
  expect(
    train.all('SELECT id FROM chapters WHERE deleted_at IS NULL AND project_id <> ?', old.projectId),
  ).toEqual([{ id: chapterIds[1] }])
  await train.do((db) => restoreProject(db, old.projectId))
  // No sync is called between restoring and reading: the text belongs to a novel that was already
  // in the bin when this computer first heard of it.
  expect(await train.read(old.chapterIds[1]!)).toContain('Old, Two.')
  await sync(train, desk)
  expect(titles(desk).bin).toEqual([])
})

test('a cloud that has lost everything gets all of it again, from whoever has it', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { projectId, chapterIds } = await writeNovel(desk, 'Tides')
  await sync(desk, train)
  // This line exists on the train alone when the cloud is emptied, so the desk can have it
  // afterwards only by way of the refilled cloud.
  await train.edit(chapterIds[0]!, (editor) => editor.write('From the train.'))
  cloud.backend.cloud.beginDataset(cloud.userId)
  await sync(train, desk)

  const late = new SyncedComputer(cloud)
  await sync(late)
  expect(titles(late).shelf).toEqual(['Tides'])
  for (const id of chapterIds) expect(await late.read(id)).toBe(await train.read(id))
  expect(await desk.read(chapterIds[0]!)).toContain('From the train.')
  // Counts deleted rows too, so a chapter sent up by both computers must still be a single row.
  expect(late.all('SELECT 1 FROM chapters WHERE project_id = ?', projectId)).toHaveLength(2)
})

test('whenever the program dies during a sync, the next one brings what is missing, and nothing twice', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { chapterIds } = await writeNovel(desk, 'Tides')
  await sync(desk, train)
  const shared = chapterIds[0]!
  await desk.edit(shared, (editor) => editor.write('From the desk.'))
  const { chapterIds: added } = await writeNovel(desk, 'Storms')
  await sync(desk)
  // An unsent line makes the recorded sync go both ways: it has something to send as well as a
  // novel and a line to fetch.
  await train.edit(shared, (editor) => editor.write('From the train.'))
  const moments: Buffer[] = []
  // Keeps a copy of the database at each write, and each copy stands for a program that died at
  // that moment.
  train.onWrite(() => moments.push(train.copy()))
  await sync(train)

  for (const [moment, copy] of moments.entries()) {
    const again = SyncedComputer.fromCopy(cloud, copy)
    // The cloud is not turned back with the copy. It has already taken the train's line from the
    // full sync, so a copy that sends it again must not double it.
    await sync(again)
    expect(titles(again).shelf.toSorted(), `moment ${moment}`).toEqual(['Storms', 'Tides'])
    expect(await again.read(added[1]!)).toContain('Storms, Two.')
    const text = await again.read(shared)
    for (const line of ['Tides, One.', 'From the desk.', 'From the train.'])
      expect(text.split(line), `moment ${moment}`).toHaveLength(2)
    again.db.close()
  }
})

test('single rows and texts that the cloud has lost are there again once somebody looks', async () => {
  const desk = new SyncedComputer(cloud)
  const { projectId, chapterIds } = await writeNovel(desk, 'Tides')
  await sync(desk)
  const { cloud: switches } = cloud.backend
  // Three different losses: the novel's row, the row of chapter One, and the text of chapter Two,
  // whose row stays.
  switches.loseRow(cloud.userId, 'projects', projectId)
  switches.loseRow(cloud.userId, 'chapters', chapterIds[0]!)
  switches.loseText(cloud.userId, chapterIds[1]!)
  const late = new SyncedComputer(cloud)
  await sync(late)
  expect(titles(late).shelf).toEqual([])

  // The author says "Try again".
  await desk.do((db) => db.exec('DELETE FROM sync_replica_scan_state'))
  // Only the desk still has what was lost, so it goes first, and twice, before the late one looks
  // again.
  await sync(desk, desk, late)
  expect(titles(late).shelf).toEqual(['Tides'])
  for (const id of chapterIds) expect(await late.read(id)).toBe(await desk.read(id))
})

test('what was put off while the clock was far ahead does not wait for that day', async () => {
  const desk = new SyncedComputer(cloud)
  const { chapterIds } = await writeNovel(desk, 'Tides')
  const ahead = Date.now() + 40 * 86_400_000
  await desk.do((db) => {
    // Rows and texts keep their waiting times in separate tables, so both are set 40 days ahead.
    // Either one, if obeyed, would keep the train from getting the whole novel.
    db.prepare('UPDATE sync_operations SET next_attempt_at = ?').run(ahead)
    const put = db.prepare(
      `INSERT INTO sync_run_state (owner_user_id, channel, scope_id, last_attempt_at, failure_code, retry_at)
       VALUES (?, 'yjs', ?, ?, 'network', ?)`,
    )
    for (const id of chapterIds) put.run(cloud.userId, id, ahead, ahead)
  })
  const train = new SyncedComputer(cloud)
  await sync(desk, train)
  for (const id of chapterIds) expect(await train.read(id)).toBe(await desk.read(id))
})

test('a chapter that lives on elsewhere still tells what it told, and belongs to its volume when that is restored', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { projectId, chapterIds } = await writeNovel(desk, 'Tides')
  await desk.do((db) => {
    db.prepare(
      `INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES ('anna', ?, 'character', 'Anna', 0, 0)`,
    ).run(projectId)
    // The plain INSERT tells the outbox nothing, so the row has to be recorded by hand to be sent.
    recordEntityCreate(db, 'assets', 'anna')
    for (const chapterId of chapterIds) {
      db.prepare(
        `INSERT INTO asset_state_deltas (
           id, project_id, asset_id, facet, action, value, source_chapter_id, created_at, updated_at
         ) VALUES (?, ?, 'anna', 'health', 'set', 'wet', ?, 0, 0)`,
      ).run(`in ${chapterId}`, projectId, chapterId)
      recordEntityCreate(db, 'asset_state_deltas', `in ${chapterId}`)
    }
  })
  await sync(desk, train)
  const find = 'SELECT id FROM asset_state_deltas WHERE deleted_at IS NULL AND source_chapter_id = ?'
  const volumeId = train.db.read((db) => listChapters(db, projectId))[0]!.volumeId!
  await train.do((db) => {
    // Captured while the volume still has both chapters, since the next two calls take them and
    // the volume away.
    captureVolumeRecovery(db, volumeId)
    deleteChaptersInTransaction(db, chapterIds)
    deleteOutlineNode(db, volumeId)
  })
  expect(train.all(find, chapterIds[0])).toEqual([])
  // No sync has run since the train's deletion, so the desk goes on working in a chapter it
  // believes alive.
  for (const title of ['The lamp', 'The tide'])
    await desk.do((db) => updateChapter(db, { id: chapterIds[0]!, title }))
  await sync(desk, train)
  // The desk syncs first, so the train meets its change while still holding the deletion. The
  // chapter lives, and the fact it told must come back with it.
  expect(train.all(find, chapterIds[0])).toHaveLength(1)

  const [copy] = train.db.read((db) => listVolumeRecovery(db))
  // Two chapters were captured, but One is alive again, which leaves only Two to bring back.
  expect(copy).toMatchObject({ chapterCount: 1, canRestore: true })
  const { volumeId: restored } = await train.do((db) => restoreVolumePackage(db, copy!.id))
  await sync(train, desk, train)
  // One keeps the title the desk gave it last, and yet both chapters belong to the restored
  // volume, on either computer.
  for (const computer of [train, desk])
    expect(
      computer.db
        .read((db) => listChapters(db, projectId))
        .map((chapter) => [chapter.title, chapter.volumeId]),
    ).toEqual([
      ['The tide', restored],
      ['Two', restored],
    ])
})

test('how two people stand to each other in the end follows chapters that another computer moves or has deleted', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { projectId, chapterIds } = await writeNovel(desk, 'Tides')
  await desk.do((db) => {
    const create = (name: string) => createAsset(db, { projectId, type: 'character', name }).id
    const both = { action: 'set', sourceAssetId: create('Ada'), targetAssetId: create('Bo') } as const
    // Friends in chapter One, rivals in chapter Two: the later chapter decides, so the end is
    // rival until the order changes.
    const first = { ...both, relationType: 'friend', sourceChapterId: chapterIds[0] }
    const { relationRef } = recordRelationChange(db, projectId, first)
    const then = { ...both, relationRef, relationType: 'rival', sourceChapterId: chapterIds[1] }
    recordRelationChange(db, projectId, then)
  })
  const inTheEnd = async (computer: SyncedComputer) => {
    await computer.news.tell()
    return computer.all('SELECT relation_type AS type FROM asset_relation_current')
  }
  await sync(desk, train)
  expect(await inTheEnd(train)).toEqual([{ type: 'rival' }])
  await desk.do((db) => {
    const { id: volumeId } = createOutlineNode(db, { projectId, nodeType: 'volume', title: 'Ebb' })
    // Ebb comes after the first volume, so One now follows Two and its friend becomes the last
    // word. The train receives only the move and must work out the new end from it.
    updateChapter(db, { id: chapterIds[0]!, volumeId })
  })
  await sync(desk, train)
  for (const computer of [desk, train]) expect(await inTheEnd(computer)).toEqual([{ type: 'friend' }])

  // Whoever deletes a chapter tells nobody that its facts are gone, and this one has never seen them.
  const attic = new SyncedComputer(cloud)
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterIds[0]!]))
  await sync(desk, attic)
  expect(await inTheEnd(attic)).toEqual([{ type: 'rival' }])
  const live = 'SELECT relation_type AS type FROM asset_relation_changes WHERE deleted_at IS NULL'
  // The friend change must not be live here either, or it would tell of a chapter that is gone.
  expect(attic.all(live)).toEqual([{ type: 'rival' }])
})

/** How many words the author has gained today on a computer. */
async function dayOf(computer: SyncedComputer): Promise<number> {
  // Words still held by open documents are not in the table yet, so they are stored before the sum
  // is taken.
  await computer.documents.flushAll()
  const days = 'SELECT coalesce(sum(net_word_count), 0) AS words FROM daily_word_goals'
  return (computer.all(days)[0] as { words: number }).words
}

test('text from elsewhere counts toward nobody’s day, and moves no revision that is known already', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { chapterIds } = await writeNovel(desk, 'Tides')
  const revision = async () => (await desk.documents.getLiveBody(chapterIds[0]!)).bodyRevision
  const before = await revision()
  await sync(desk, train, desk)
  expect(await revision()).toBe(before)
  // The desk wrote two chapters of two words each; the train received the same four and wrote
  // none.
  expect([await dayOf(desk), await dayOf(train)]).toEqual([4, 0])

  // Neither has stored its own words when those of the other come.
  await desk.edit(chapterIds[0]!, (editor) => editor.write('One more line.'))
  await train.edit(chapterIds[0]!, (editor) => editor.write('And another one here.'))
  await sync(desk, train, desk)
  // The desk adds three words to its four, and the train has only the four it wrote itself.
  // Counting each other's lines would give 11 and 7.
  expect([await dayOf(desk), await dayOf(train)]).toEqual([7, 4])
})

test('text from elsewhere counts toward nobody’s day, whenever the program dies', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { chapterIds } = await writeNovel(desk, 'Tides')
  await sync(desk)
  // The rows come before the recording starts, so each copy already knows the chapter and differs
  // only in how far its texts have got.
  await train.syncRows()
  const copies: Buffer[] = []
  train.onWrite(() => copies.push(train.copy()))
  await train.syncTexts()
  const days: number[] = []
  for (const copy of copies) {
    const again = SyncedComputer.fromCopy(cloud, copy)
    await again.edit(chapterIds[0]!, (editor) => editor.write('One more line.'))
    days.push(await dayOf(again))
    again.documents.dispose()
    again.db.close()
  }
  // Three is the line just written. A copy that took the fetched "Tides, One." for new words would
  // show five, and without copies the set would be empty and fail too.
  expect(new Set(days)).toEqual(new Set([3]))
})

test('what an author types counts toward their day while their own deletion brings words of others back', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { chapterIds } = await writeNovel(desk, 'Tides')
  await sync(desk, train)
  await train.edit(chapterIds[0]!, (editor) => editor.type(' She stayed.'))
  await train.syncTexts()
  await desk.edit(chapterIds[0]!, (editor) => editor.remove(bodyOf(editor.doc).length - 1))
  // The deletion is sent, and before it returns the author writes on.
  let hasPushed = false
  // Pulls work until the first push is seen and fail from then on, so the deletion reaches the
  // cloud but the words it brings back do not reach the desk.
  cloud.backend.cloud.isOut = (method) => {
    hasPushed ||= method === 'PushChapterYjsUpdate'
    return hasPushed && method === 'PullChapterYjsUpdates'
  }
  // The cloud outlives this test, so the switch is set back even when an expectation fails.
  onTestFinished(() => void (cloud.backend.cloud.isOut = () => false))
  await desk.syncTexts().catch(() => {})
  // Four words written, two of them deleted again.
  expect(await dayOf(desk)).toBe(2)
  await desk.edit(chapterIds[0]!, (editor) => editor.write('One more line.'))
  cloud.backend.cloud.isOut = () => false
  await desk.texts.pull(desk.session, chapterIds)
  expect(await desk.read(chapterIds[0]!)).toContain('She stayed.')
  // Two and the three just typed. "She stayed." came back with the pull, but it is the train's, so
  // the sum is not seven.
  expect(await dayOf(desk)).toBe(5)
})
