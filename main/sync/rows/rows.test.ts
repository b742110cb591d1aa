/*
 * Plays out meetings of two computers, desk and train, over one test cloud, and compares what each
 * database holds afterwards. A test changes rows on either side through `do`, lets the computers
 * sync one after another, and then reads their tables directly. Which computer syncs first is part
 * of the scenario, since the later one has to bring its own changes together with what the earlier
 * one has sent. Several tests also disturb the exchange itself: they wrap `pull` or `push` of a
 * session, make the cloud lose rows or answers, or begin its dataset anew. The cloud is shared by
 * the whole file, while the computers and the chapter are made afresh for each test.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import type { SkillDraft } from '../../../shared/skills/index.ts'
import { setPushTargets } from '../../ipc/index.ts'
import {
  createChapter,
  createOutlineNode,
  createProject,
  deleteChaptersInTransaction,
  deleteOutlineNode,
  deleteProject,
} from '../../novel/index.ts'
import { recordModelPreference, upsertSuppression } from '../../review/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  activateSkillForProject,
  createAgentSkill,
  deactivateSkillForProject,
  deleteAgentSkill,
  getAgentSkillById,
  getUserSkillSyncStatus,
  listBoundSkillRowIds,
  updateAgentSkill,
} from '../../skills/index.ts'
import { createAsset, deleteAsset, updateAsset } from '../../story/index.ts'
import { readFeedAnew, recordEntityCreate, recordEntityUpdate, tombstoneEntity } from '../outbox/index.ts'
import { SyncedComputer } from '../synced-computer.ts'

let cloud: TestCloud
let desk: SyncedComputer
let train: SyncedComputer
/**
 * The chapter that `change` writes to. It is read at the time of the call, so a test may point it
 * at a chapter of its own.
 */
let chapterId: string
// Starting the cloud once is enough, because the dataset begins anew before each test.
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

/** One chapter that both computers have. */
beforeEach(async () => {
  // This comes before the computers are made, so that neither meets the rows of the test before.
  cloud.backend.cloud.beginDataset(cloud.userId)
  desk = SyncedComputer.withSyncOn(cloud)
  train = SyncedComputer.withSyncOn(cloud)
  const projectId = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  chapterId = await desk.do((db) => createChapter(db, { projectId, title: 'One' }).id)
  // Desk goes first because the novel was made there: train can fetch only what is already in the
  // cloud.
  await sync(desk, train)
})

/**
 * One computer at a time, in the order given, and the same one may come again. In `sync(desk,
 * train, desk)` desk sends, train fetches that and sends its own, and the second turn of desk
 * brings it what train has sent. Run side by side, the outcome would depend on chance.
 */
async function sync(...computers: SyncedComputer[]): Promise<void> {
  for (const computer of computers) await computer.syncRows()
}

/**
 * Writing the column alone would change the row without telling the outbox. The record is made in
 * the same task, so that no sync can come between the two.
 */
const change = (computer: SyncedComputer, column: string, value: unknown) =>
  computer.do((db) => {
    // A column name cannot be bound as a parameter, so it is put into the statement as text. It
    // has to be a literal from a test.
    db.prepare(`UPDATE chapters SET ${column} = ? WHERE id = ?`).run(value, chapterId)
    recordEntityUpdate(db, 'chapters', chapterId)
  })
/**
 * Takes the first row without asking which, so it suits tests whose novel has a single chapter.
 */
const chapter = (computer: SyncedComputer) =>
  computer.all('SELECT title, estimated_word_count AS length FROM chapters')[0]
/**
 * The titles of what was set aside for the author, sorted so that lists can be compared. Rows of
 * other tables would show up here too, as the query does not ask for the entity type.
 */
const kept = (computer: SyncedComputer) =>
  computer
    .all("SELECT payload_json ->> 'title' AS title FROM sync_recovery_entries ORDER BY title")
    .map((row) => (row as { title: string }).title)

// Both changes start from the same row but touch different columns, so there is nothing to choose
// between. The third turn is needed because desk has sent its 7 before it can know of the new
// title. Nothing may be kept for recovery, as no words were replaced.
test('a chapter that is planned longer here and renamed there gets both', async () => {
  await change(desk, 'estimated_word_count', 7)
  await change(train, 'title', 'The lamp')
  await sync(desk, train, desk)
  for (const computer of [desk, train]) {
    expect(chapter(computer)).toEqual({ title: 'The lamp', length: 7 })
    expect(kept(computer)).toEqual([])
  }
})

