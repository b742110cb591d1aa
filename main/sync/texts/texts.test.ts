/*
 * Lets whole computers, each with its own database, write in the same chapters through one test
 * cloud, and checks what each of them reads afterwards. Before each test the cloud begins a new
 * dataset, and `desk` and `train` get one chapter with one line; further computers join where a
 * test needs them. `sync` takes computers in the order given, which decides who has heard of whose
 * words. Failures come from switches of the cloud, from spies on a session or from changed tables.
 * A failed chapter waits for its time in `sync_run_state`, so tests change or delete that row when
 * it is to be tried again at once.
 */
import { randomUUID } from 'node:crypto'
import { Code, ConnectError } from '@connectrpc/connect'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { bodyOf, nodesOf } from '../../../shared/document/index.ts'
import { closeDeletedChapters, Replica } from '../../novel/documents/novel-on-disk.ts'
import {
  connectNovelPorts,
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  exceedsJournalBounds,
  getChapterCollabRegistry,
  listLatestChapters,
  novelSubsystem,
  requireChapterDocumentService,
  updateChapter,
} from '../../novel/index.ts'
import { accountRuntime } from '../../runtime/index.ts'
import { bindVaultOwner } from '../outbox/index.ts'
import { readSyncFailure, recordSyncRunOutcome } from '../runs/run-state.ts'
import { CloudSyncSessionManager } from '../session/manager.ts'
import { SyncedComputer } from '../synced-computer.ts'
import { chapterText } from './cycle.ts'
import { CHAPTER_YJS_CYCLE_MUTEX_KEY, pullChapterTexts, startChapterYjsSync } from './install.ts'

let cloud: TestCloud
let desk: SyncedComputer
let train: SyncedComputer
let projectId: string
let chapterId: string

beforeAll(async () => {
  cloud = await TestCloud.start()
  accountRuntime.select(cloud.userId)
})
afterAll(() => cloud.stop())

/** One chapter, with a line that is on both computers. */
beforeEach(async () => {
  // The cloud serves all tests of the file; the new dataset keeps the chapters of one test from
  // the next.
  cloud.backend.cloud.beginDataset(cloud.userId)
  desk = new SyncedComputer(cloud)
  train = new SyncedComputer(cloud)
  projectId = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  chapterId = await desk.do((db) => createChapter(db, { projectId }).id)
  await desk.edit(chapterId, (editor) => editor.write('The tide went out.'))
  await sync(desk, train)
})

async function sync(...computers: SyncedComputer[]): Promise<void> {
  // One after the other, never at once: `sync(desk, train)` brings the desk's words to the train,
  // but the desk hears of the train's only when it is named again. Rows go first, because texts
  // are looked up by the rows of their chapters.
  for (const computer of computers) {
    await computer.syncRows()
    await computer.syncTexts()
  }
}

async function latest({ documents, db }: SyncedComputer) {
  // How many words a chapter has stands in its row a moment later.
  await documents.flushAll()
  return db.read((connection) => listLatestChapters(connection, projectId, 9))
}

/** The first one that says something. */
const firstParagraph = ({ doc }: Replica) =>
  nodesOf(bodyOf(doc)).findIndex((node) => node.kind === 'block' && node.block.length > 0)

test('what is written on one computer can be read on the other', async () => {
  expect(await train.read(chapterId)).toBe(await desk.read(chapterId))
  // Two empty texts would be equal as well, so the line itself is looked for.
  expect(await train.read(chapterId)).toContain('The tide went out.')
})

// The deletion holds for the words that the train had seen, and not for those it had not: "The
// tide" goes and "She stayed." remains.
test('words written offline in a paragraph that the other computer deletes are on both, once', async () => {
  await desk.edit(chapterId, (editor) => editor.type(' She stayed.'))
  await train.edit(chapterId, (editor) => editor.remove(firstParagraph(editor)))
  await sync(desk, train, desk, train, desk)
  const text = await train.read(chapterId)
  // Two pieces mean that the words stand there exactly once. Three would mean that both computers
  // had brought them back.
  expect(text.split('She stayed.')).toHaveLength(2)
  expect(text).not.toContain('The tide')
  expect(await desk.read(chapterId)).toBe(text)
})