test('a novel that two computers have renamed and deleted at the same time has one name in the trash', async () => {
  for (const [computer, title] of [
    [desk, 'Ebb'],
    [train, 'Flood'],
  ] as const)
    await computer.do((db) => {
      // There is one novel, so the statement needs no condition, and RETURNING hands over its id
      // for the two calls below.
      const id = db.prepare('UPDATE projects SET title = ? RETURNING id').pluck().get(title) as string
      recordEntityUpdate(db, 'projects', id)
      deleteProject(db, id)
    })
  // The real `push` is taken aside before the spy replaces it, and bound, since it is called
  // without its object later.
  const { rows } = train.session
  const push = rows.push.bind(rows)
  // All of desk's sync happens after train has put its push together and before that push arrives.
  // Train therefore sends a name and a deletion that know nothing of desk's, which two syncs in a
  // row would not bring about.
  vi.spyOn(rows, 'push').mockImplementationOnce(async (...sent) => {
    await sync(desk)
    return push(...sent)
  })
  await sync(train)
  // An operation that was put off after the clash would wait for its time. Setting that time to 0
  // makes it due for the next sync without a real wait.
  train.all('UPDATE sync_operations SET next_attempt_at = 0 RETURNING 1')
  await sync(train)
  const titles = [desk, train].map((computer) => computer.all('SELECT title FROM projects'))
  // Which of the two names wins is left open; what counts is that both computers agree.
  expect(titles[0]).toEqual(titles[1])
})

test('a feed that is wanted anew while a page of it is on its way is read from its start', async () => {
  await change(desk, 'title', 'The lamp')
  await sync(desk)
  const { rows } = train.session
  const pull = rows.pull.bind(rows)
  // The wish to read anew is noted between the arrival of the page and its being taken in. If the
  // place behind this page were then stored as usual, it would overwrite that wish, and the older
  // part of the feed would not be read again.
  const pulled = vi.spyOn(rows, 'pull').mockImplementationOnce(async (...asked) => {
    const page = await pull(...asked)
    await train.do((db) => readFeedAnew(db))
    return page
  })
  await sync(train)
  // The second argument tells where a pull begins, and the second call is the first one after the
  // interruption.
  expect(pulled.mock.calls[1]![1]).toBe('')
})

// The number is that of the first write to fail. With 1 nothing of the page is stored, with 2 one
// write goes through, and with 3 two do. A place in the feed that was stored ahead of its rows
// would show up here as a lost title.
test.each([1, 2, 3])('a pull that ends at write %i of its page loses nothing', async (last) => {
  await change(desk, 'title', 'The lamp')
  await sync(desk)
  const { rows } = train.session
  const pull = rows.pull.bind(rows)
  vi.spyOn(rows, 'pull').mockImplementationOnce(async (...asked) => {
    const page = await pull(...asked)
    const write = train.db.writeTransaction.bind(train.db)
    let writes = 0
    // The spy is set up once the page is there, so the count starts with the writes that follow
    // it. From write `last` on each one is refused before its task runs, as after a real
    // breakdown, where nothing later succeeds either.
    const cut = vi.spyOn(train.db, 'writeTransaction').mockImplementation((...task) => {
      writes += 1
      return writes < last ? write(...task) : Promise.reject(new Error('The power is out.'))
    })
    onTestFinished(() => cut.mockRestore())
    return page
  })
  // This also proves that the chosen write exists: if fewer than `last` writes followed the page,
  // the sync would succeed and the test would fail.
  await expect(sync(train)).rejects.toThrow()
  // The database must write again before the second sync, which has to go on from whatever the
  // first one left behind.
  vi.restoreAllMocks()
  await sync(train)
  expect(chapter(train)).toMatchObject({ title: 'The lamp' })
})

test('volumes and chapters that came from two computers have one order, and both leave it at that', async () => {
  const projectId = desk
    .all('SELECT project_id AS id FROM chapters')
    .map((row) => (row as { id: string }).id)[0]!
  // Gives back a task for `do`, so that both computers build the same shape, a volume with two
  // chapters, under names that tell where it came from.
  const begin = (title: string) => (db: Connection) => {
    const { id: volumeId } = createOutlineNode(db, { projectId, nodeType: 'volume', title })
    for (const place of [1, 2]) createChapter(db, { projectId, volumeId, title: `${title} ${place}` })
  }
  await desk.do(begin('Ebb'))
  // Volumes of one millisecond come in the order of their ids.
  await wait(2)
  await train.do(begin('Flood'))
  // One round is not enough: bringing the chapters into one order changes rows, and those changes
  // have to travel as well.
  await sync(desk, train, desk, train, desk, train)
  // The version is read along with the order, so that a row which was written again without
  // looking different is noticed below.
  const order = (computer: SyncedComputer) =>
    computer.all('SELECT title, order_index, version FROM chapters ORDER BY order_index, created_at, id')
  const settled = order(desk)
  expect(settled.map((row) => (row as { title: string }).title)).toEqual([
    'One',
    'Ebb 1',
    'Ebb 2',
    'Flood 1',
    'Flood 2',
  ])
  expect(order(train)).toEqual(settled)
  // Two computers that each corrected the order of the other would go on sending for ever. Further
  // rounds must leave even the versions as they were.
  await sync(desk, train, desk, train)
  expect([order(desk), order(train)]).toEqual([settled, settled])
})

// In both cases Late loses its volume and moves to a neighbour. When the first volume goes, Late
// comes to the head of Ebb and has place 1, with Ebb 1 behind it. When Ebb goes, Late joins the
// volume before it, behind One, and has place 2. Flood 1 is third either way.
test.each([
  ['first', ['1 Late in Ebb', '2 Ebb 1 in Ebb', '3 Flood 1 in Flood']],
  ['second', ['1 One in Volume One', '2 Late in Volume One', '3 Flood 1 in Flood']],
])(
  'a chapter that comes into the %s volume while it is deleted elsewhere stays in its place',
  async (which, left) => {
    const projectId = desk
      .all('SELECT project_id AS id FROM chapters')
      .map((row) => (row as { id: string }).id)[0]!
    // Read before Ebb and Flood are made, while the only chapter there is lies in the first
    // volume.
    const first = desk.all('SELECT volume_id AS id FROM chapters')[0] as { id: string }
    const [ebb] = await desk.do((db) =>
      ['Ebb', 'Flood'].map((title) => {
        const { id: volumeId } = createOutlineNode(db, { projectId, nodeType: 'volume', title })
        createChapter(db, { projectId, volumeId, title: `${title} 1` })
        return volumeId
      }),
    )
    await sync(desk, train)
    const volumeId = which === 'first' ? first.id : ebb!
    await train.do((db) => createChapter(db, { projectId, volumeId, title: 'Late' }))
    await desk.do((db) => {
      // Desk has not heard of Late yet, so the list holds just the chapter it knows, and the
      // volume is deleted as if it were empty after that.
      const chapters = db.prepare('SELECT id FROM chapters WHERE volume_id = ?').pluck().all(volumeId)
      deleteChaptersInTransaction(db, chapters as string[])
      deleteOutlineNode(db, volumeId)
    })
    await sync(desk, train, desk, train, desk)
    // The condition on the deleted volume belongs to the join and not to WHERE. A chapter left in
    // a deleted volume then still has its line, with no volume name, instead of dropping out of
    // the comparison unnoticed.
    const tree = (computer: SyncedComputer) =>
      computer
        .all(
          `SELECT format('%d %s in %s', chapters.order_index, chapters.title, volumes.title) AS line
         FROM chapters LEFT JOIN outline_nodes AS volumes ON volumes.id = volume_id AND volumes.deleted_at IS NULL
         WHERE chapters.deleted_at IS NULL ORDER BY chapters.order_index`,
        )
        .map((row) => (row as { line: string }).line)
    expect(tree(desk)).toEqual(left)
    expect(tree(train)).toEqual(left)
  },
)

test('what did not travel with a row stays when two changes come together', async () => {
  // A chapter outside any volume is sent without its plan.
  chapterId = await desk.do((db) => {
    const { projectId } = db.prepare('SELECT project_id AS projectId FROM chapters').get() as {
      projectId: string
    }
    const { id } = createChapter(db, { projectId, title: 'Two', outlineSummary: 'The storm.' })
    db.prepare("UPDATE chapters SET volume_id = '' WHERE id = ?").run(id)
    // From here on `change` works on this second chapter.
    return id
  })
  await change(desk, 'pov_type', 'third')
  await sync(desk, train)
  await change(train, 'title', 'The lamp')
  await change(desk, 'pov_type', 'first')
  // Train's title is in the cloud before desk syncs, so it is desk that has to put the two changes
  // together. Desk is also the one that has the plan, which the row from the cloud lacks; taking
  // that row over whole would wipe it out.
  await sync(train, desk, train)
  const find = 'SELECT title, pov_type AS pov, outline_summary AS plan FROM chapters WHERE id = ?'
  expect(desk.all(find, chapterId)).toEqual([{ title: 'The lamp', pov: 'first', plan: 'The storm.' }])
})