test('a chapter whose text is still to come is never taken for an empty one', async () => {
  const late = new SyncedComputer(cloud)
  // Only the rows come, so this computer knows of the chapter but has nothing of its text.
  await late.syncRows()
  onTestFinished(
    connectNovelPorts({
      pullChapterTexts: (ids) =>
        late.texts.pull(late.session, ids).then(
          () => true,
          () => false,
        ),
    }),
  )
  // With the cloud gone the pull answers false. Reading must then fail with a reason, since an
  // empty answer would look like an empty chapter, and appending to it must fail too.
  cloud.backend.cloud.isOut = () => true
  const service = late.documents
  for (const read of [() => service.readProse(chapterId), () => service.getLiveBody(chapterId)])
    await expect(read()).rejects.toMatchObject({ details: { reason: 'text_awaited' } })
  await expect(service.applyProseEdit(chapterId, { mode: 'append', text: 'More.' })).rejects.toThrow()
  cloud.backend.cloud.isOut = () => false
  // No sync stands between: the read itself has the text pulled through the port connected above.
  expect((await service.readProse(chapterId)).text).toContain('The tide went out.')
})

test('what was typed just before a crash can be read while the cloud is out of reach, also in a chapter from elsewhere', async () => {
  const id = await train.do((db) => createChapter(db, { projectId }).id)
  // The train sends the row but not the text. For the desk the chapter comes from elsewhere and
  // has no text in the cloud.
  await train.syncRows()
  await desk.syncRows()
  await desk.edit(id, (editor) => editor.write('She stayed.'))
  // The words are neither synced nor flushed by the test before the restart, so they have to come
  // from what was kept at the time of typing.
  desk.restart()
  onTestFinished(connectNovelPorts({ pullChapterTexts: () => Promise.resolve(false) }))
  expect((await desk.documents.readProse(id)).text).toContain('She stayed.')
})

test('without a session a text is on its way until it has been here, unless nobody has ever synced', async () => {
  const late = new SyncedComputer(cloud)
  await late.syncRows()
  novelSubsystem.installChapterTombstoneClosure!(late.db)
  onTestFinished(() => novelSubsystem.disposeChapterDocumentServices!())
  // Nobody is signed in and sync is off, so there is no session, and `pullChapterTexts` has to
  // answer from the database alone.
  const manager = new CloudSyncSessionManager({
    getCurrentUserId: () => null,
    onAuthStateChanged: () => () => {},
    isCloudSyncEnabled: () => false,
    claimVault: async () => false,
    openSession: () => late.session,
  })
  onTestFinished(startChapterYjsSync(manager, { database: late.db, news: late.news }))
  // The text is lacking here too, but the vault has no owner yet, which means that nobody has
  // synced and nothing can be on its way.
  expect(await pullChapterTexts([chapterId], 'reading')).toBe(true)
  // With an owner the same missing text counts as one that is still to come, until the pull below
  // has moved its cursor away from 0.
  await late.do((db) => bindVaultOwner(db, cloud.userId))
  expect(await pullChapterTexts([chapterId], 'reading')).toBe(false)
  await late.texts.pull(late.session, [chapterId])
  expect(await pullChapterTexts([chapterId], 'reading')).toBe(true)

  // Its row has come, but nobody has sent its text.
  const unsent = await desk.do((db) => createChapter(db, { projectId }).id)
  await desk.syncRows()
  await late.syncRows()
  await late.texts.pull(late.session, [unsent])
  // One chapter that lacks its text is enough for a no to the whole list, although the other one
  // is here.
  expect(await pullChapterTexts([chapterId, unsent], 'reading')).toBe(false)
  // Writing asks for less than reading: the stream was read to its end, and the row tells of no
  // words, so nothing can be overwritten.
  expect(await pullChapterTexts([unsent], 'writing')).toBe(true)

  // Once the row tells of words, nobody writes where those will stand.
  await desk.edit(unsent, (editor) => editor.write('She stayed.'))
  // The count of words reaches the row only with the flush. Without it the row would still say 0,
  // and writing would be allowed below.
  await desk.documents.flushAll()
  await desk.do((db) => updateChapter(db, { id: unsent, title: 'Two' }))
  await desk.syncRows()
  await late.syncRows()
  expect(await latest(late)).toContainEqual(expect.objectContaining({ title: 'Two', wordCount: 2 }))
  // The cursor is still 0 while the row tells of two words, and this pair is what makes a writer
  // wait.
  expect(await pullChapterTexts([unsent], 'writing')).toBe(false)
  // That computer may never send them: the chapter must not stay for ever.
  expect(await pullChapterTexts([unsent], 'deletion')).toBe(true)
  await desk.syncTexts()
  await late.texts.pull(late.session, [unsent])
  expect(await pullChapterTexts([unsent], 'writing')).toBe(true)
})