// Both have changed the same column from the same start, so no merge can serve both. Train's row
// keeps its own name until the author decides, both names are kept for recovery, and the conflict
// holds what the other side said.
test('of two names the author has to choose one, and neither is lost', async () => {
  await change(desk, 'title', 'The lamp')
  await change(train, 'title', 'The tide')
  await sync(desk, train)
  expect(chapter(train)).toMatchObject({ title: 'The tide' })
  expect(kept(train)).toEqual(['The lamp', 'The tide'])
  const [conflict] = train.all(
    'SELECT remote_payload_json AS theirs FROM sync_conflicts WHERE resolved_at IS NULL',
  )
  expect((conflict as { theirs: string }).theirs).toContain('The lamp')
  // Everything else goes on, and the author's next word settles it.
  await change(train, 'title', 'The lamp and the tide')
  await sync(train, desk)
  expect(chapter(desk)).toMatchObject({ title: 'The lamp and the tide' })
  expect(train.all('SELECT 1 FROM sync_conflicts WHERE resolved_at IS NULL')).toEqual([])
})

test('whoever mutes one phrase on two computers, or picks two models, has nothing to decide', async () => {
  const decide = (computer: SyncedComputer, label: string, modelId: string) =>
    computer.do((db) => {
      // Kind, category and term are the same on both computers; only the label differs, and below
      // it the model.
      const hint = { kind: 'term_suppression', category: 'phrasing.cliche', term: '若无其事', label } as const
      upsertSuppression(db, { scope: 'global', ...hint })
      recordModelPreference(db, { scope: 'global', surface: 'rewrite', providerId: 'p', modelId })
    })
  await decide(desk, '套话', 'small')
  await decide(train, 'Stock phrases', 'large')
  await sync(desk, train, desk)
  const decisions = 'SELECT id, payload_json FROM style_profile_entries ORDER BY id'
  // It is not said whose label or model wins, only that both computers end with the same rows
  // under the same ids.
  expect(train.all(decisions)).toEqual(desk.all(decisions))
  expect(train.all('SELECT 1 FROM sync_conflicts')).toEqual([])
})

test.each(['here', 'elsewhere'])(
  'an earlier name that its author puts back %s, after the answer about the later one was lost, is not lost',
  async (place) => {
    const { cloud: switches } = cloud.backend
    await change(desk, 'title', 'The lamp')
    // The push reaches the cloud, but desk sees a failure. Desk now has to go on without knowing
    // that The lamp was taken.
    switches.losesAnswer = (method) => method === 'PushMetadataOperations'
    await expect(sync(desk)).rejects.toThrow()
    switches.losesAnswer = () => false
    await sync(train)
    // To a desk that still believes in One as the last confirmed name, putting it back looks like
    // no change at all. That must not let The lamp win silently.
    await change(place === 'here' ? desk : train, 'title', 'One')
    await change(train, 'estimated_word_count', 7)
    await sync(train, desk, train)
    expect(chapter(desk)).toEqual(chapter(train))
    // One may end up as the title or among what was kept for the author. Either will do, but it
    // has to be somewhere.
    expect([...kept(desk), (chapter(desk) as { title: string }).title]).toContain('One')
  },
)

test('a row that the cloud has lost, and has again from who had an older one, gets its newest words', async () => {
  await change(desk, 'title', 'The lamp')
  await sync(desk)
  // The row vanishes from the cloud without a deletion that could tell the computers about it.
  // Train has not pulled since, so it still holds the older title.
  cloud.backend.cloud.loseRow(cloud.userId, 'chapters', chapterId)
  // Without its scan state train goes through its rows afresh, and so comes upon the one that the
  // cloud lacks.
  await train.do((db) => db.exec('DELETE FROM sync_replica_scan_state'))
  await sync(train)
  await change(desk, 'estimated_word_count', 7)
  await sync(desk, desk, train)
  for (const computer of [desk, train]) expect(chapter(computer)).toEqual({ title: 'The lamp', length: 7 })
  // Nothing may stay queued, or desk would still be trying to send a row that is settled.
  expect(desk.all('SELECT 1 FROM sync_operations')).toEqual([])
})

test('a row that the cloud has lost goes here, too, when somebody who had an older one has deleted that', async () => {
  await change(desk, 'title', 'The lamp')
  await sync(desk)
  cloud.backend.cloud.loseRow(cloud.userId, 'chapters', chapterId)
  // Train deletes the chapter as One, since it has never seen The lamp.
  await train.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await sync(train, desk)
  const isLive = 'SELECT deleted_at IS NULL AS isLive FROM chapters'
  for (const computer of [desk, train]) expect(computer.all(isLive)).toEqual([{ isLive: 0 }])
  // The deletion wins, but the newer title was known to desk alone. For a chapter it is looked for
  // among the deleted chapters, which is where `keepLostRow` puts one first.
  expect(desk.all('SELECT title FROM chapter_recovery_packages')).toEqual([{ title: 'The lamp' }])
})

test('a name that the cloud has lost is kept when somebody who had an earlier one deletes its asset', async () => {
  const id = await desk.do((db) => {
    const projectId = db.prepare('SELECT id FROM projects').pluck().get() as string
    return createAsset(db, { projectId, name: 'Anna', type: 'character' }).id
  })
  await sync(desk, train)
  await desk.do((db) => updateAsset(db, { id, name: 'Anna of the lamp' }))
  await sync(desk)
  cloud.backend.cloud.loseRow(cloud.userId, 'assets', id)
  await train.do((db) => deleteAsset(db, id))
  await sync(train, desk)
  for (const computer of [desk, train])
    expect(computer.all('SELECT 1 FROM assets WHERE deleted_at IS NULL')).toEqual([])
  // An asset cannot become a deleted chapter, so `keepLostRow` hands it to the recovery entries.
  // The list may hold other rows too, hence a search for this one name.
  const names = desk.all("SELECT payload_json ->> 'name' AS name FROM sync_recovery_entries")
  expect(names).toContainEqual({ name: 'Anna of the lamp' })
})

// The reverse of the losses above: here the cloud forgets a deletion, and train, which still has
// the chapter alive, sends it back. Desk must answer with its deletion instead of taking the
// chapter in again.
test('a deletion that the cloud has lost goes there again when somebody who never heard of it sends the row', async () => {
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await sync(desk)
  cloud.backend.cloud.loseRow(cloud.userId, 'chapters', chapterId)
  await train.do((db) => db.exec('DELETE FROM sync_replica_scan_state'))
  await sync(train, desk, train)
  for (const computer of [desk, train])
    expect(computer.all('SELECT 1 FROM chapters WHERE deleted_at IS NULL')).toEqual([])
})

/** The chapter tells of a storm, and both computers have that, too. */
async function tellOfStorm(): Promise<void> {
  // The rows are inserted directly, so both have to be recorded by hand. The asset comes first
  // because its details hang on it, and `source_chapter_id` is what ties the event to the chapter.
  await desk.do((db) => {
    db.prepare(
      `INSERT INTO assets (id, project_id, type, name, created_at, updated_at)
       SELECT 'event', project_id, 'event', 'The storm', 1, 1 FROM chapters`,
    ).run()
    db.prepare(
      `INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES ('event', ?, 1, 1)`,
    ).run(chapterId)
    recordEntityCreate(db, 'assets', 'event')
    recordEntityCreate(db, 'asset_event_details', 'event')
  })
  await sync(desk, train)
}

/**
 * The storm is the only asset in these tests, so the update needs no condition.
 */
const renameStorm = (name: string) => (db: Connection) => {
  db.prepare('UPDATE assets SET name = ?').run(name)
  recordEntityUpdate(db, 'assets', 'event')
}
const storms = (computer: SyncedComputer) =>
  computer
    .all('SELECT name FROM assets WHERE deleted_at IS NULL')
    .map((row) => (row as { name: string }).name)

// On desk the event has gone with its chapter and has `deleted_at` set. `readRowToSend` gives such
// a row out with null there, and for null `firstOperationOf` says 'restore' and not 'delete'. Sent
// as a deletion, the event would be gone for good although train keeps the chapter alive.
test('what a chapter tells is not deleted with it for a cloud that begins anew, as the chapter may live on elsewhere', async () => {
  await tellOfStorm()
  await desk.do(renameStorm('The great storm'))
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await change(train, 'title', 'The lamp')
  cloud.backend.cloud.beginDataset(cloud.userId)
  await sync(desk, train, desk, train)
  for (const computer of [desk, train]) {
    expect(chapter(computer)).toMatchObject({ title: 'The lamp' })
    expect(storms(computer)).toEqual(['The great storm'])
  }
})