test('words reach a chapter that is open on another computer within twenty seconds', async () => {
  const here = new SyncedComputer(cloud)
  await here.syncRows()
  novelSubsystem.installChapterTombstoneClosure!(here.db)
  onTestFinished(() => novelSubsystem.disposeChapterDocumentServices!())
  const manager = new CloudSyncSessionManager({
    getCurrentUserId: () => cloud.userId,
    onAuthStateChanged: () => () => {},
    isCloudSyncEnabled: () => true,
    claimVault: async () => true,
    openSession: () => here.session,
  })
  const shown = vi.fn()
  // Being registered makes the chapter an open one for the cycle. Only document events count as
  // shown; a status message does not.
  getChapterCollabRegistry().register(chapterId, {
    connectionToken: 'editor',
    windowId: 'window',
    openedAt: new Uint8Array([0]),
    push: (channel) => channel === 'chapterYjsDocEvent' && shown(),
  })

  // Only the program's own clock counts, not how long the machine takes for its work.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  onTestFinished(startChapterYjsSync(manager, { database: here.db, news: here.news }))
  onTestFinished(() => manager.dispose())
  // An empty job under the key of the cycle: awaiting it lets the work under that key come to its
  // end before the clock moves on.
  const rest = () => manager.runAfterCycle(CHAPTER_YJS_CYCLE_MUTEX_KEY, async () => {})
  async function secondsUntil(isThere: () => boolean | Promise<boolean>): Promise<number> {
    for (let seconds = 0; ; seconds++) {
      await rest()
      // It is checked before the clock moves, so 0 is a possible answer. What never comes is given
      // up at 61, which the limit of twenty then refuses.
      if (seconds > 60 || (await isThere())) return seconds
      vi.advanceTimersByTime(1000)
    }
  }
  await manager.reevaluate()
  await rest()
  // The first cycle brings the text itself and may have shown it. Only what the desk writes from
  // here on may count.
  shown.mockClear()

  await desk.edit(chapterId, (writer) => writer.type(' She stayed.'))
  await desk.syncTexts()
  const toHere = await secondsUntil(() => shown.mock.calls.length > 0)
  const fromHere = await secondsUntil(async () => {
    // Whoever writes does not pause for it.
    const typed = { writer: 'author', mode: 'append', text: 'Lamp.' } as const
    await requireChapterDocumentService().applyProseEdit(chapterId, typed)
    // The desk asks every second, so no waiting of its own is measured, only how long the words
    // take to leave this computer.
    await desk.syncTexts()
    return (await desk.read(chapterId)).includes('Lamp.')
  })
  // The way in and the way out are added, because words between two such computers have to wait
  // for both.
  expect(toHere + fromHere).toBeLessThan(20)
})

test('what others write in an open chapter is there although its own words are refused', async () => {
  await desk.edit(chapterId, (editor) => editor.type(' Too long.'))
  // Only sending fails, so the desk's words stay behind while it can still hear of others.
  cloud.backend.cloud.isOut = (method) => method === 'PushChapterYjsUpdate'
  onTestFinished(() => void (cloud.backend.cloud.isOut = () => false))
  await desk.syncTexts().catch(() => {})
  cloud.backend.cloud.isOut = () => false
  // A failure without a time waits for the author. The count makes sure that there was a failure
  // to change, and not an empty table.
  expect(
    desk.all("UPDATE sync_run_state SET retry_at = NULL WHERE channel = 'yjs' RETURNING 1"),
  ).toHaveLength(1)
  await train.edit(chapterId, (editor) => editor.write('She stayed.'))
  await train.syncTexts()
  await desk.syncTexts()
  expect(await desk.read(chapterId)).toContain('She stayed.')
  await train.syncTexts()
  // The desk has heard of the train but has not sent its own words along, so the failure did hold
  // them back.
  expect(await train.read(chapterId)).not.toContain('Too long.')
})