// The second value is what remains, and it also decides whether the cloud begins anew. An old
// dataset knows of train's deletion and holds to it; a new one has heard of neither, and what
// lives on desk's side is wanted.
test.each([
  ['stays deleted', []],
  ['lives on in a cloud that begins anew', ['The black storm']],
])(
  'an event that was deleted by itself there, and here changed and gone with its chapter, %s for both',
  async (_what, left) => {
    await tellOfStorm()
    await desk.do(renameStorm('The great storm'))
    await desk.do(renameStorm('The black storm'))
    await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
    // Deleted for itself and not along with a chapter, so this deletion does not depend on whether
    // the chapter lives on.
    await train.do((db) => tombstoneEntity(db, 'assets', 'event'))
    await change(train, 'title', 'The lamp')
    if (left.length > 0) cloud.backend.cloud.beginDataset(cloud.userId)
    await sync(train, desk, train, desk)
    for (const computer of [desk, train]) {
      expect(chapter(computer)).toMatchObject({ title: 'The lamp' })
      expect(storms(computer)).toEqual(left)
    }
    const find =
      "SELECT payload_json ->> 'name' AS name FROM sync_recovery_entries WHERE entity_type = 'assets'"
    // Where the event stays deleted, desk's last name for it is kept for the author, and the
    // earlier one is not. Where it lives on there is nothing to keep.
    expect(desk.all(find)).toEqual(left.length > 0 ? [] : [{ name: 'The black storm' }])
  },
)

test('rows that come before their parents wait for them, whatever form their flags have', async () => {
  const late = new SyncedComputer(cloud)
  const rows = desk.all('SELECT id FROM outline_nodes') as { id: string }[]
  // Without this, two empty lists would pass for equal at the end.
  expect(rows.length).toBeGreaterThan(0)
  // The feed has what was sent last at its end.
  await desk.do((db) => {
    // The columns are set to themselves: the rows say what they said before, but being recorded
    // they are sent again. That places the novel and the chapters behind the outline nodes in the
    // feed.
    for (const [table, column] of [
      ['projects', 'title'],
      ['chapters', 'continuity_synced'],
    ] as const)
      for (const { id } of db.prepare(`SELECT id FROM ${table}`).all() as { id: string }[]) {
        db.prepare(`UPDATE ${table} SET ${column} = ${column} WHERE id = ?`).run(id)
        recordEntityUpdate(db, table, id)
      }
    // The flag travels as JSON true here instead of a number, and has to arrive in the column as
    // 1.
    db.exec(`UPDATE sync_operations SET payload_json = json_set(payload_json, '$.continuity_synced', json('true'))
      WHERE entity_table = 'chapters'`)
  })
  await sync(desk, late)
  expect(late.all('SELECT id FROM outline_nodes ORDER BY id')).toEqual(
    desk.all('SELECT id FROM outline_nodes ORDER BY id'),
  )
  expect(late.all('SELECT continuity_synced AS isSynced FROM chapters')).toEqual([{ isSynced: 1 }])
  // Rows that wait for a parent lie in the inbox, so an empty one shows that none was left
  // waiting.
  expect(late.all('SELECT 1 FROM sync_remote_inbox')).toEqual([])
})

test('a row that is longer than any from here stays outside, and keeps nothing else back', async () => {
  await change(desk, 'title', 'The lamp')
  await desk.do((db) => createProject(db, { title: 'Ebb', language: 'en-US' }))
  await sync(desk)
  const { rows } = train.session
  const pull = rows.pull.bind(rows)
  vi.spyOn(rows, 'pull').mockImplementation(async (...asked) => {
    const page = await pull(...asked)
    // Eight characters times 200,000 make a title of 1.6 million. The mock stays for the whole
    // sync, so the row is too long however often it is fetched.
    const lengthen = (json: string) => json.replace('The lamp', 'The lamp'.repeat(200_000))
    return { ...page, rows: page.rows.map((row) => ({ ...row, payloadJson: lengthen(row.payloadJson) })) }
  })
  await sync(train)
  // The chapter keeps its old title, while the other novel from the same feed still arrives.
  expect(chapter(train)).toMatchObject({ title: 'One' })
  expect(train.all('SELECT title FROM projects')).toContainEqual({ title: 'Ebb' })
})

test('a new computer has the whole novel after one pull, however much comes before what it hangs on', async () => {
  const chapterIds = await desk.do((db) => {
    const projectId = db.prepare('SELECT id FROM projects').pluck().get() as string
    const assetId = 'ada'
    db.prepare(
      `INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES (?, ?, 'character', 'Ada', 0, 0)`,
    ).run(assetId, projectId)
    recordEntityUpdate(db, 'assets', assetId)
    // Each mention hangs on its chapter, on the asset and on the novel. With 400 of them, a
    // computer that took in waiting rows in small portions might finish its first pull with some
    // still outside.
    return Array.from({ length: 400 }, (_, at) => {
      const { id } = createChapter(db, { projectId, title: `Chapter ${at}` })
      db.prepare(
        'INSERT INTO asset_mentions (id, project_id, asset_id, chapter_id, created_at) VALUES (?, ?, ?, ?, 0)',
      ).run(`mention-${at}`, projectId, assetId, id)
      recordEntityUpdate(db, 'asset_mentions', `mention-${at}`)
      return id
    })
  })
  await sync(desk)
  // The feed has what was sent last at its end.
  await desk.do((db) => {
    for (const id of chapterIds) recordEntityUpdate(db, 'chapters', id)
  })
  // Sent before the novel is recorded, so that the feed ends with the chapters and then the novel:
  // each mention comes before both of its parents.
  await sync(desk)
  await desk.do((db) => {
    recordEntityUpdate(db, 'projects', db.prepare('SELECT id FROM projects').pluck().get() as string)
  })
  await sync(desk)
  const late = new SyncedComputer(cloud)
  // A single sync, on purpose: what is still waiting after it would be missing from the count.
  await sync(late)
  const count = 'SELECT count(*) AS count FROM asset_mentions'
  expect(late.all(count)).toEqual([{ count: 400 }])
  expect(late.all('SELECT entity_type FROM sync_remote_inbox')).toEqual([])
})

/**
 * The draft that the skill tests start from. Those that need other references or a category spread
 * it and replace that part.
 */
const LETTERS: SkillDraft = {
  name: 'letters',
  description: 'How letters are written.',
  bodyMarkdown: 'First the hand.',
  targetAgents: ['writing'],
  references: [{ name: 'ink', description: 'More.', bodyMarkdown: 'Blue.' }],
}

test('a skill is on both computers, and of two references that were changed apart none is lost', async () => {
  const part = (name: string, bodyMarkdown = 'Blue.') => ({ name, description: 'More.', bodyMarkdown })
  const { id } = await desk.do((db) =>
    createAgentSkill(db, { ...LETTERS, references: [part('ink'), part('paper')] }),
  )
  const skill = (computer: SyncedComputer) => computer.db.read((db) => getAgentSkillById(db, id))
  const texts = (computer: SyncedComputer) =>
    skill(computer)?.references.map(({ name, bodyMarkdown }) => `${name}: ${bodyMarkdown}`)
  await sync(desk, train)
  // A skill that comes from elsewhere is there but not switched on.
  expect(skill(train)).toMatchObject({ enabled: false, bodyMarkdown: 'First the hand.' })

  await desk.do((db) =>
    updateAgentSkill(db, { id, references: [part('ink', 'Black.'), part('paper'), part('wax', 'Red.')] }),
  )
  // Train has not seen desk's update. Ink was changed on one side and paper on the other, which
  // can be merged, but both have added a wax with different text.
  await train.do((db) =>
    updateAgentSkill(db, { id, references: [part('ink'), part('paper', 'White.'), part('wax', 'Green.')] }),
  )
  await sync(desk, train, desk, train, desk)
  expect(texts(desk)).toEqual(texts(train))
  // Each side's own change survives, and the second wax gets a new name instead of replacing the
  // first. Which colour is called wax-2 is left open; the line above makes sure that both
  // computers say the same.
  expect(texts(desk)).toEqual([
    'ink: Black.',
    'paper: White.',
    expect.stringMatching(/^wax: (Red|Green)\.$/),
    expect.stringMatching(/^wax-2: (Red|Green)\.$/),
  ])

  await train.do((db) => deleteAgentSkill(db, id))
  await sync(train, desk)
  expect(skill(desk)).toBeNull()
})

test('a skill from a version that sent none reaches the other computer all the same', async () => {
  const { id } = await desk.do((db) => {
    const made = createAgentSkill(db, LETTERS)
    // Leaves the skill itself but none of the rows that sync sends for it, nor anything queued.
    // The sync has to find out by itself that there is something to send.
    for (const table of ['user_skill_contents', 'user_skill_reference_contents', 'sync_operations'])
      db.prepare(`DELETE FROM ${table}`).run()
    return made
  })
  await sync(desk, train)
  expect(train.db.read((db) => getAgentSkillById(db, id))).toMatchObject({
    bodyMarkdown: 'First the hand.',
    references: [{ bodyMarkdown: 'Blue.' }],
  })
})