test('a session that was refused for a moment keeps no chapter back for good', async () => {
  await desk.edit(chapterId, (editor) => editor.type(' She stayed.'))
  const refusal = new ConnectError('refused', Code.PermissionDenied)
  // Only the first push is refused. The later sync uses the same session, which must not have been
  // given up for good.
  vi.spyOn(desk.session.texts, 'push').mockRejectedValueOnce(refusal)
  await expect(desk.syncTexts()).rejects.toThrow('refused')
  // Zero lies before any present moment, so the wait is over without a sleep.
  desk.all('UPDATE sync_run_state SET retry_at = 0 WHERE retry_at IS NOT NULL RETURNING 1')
  await sync(desk, train)
  expect(await train.read(chapterId)).toContain('She stayed.')
})

test('a chapter that lacks nothing any more is not said to have failed', async () => {
  await desk.syncTexts()
  const scope = { ownerUserId: cloud.userId, channel: 'yjs', scopeId: chapterId } as const
  // The failure is noted by hand for a chapter that owes nothing else. With a clock at 0 its wait
  // has long passed, so the next sync asks once more and clears it.
  await desk.do((db) => recordSyncRunOutcome(db, scope, 'network', 0, { now: () => 0 }))
  await desk.syncTexts()
  expect(await desk.do((db) => readSyncFailure(db, scope))).toBeNull()
})

test('a chapter that nobody has opened since its text stood in another column reaches the other computer', async () => {
  // The flush fills the `content` column, which is copied below into a chapter without
  // `yjs_state`. Its text then stands in that column alone, and has to be found there to be sent.
  await desk.documents.flushAll()
  const id = await desk.do((db) => createChapter(db, { projectId }).id)
  await desk.do((db) =>
    db
      .prepare(
        'UPDATE chapters SET yjs_state = NULL, content = (SELECT content FROM chapters WHERE id = ?) WHERE id = ?',
      )
      .run(chapterId, id),
  )
  await sync(desk, train)
  expect(await train.read(id)).toContain('The tide went out.')
})

test('a chapter that is opened elsewhere before its text was ever sent has no line too many afterwards', async () => {
  const id = await desk.do((db) => createChapter(db, { projectId }).id)
  await desk.syncRows()
  await train.syncRows()
  const token = 'editor'
  // Opens the chapter and lets it go without writing, as somebody does who only looks. That must
  // not leave an empty paragraph that would later stand beside the desk's.
  await train.documents.acquire(id, { kind: 'operation', token })
  await train.documents.runOnQueue(id, (live) => train.documents.openOnQueue(live, () => {}))
  train.documents.release(id, token)
  await train.edit(id, (editor) => editor.type('Lamp.'))
  await desk.edit(id, (editor) => editor.type('Tide.'))
  await sync(train, desk, train, desk)
  const text = await desk.read(id)
  // Neither had seen the other's word, so both orders are right. The pattern covers the whole
  // text, so that an additional line break fails.
  expect(text).toMatch(/^(Lamp\.Tide\.|Tide\.Lamp\.)$/)
  expect(await train.read(id)).toBe(text)
})