test('a skill waits for a reference that is late, instead of losing it', async () => {
  const { id } = await desk.do((db) => createAgentSkill(db, LETTERS))
  // An operation with `dead_at` set is not sent, so 1 holds the reference back and null lets it
  // go, while the skill's own content travels as usual.
  const holdReference = (deadAt: number | null) =>
    desk.do((db) =>
      db
        .prepare(
          `UPDATE sync_operations SET dead_at = ? WHERE entity_table = 'user_skill_reference_contents'`,
        )
        .run(deadAt),
    )
  const arrived = () => train.db.read((db) => getAgentSkillById(db, id)?.references.length)
  await holdReference(1)
  await sync(desk, train, desk, train)
  // Undefined means that train does not show the skill at all, which differs from a skill with 0
  // references. Shown without its reference, it could be edited and sent back that way, and the
  // reference would be lost.
  expect(arrived()).toBeUndefined()
  await holdReference(null)
  await sync(desk, train)
  expect(arrived()).toBe(1)
})

test('what a novel lets go of and takes on again, it follows on the other computer, too', async () => {
  const projectId = (desk.all('SELECT id FROM projects') as { id: string }[])[0]!.id
  const { id: skillId } = await desk.do((db) => createAgentSkill(db, { ...LETTERS, category: 'style' }))
  const followed = async () => {
    await sync(desk, train)
    return train.db.read((db) => listBoundSkillRowIds(db, projectId))
  }
  await desk.do((db) => activateSkillForProject(db, { projectId, skillId }))
  expect(await followed()).toEqual([skillId])
  await desk.do((db) => deactivateSkillForProject(db, { projectId, skillId }))
  expect(await followed()).toEqual([])
  // The same pair as at first, now after its binding was deleted. The deletion that train already
  // has must give way to the new binding.
  await desk.do((db) => activateSkillForProject(db, { projectId, skillId }))
  expect(await followed()).toEqual([skillId])
})

test('an author hears how far a skill is on its way, and of whatever stops it', async () => {
  const home = SyncedComputer.withSyncOn(cloud)
  const { id } = await home.do((db) => createAgentSkill(db, LETTERS))
  const status = () => home.db.read((db) => getUserSkillSyncStatus(db, id))
  // Nothing has been sent yet. Once the skill has arrived there is no status, and the windows are
  // told that skills have changed, so that the old one does not stay on show.
  expect(status()).toBe('pending')
  const push = vi.fn()
  setPushTargets(() => [{ push }])
  onTestFinished(() => setPushTargets(() => []))
  await sync(home)
  expect(status()).toBeUndefined()
  expect(push).toHaveBeenCalledWith('dataChanged', { projectId: null, kinds: ['skills'] })

  // The changes pile up in one database, so their order matters: the last row sets just the reason
  // and relies on `dead_at` from the row before it.
  for (const [change, expected] of [
    ['DELETE FROM user_skill_reference_contents', 'waiting'],
    [`UPDATE user_skill_contents SET reference_manifest_json = '{'`, 'blocked'],
    [
      `INSERT INTO sync_conflicts (id, entity_table, entity_id, conflict_type, local_payload_json,
         remote_payload_json, created_at)
       VALUES ('c', 'user_skill_contents', '${id}', 'content-hash', '{}', '{}', 0)`,
      'conflict',
    ],
    [`UPDATE sync_operations SET failure_code = 'storage-limit'`, 'blocked'],
    [`UPDATE sync_operations SET failure_code = NULL, dead_at = 1, dead_reason = 'rejected'`, 'blocked'],
    [`UPDATE sync_operations SET dead_reason = 'payload-limit'`, 'oversized'],
  ] as const) {
    await home.do((db) => {
      // The last three changes write to queued operations. After the sync there may be none, so
      // this update makes one before the statement looks for it.
      if (change.includes('storage-limit')) updateAgentSkill(db, { id, bodyMarkdown: 'First the ink.' })
      db.exec(change)
    })
    expect(status()).toBe(expected)
  }
})

test('what has come of a skill only in part is not written over, even while the cloud takes nothing', async () => {
  const home = SyncedComputer.withSyncOn(cloud)
  const { id } = await home.do((db) => createAgentSkill(db, LETTERS))
  // Home has not synced, so its operations are still queued. They are marked as refused for lack
  // of space, and the reference text goes missing, which makes the skill incomplete.
  await home.do((db) =>
    db.exec(
      `UPDATE sync_operations SET failure_code = 'storage-limit'; DELETE FROM user_skill_reference_contents`,
    ),
  )
  const write = () => home.do((db) => updateAgentSkill(db, { id, bodyMarkdown: 'Green.' }))
  // Writing now would send a skill without its reference as if that were the author's wish. The
  // refusal comes wrapped, so its code is looked for in the cause.
  await expect(write()).rejects.toMatchObject({ cause: { code: 'CONFLICT' } })
})