test('a chapter that comes back to life has its unsent words, and the next deletion keeps the later ones', async () => {
  const remove = (computer: SyncedComputer) =>
    computer.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  onTestFinished(closeDeletedChapters(train.documents))
  await train.edit(chapterId, (editor) => editor.write('Unsent.'))
  await remove(train)
  // Somebody looks at what is no more.
  await train.read(chapterId)
  // The desk has not heard of the deletion and goes on changing the row. Its changes prevail, and
  // the chapter comes back to the train.
  await desk.do((db) => updateChapter(db, { id: chapterId, title: 'The lamp' }))
  await desk.do((db) => updateChapter(db, { id: chapterId, title: 'The tide' }))
  await sync(desk)
  await train.syncRows()
  // No text has been synced since, so the unsent words can only come from what the train itself
  // had kept.
  expect(train.all('SELECT plain_text AS text, text_hash IS NOT NULL AS isHashed FROM chapters')).toEqual([
    { text: expect.stringContaining('Unsent.'), isHashed: 1 },
  ])
  await sync(train, desk, train)
  for (const computer of [desk, train]) expect(await computer.read(chapterId)).toMatch(/out\.\s+Unsent\.$/)

  await train.edit(chapterId, (editor) => editor.write('Written in the train.'))
  await remove(desk)
  await sync(desk, train)
  const copies = train.all(
    "SELECT package_json ->> '$.chapter.plain_text' AS text FROM chapter_recovery_packages",
  )
  // Exactly one copy, with the later words: nothing of the first deletion may be left beside it.
  expect(copies).toEqual([{ text: expect.stringContaining('Written in the train.') }])
})

test('a long day of writing reaches the other computer when the first contact has broken', async () => {
  const id = await desk.do((db) => createChapter(db, { projectId }).id)
  await desk.edit(id, (editor) => editor.write('Start.'))
  await desk.syncRows()
  cloud.backend.cloud.isOut = (method) => /push/i.test(method)
  onTestFinished(() => void (cloud.backend.cloud.isOut = () => false))
  await desk.syncTexts().catch(() => {})
  // The words were on their way when the line broke, so the desk has to keep them as an update
  // whose fate is unknown. The long day begins on top of that.
  expect(desk.all('SELECT 1 FROM chapter_unsettled_updates')).toHaveLength(1)

  const { live, token } = await desk.documents.acquire(id, { kind: 'operation', token: 'editor' })
  const editor = new Replica(live.encodeState())
  const keys = 2001
  // Makes sure that the day is really too long for the journal. If the bounds were raised, the
  // test would fail here instead of passing without testing anything.
  expect(exceedsJournalBounds({ rows: keys, bytes: 0 })).toBe(true)
  for (let key = 1; key <= keys; key++)
    await desk.documents.mutateChapter(id, {
      source: 'local',
      clientUpdateId: randomUUID(),
      updateBytes: editor.type(`${key} `),
    })
  // Many single updates are brought into the stored state before the sync, which then cannot count
  // on finding each key by itself.
  await desk.documents.flushCheckpoint(id, { accounting: true })
  desk.documents.release(id, token)
  cloud.backend.cloud.isOut = () => false
  await desk.do((db) => db.exec('DELETE FROM sync_run_state'))
  await sync(desk, train)
  expect(await train.read(id)).toContain(`${keys} `)
  expect(await train.read(id)).toBe(await desk.read(id))
})

test('words that two computers have stand there once when the cloud begins anew with their paragraph deleted', async () => {
  const phone = new SyncedComputer(cloud)
  const all = [desk, train, phone]
  await sync(phone)
  await train.edit(chapterId, (editor) => editor.type(' She stayed.'))
  // The phone now has the words as well, while the desk knows nothing of them. After the new
  // beginning two computers could bring them back, and only one may.
  await sync(train, phone, train)
  await desk.edit(chapterId, (editor) => editor.remove(firstParagraph(editor)))
  cloud.backend.cloud.beginDataset(cloud.userId)
  await sync(...all, ...all, desk)
  for (const computer of all) expect((await computer.read(chapterId)).trim()).toBe('She stayed.')
})

test.each(['as it was sent', 'in one piece'])(
  'a text that the cloud has lost, and has again from who had less of it, %s, gets all its words',
  async (how) => {
    await desk.edit(chapterId, (editor) => editor.type(' She stayed.'))
    await sync(desk)
    cloud.backend.cloud.loseText(cloud.userId, chapterId)
    // The train never had "She stayed.", so the cloud now holds a shorter text than the desk once
    // sent. The desk must notice that, and not rely on having sent its words already.
    await sync(train)
    if (how === 'in one piece') await train.compactTexts()
    await sync(desk)
    await desk.edit(chapterId, (editor) => editor.type(' Alone.'))
    await sync(desk, train, desk)
    for (const computer of [desk, train])
      expect((await computer.read(chapterId)).trim()).toBe('The tide went out. She stayed. Alone.')
  },
)

test('a text that the cloud loses before its sender has read it back goes there again', async () => {
  const { cloud: switches } = cloud.backend
  const id = await desk.do((db) => createChapter(db, { projectId }).id)
  await desk.edit(id, (editor) => editor.write('She stayed.'))
  await desk.syncRows()
  // The push arrives but its answer does not, so the desk cannot know whether the cloud has the
  // words. Then the cloud loses them indeed.
  switches.losesAnswer = (method) => method === 'PushChapterYjsUpdate'
  onTestFinished(() => void (switches.losesAnswer = () => false))
  await expect(desk.syncTexts()).rejects.toThrow()
  switches.losesAnswer = () => false
  switches.loseText(cloud.userId, id)
  await desk.edit(id, (editor) => editor.type(' Alone.'))
  desk.all('DELETE FROM sync_run_state RETURNING 1')
  await sync(desk, desk, train)
  expect(await train.read(id)).toContain('She stayed. Alone.')
  // Being readable elsewhere is not enough: the desk must also know that its words have arrived,
  // or it would owe them for ever.
  expect(desk.all('SELECT 1 FROM chapter_unsettled_updates')).toEqual([])
})

test('words that the cloud loses before their sender has read them back go there again, though the rest is in one piece', async () => {
  const { cloud: switches } = cloud.backend
  await desk.edit(chapterId, (editor) => editor.type(' She stayed.'))
  switches.losesAnswer = (method) => method === 'PushChapterYjsUpdate'
  onTestFinished(() => void (switches.losesAnswer = () => false))
  await expect(desk.syncTexts()).rejects.toThrow()
  switches.losesAnswer = () => false
  switches.loseText(cloud.userId, chapterId)
  // The train brings back the line without the desk's words and then makes one piece of it. The
  // desk has to find out that its words are not in that piece.
  await sync(train)
  await train.compactTexts()
  desk.all('DELETE FROM sync_run_state RETURNING 1')
  await sync(desk, desk, train)
  expect(await train.read(chapterId)).toContain('The tide went out. She stayed.')
})

test('words that a deletion has taken along unseen come back although the cloud loses the text before it hears of that', async () => {
  const { cloud: switches } = cloud.backend
  await train.edit(chapterId, (editor) => editor.remove(firstParagraph(editor)))
  await desk.edit(chapterId, (editor) => editor.type(' She stayed.'))
  await sync(desk)
  // The train can hear of the desk's words but cannot send its deletion. When the cloud loses the
  // text, the two computers alone know what happened.
  switches.isOut = (method) => method.startsWith('Push')
  onTestFinished(() => void (switches.isOut = () => false))
  await train.syncTexts().catch(() => {})
  switches.isOut = () => false
  train.all('DELETE FROM sync_run_state RETURNING 1')
  switches.loseText(cloud.userId, chapterId)
  await sync(desk, train, desk, train, desk)
  for (const computer of [desk, train]) expect((await computer.read(chapterId)).trim()).toBe('She stayed.')
})

test('a text of which the cloud has no more than its place goes there again, once', async () => {
  const { cloud: switches } = cloud.backend
  switches.loseBytes(cloud.userId, chapterId)
  // It had failed in a way that waits for its author.
  await desk.do((db) => recordSyncRunOutcome(db, chapterText(cloud.userId, chapterId), 'invalid', 1))
  // The author says "Try again".
  await desk.do((db) => db.exec('DELETE FROM sync_replica_scan_state'))
  await sync(desk)
  const late = new SyncedComputer(cloud)
  await sync(late)
  expect(await late.read(chapterId)).toContain('The tide went out.')

  // The cloud still misses what it has lost.
  expect((await desk.session.texts.inspect([chapterId])).bodies).toMatchObject([{ exists: false }])
  const pulls = () => switches.calls.get('PullChapterYjsUpdates')
  const before = pulls()
  desk.checkAllTexts()
  await sync(desk)
  // The check is made due once more, but no pull follows: the text that was sent again is not sent
  // a third time.
  expect(pulls()).toBe(before)
})

test('what was written last comes first, however late and in whatever order it was sent', async () => {
  for (const word of ['Ebb.', 'Lamp.']) {
    const id = await desk.do((db) => createChapter(db, { projectId }).id)
    await desk.edit(id, (editor) => editor.write(word))
  }
  const before = await latest(desk)
  cloud.backend.cloud.beginDataset(cloud.userId)
  const late = new SyncedComputer(cloud)
  // After the new beginning the texts go up again in an order that need not be that of writing.
  // The list must still follow the time of writing.
  await sync(desk, train, late, desk)
  expect(await latest(desk)).toEqual(before)
  const order = before.map(({ id }) => id)
  for (const computer of [train, late]) expect((await latest(computer)).map(({ id }) => id)).toEqual(order)

  await train.edit(chapterId, (editor) => editor.type(' She stayed.'))
  await sync(train, desk, late)
  for (const computer of [desk, train, late]) expect((await latest(computer))[0]!.id).toBe(chapterId)
})

test('words that a deletion takes along are back on the other computers, whether or not its own returns', async () => {
  await desk.edit(chapterId, (editor) => editor.type(' She stayed.'))
  await desk.syncTexts()
  await train.edit(chapterId, (editor) => editor.remove(firstParagraph(editor)))
  // The train has heard of the words and sends its deletion, and then its battery dies.
  let hasPushed = false
  cloud.backend.cloud.isOut = (method) => {
    // The first push sets the flag and gets through itself; from then on pulls fail. Earlier pulls
    // succeed, so the train has heard of the words before it deletes them.
    hasPushed ||= method === 'PushChapterYjsUpdate'
    return hasPushed && method === 'PullChapterYjsUpdates'
  }
  onTestFinished(() => void (cloud.backend.cloud.isOut = () => false))
  await train.syncTexts().catch(() => {})
  // Without a push there would be no deletion in the cloud, and the test would pass for the wrong
  // reason.
  expect(hasPushed).toBe(true)
  cloud.backend.cloud.isOut = () => false
  const phone = new SyncedComputer(cloud)
  // The train is not asked again. The words have to come back from the desk and through the cloud
  // alone.
  await sync(desk, phone, desk)
  for (const computer of [desk, phone]) expect((await computer.read(chapterId)).trim()).toBe('She stayed.')
})

test('words that arrive while their reader leaves are written nowhere', async () => {
  await desk.edit(chapterId, (editor) => editor.write('The tide came in.'))
  await desk.syncTexts()
  let finish = () => {}
  // Holds the queue of writes until `finish` is called, so that the pull has its words but cannot
  // write them down yet.
  void train.db.enqueueWrite(() => new Promise<void>((resolve) => (finish = resolve)))
  // The spy comes after the write that blocks the queue, so the first call it sees belongs to the
  // pull.
  const waiting = vi.spyOn(train.db, 'enqueueWrite')
  const pulled = expect(train.texts.pull(train.session, [chapterId])).rejects.toThrow()
  await expect.poll(() => waiting).toHaveBeenCalled()
  // The session ends before the queue is free. When the turn of the waiting write comes, it has to
  // notice this and write nothing.
  train.session.revoke()
  finish()
  await pulled
  expect(await train.read(chapterId)).not.toContain('came in')
})

test('in a copied folder unsent words are the same words', async () => {
  await train.edit(chapterId, (editor) => editor.type(' She stayed.'))
  // The folder is copied after typing, so both have the same unsent words. If each brought them
  // back as its own, they would stand there twice.
  const copy = SyncedComputer.fromCopy(cloud, train.copy())
  onTestFinished(() => copy.db.close())
  await desk.edit(chapterId, (editor) => editor.remove(firstParagraph(editor)))
  await desk.syncTexts()
  // Both hear of the deletion before either has sent its words.
  cloud.backend.cloud.isOut = (method) => method.startsWith('Push')
  onTestFinished(() => void (cloud.backend.cloud.isOut = () => false))
  for (const computer of [train, copy]) await computer.syncTexts().catch(() => {})
  cloud.backend.cloud.isOut = () => false
  for (const computer of [train, copy]) computer.all('DELETE FROM sync_run_state RETURNING 1')
  await sync(train, copy, desk, train, copy)
  for (const computer of [desk, train, copy])
    expect((await computer.read(chapterId)).trim()).toBe('She stayed.')
})

/** The computers read something else from now on wherever the stream has one of these updates. */
function replaceInStream(
  computers: readonly SyncedComputer[],
  isMeant: (update: { isCompacted: boolean; bytes: Uint8Array }) => boolean,
  bytes: Uint8Array,
): void {
  for (const { session } of computers) {
    const pull = session.texts.pull.bind(session.texts)
    vi.spyOn(session.texts, 'pull').mockImplementation(async (...asked) => {
      const page = await pull(...asked)
      // Only the bytes are exchanged. Cursors and the order of the page stay, so the reader moves
      // through the stream as usual.
      return { ...page, updates: page.updates.map((one) => (isMeant(one) ? { ...one, bytes } : one)) }
    })
  }
}

test.each([
  ['an update', () => desk.syncTexts(), false],
  ['a whole text', () => desk.compactTexts(), true],
])('%s that the cloud has damaged keeps nothing else back, on no computer', async (_, send, isWhole) => {
  const late = new SyncedComputer(cloud)
  const damaged: Uint8Array[] = []
  await desk.edit(chapterId, (editor) => editor.write('Nobody can read this.'))
  await send()
  replaceInStream(
    [train, late],
    ({ isCompacted, bytes }) => {
      // The first update that fits is remembered, and from then on it is known by its bytes. Both
      // readers thus get the same damage, and an update with other bytes comes through whole.
      if (damaged.length === 0 && isCompacted === isWhole && Buffer.from(bytes).includes('Nobody can'))
        damaged.push(bytes)
      return damaged.some((one) => Buffer.from(one).equals(bytes))
    },
    new Uint8Array(500).fill(255),
  )
  await train.edit(chapterId, (editor) => editor.write('The lamp burns.'))
  await sync(train, desk, late)
  // Proves that the damage really happened, and to one update only.
  expect(damaged).toHaveLength(1)
  expect(await desk.read(chapterId)).toContain('The lamp burns.')
  expect(await late.read(chapterId)).toMatch(/The tide went out\.[^]*The lamp burns\./)
})

test('a chapter that a newer version has written in waits for that version, and says so', async () => {
  const newer = new Replica()
  // Stands for a kind of paragraph that this version does not know. The update can be read as
  // such; only its content is strange.
  const verse = new Y.XmlText()
  verse.setAttribute('__type', 'verse')
  bodyOf(newer.doc).insertEmbed(0, verse)
  await desk.edit(chapterId, (editor) => editor.write('In verses.'))
  await desk.syncTexts()
  replaceInStream(
    [train],
    ({ bytes }) => Buffer.from(bytes).includes('In verses.'),
    Y.encodeStateAsUpdate(newer.doc),
  )
  await train.edit(chapterId, (editor) => editor.write('The lamp burns.'))
  await train.syncTexts()
  const failure = train.db.read((db) => readSyncFailure(db, chapterText(cloud.userId, chapterId)))
  // A time is set, so the chapter is tried again by itself and does not wait for its author.
  expect(failure).toMatchObject({ failure: 'newer-version', retryAt: expect.any(Number) })
  // What the train had and what it wrote stay readable while the chapter waits.
  expect(await train.read(chapterId)).toMatch(/The tide went out\.[^]*The lamp burns\./)
})

test('a long stream becomes one update, and whoever comes late reads the same', async () => {
  for (let line = 0; line < 5; line++) await desk.edit(chapterId, (editor) => editor.write(`Line ${line}.`))
  await train.edit(chapterId, (editor) => editor.write('From the train.'))
  await sync(desk, train, desk)
  await desk.compactTexts()
  const late = new SyncedComputer(cloud)
  await sync(late, train)
  const streams = 'SELECT synced_count_since_snapshot AS updates FROM chapter_yjs_sync_state'
  // The late computer counts no updates since the snapshot: it was given the one piece, not the
  // single lines.
  expect(late.all(streams)).toEqual([{ updates: 0 }])
  const known = (await latest(desk)).map(({ id, writtenAt }) => ({ id, writtenAt }))
  // Making one piece is not writing, so the time of writing must be the same for whoever reads
  // only that piece.
  expect(await latest(late)).toMatchObject(known)
  for (const computer of [late, train])
    expect(await computer.read(chapterId)).toBe(await desk.read(chapterId))
})
