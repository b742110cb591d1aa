/*
 * Checks the spool's record format and the spool itself, the latter against real files and a
 * database. The first group damages one encoded record in memory and asks decodeRecord for the
 * exact reason. The second stages an editor's updates as files, commits or replays them, and
 * compares the text that the service then gives with the text that the editor holds. Its tests
 * share a novel, a chapter and an editor that are made anew before each one. Where a crash is
 * imitated, novel.restart() stands between the staging and the replay, and files are changed by
 * hand after it.
 */
import { randomUUID } from 'node:crypto'
import fs, { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { mergeUpdates } from 'yjs'
import { deleteChaptersInTransaction } from '../../chapters/index.ts'
import { emptyChapterYjsState } from '../body/states.ts'
import { NovelOnDisk, Replica } from '../novel-on-disk.ts'
import { chapterDocumentSteps } from '../steps.ts'
import { decodeRecord, encodeRecord } from './record.ts'

/**
 * The ids are single letters so that a case can replace them in the JSON as text, and 'u' is also
 * the file name that decodeRecord is given.
 */
const update = { chapterId: 'c', clientUpdateId: 'u', updateBytes: new Uint8Array(emptyChapterYjsState('c')) }

describe('a damaged record', () => {
  const whole = encodeRecord(update)
  // The header takes 12 bytes and holds the length of the metadata at offset 8, so the update
  // itself begins here.
  const metadataEnd = 12 + whole.readUInt32BE(8)
  // Changes a copy: a byte written into the shared record would damage it for the cases that
  // follow.
  const withByte = (at: number, value: number) => {
    const changed = Buffer.from(whole)
    changed[at] = value
    return changed
  }
  // Writes the new length into the header as well, or a changed text would already fail as cut
  // off. The update stays as it was, so a length and a checksum that are kept in the metadata
  // still fit it.
  const withMetadata = (metadata: string) => {
    const header = Buffer.from(whole.subarray(0, 12))
    header.writeUInt32BE(Buffer.byteLength(metadata), 8)
    return Buffer.concat([header, Buffer.from(metadata), update.updateBytes])
  }
  const metadata = whole.toString('utf8', 12, metadataEnd)

  // The rows follow the order of the checks in decodeRecord, and each passes those before its own.
  // Eleven bytes are one short of a header; byte 7 is the lowest of the big-endian version, so a 9
  // there reads as version 9; byte 12 is the opening brace of the JSON. A list is good JSON but no
  // record. The last row is encoded with a checksum of its own bytes, so that nothing but the test
  // for an applicable update can refuse it.
  test.each<[string, Buffer]>([
    ['truncated-header', whole.subarray(0, 11)],
    ['bad-magic', withByte(0, 0)],
    ['unknown-version-9', withByte(7, 9)],
    ['truncated-meta', whole.subarray(0, metadataEnd - 1)],
    ['meta-parse', withByte(12, 0)],
    ['meta-parse', withMetadata('["c"]')],
    ['byte-length-mismatch', whole.subarray(0, -1)],
    ['checksum-mismatch', withByte(whole.length - 1, (whole.at(-1) ?? 0) ^ 1)],
    ['missing-ids', withMetadata(metadata.replace('"chapterId":"c"', '"chapterId":""'))],
    ['other-name', encodeRecord({ ...update, clientUpdateId: 'v' })],
    ['no-update', encodeRecord({ ...update, updateBytes: new Uint8Array([9, 9]) })],
  ])('is known as %s', (reason, bytes) => {
    expect(decodeRecord(bytes, 'u')).toEqual({ reason })
  })

  test('is never taken for another one, wherever a bit has flipped', () => {
    expect(decodeRecord(whole, 'u')).toEqual({ update })
    // Steps of 5 bits keep the test short and still reach every position within a byte, since 5
    // and 8 have no common factor. Bit 13, for instance, is in byte 1 with the mask 1 << 5, or 32.
    for (let bit = 0; bit < whole.length * 8; bit += 5) {
      const flipped = withByte(bit >> 3, (whole[bit >> 3] ?? 0) ^ (1 << (bit & 7)))
      const decoded = decodeRecord(flipped, 'u')
      // The checksum covers the update, not the ids beside it, so a record with a flipped letter
      // in its chapter id can still decode. What has to hold then is that the update bytes are the
      // same.
      if ('update' in decoded) expect(decoded.update.updateBytes).toEqual(update.updateBytes)
    }
  })
})

describe('the spool', () => {
  let novel: NovelOnDisk
  let chapterId: string
  let editor: Replica

  beforeEach(async () => {
    novel = new NovelOnDisk()
    chapterId = novel.addChapter()
    editor = new Replica(await novel.stateOf(chapterId))
    // Gives the chapter a committed text, and the novel its spool folder, which some tests write
    // into directly.
    await write('The beginning')
    // Whatever is committed goes a little later; a count waits for that.
    expect(await novel.spool.countPendingRecords()).toBe(0)
  })
  afterEach(() => novel.remove())

  // Leaves the update as a file and returns its ids without the bytes, since a commit finds the
  // bytes by the ids. A test that never commits has what a crash would leave.
  const stage = async (
    updateBytes: Uint8Array,
    chapter = chapterId,
    clientUpdateId: string = randomUUID(),
  ) => {
    const staged = { projectId: novel.projectId, chapterId: chapter, clientUpdateId }
    await novel.spool.stageUpdate({ ...staged, updateBytes })
    return staged
  }
  const write = async (text: string) => novel.spool.commitStagedUpdate(await stage(editor.write(text)))
  // Has to agree with the path that RecordFolders builds, because tests read and replace files
  // there behind the spool's back.
  const folder = () => join(novel.folder, 'projects', novel.projectId, 'recovery', 'yjs')
  // Without a name it lists the waiting records; the folders for those set aside drop out because
  // their names lack the ending.
  const records = (name = '') => readdirSync(join(folder(), name)).filter((file) => file.endsWith('.update'))
  const textNow = async () => (await novel.service.getLiveBody(chapterId)).plainText

  test('keeps whatever a crash interrupts, and hands it over once', async () => {
    const committed = await stage(editor.write('Committed, and then the machine died'))
    // Read before the commit, after which the file is removed. Written back after the restart, it
    // imitates a crash between the commit and the removal.
    const record = readFileSync(join(folder(), `${committed.clientUpdateId}.update`))
    await novel.spool.commitStagedUpdate(committed)
    expect(await novel.spool.countPendingRecords()).toBe(0)
    const staged = await stage(editor.write('Only staged'))
    await stage(editor.write('And one that continues it'))
    novel.restart()
    writeFileSync(join(folder(), `${committed.clientUpdateId}.update`), record)
    // Three are the two staged records and the one put back. That the text equals the editor's
    // shows that the repeated one added nothing a second time.
    expect(await novel.spool.replayPendingUpdates()).toEqual({
      replayed: 3,
      corrupt: 0,
      failed: 0,
      chapters: [chapterId],
    })
    expect(records()).toEqual([])
    expect(await textNow()).toBe(editor.text)
    const ack = await novel.spool.commitStagedUpdate(staged)
    // The cloud has it all, and the journal forgets; the editor may still ask again.
    novel.database.read((connection) => connection.exec('DELETE FROM chapter_yjs_journal'))
    // With the journal empty, the same time can only come from a place that outlives it.
    expect(await novel.spool.commitStagedUpdate(staged)).toMatchObject({ journaledAt: ack.journaledAt })
  })

  test('sets damaged records aside and replays the good ones of the chapter that is asked for', async () => {
    const other = novel.addChapter()
    const damaged = await stage(new Replica().write('Damaged'), other)
    await stage(new Replica().write('Of another chapter'), other)
    await stage(editor.write('Good'))
    novel.restart()
    const path = join(folder(), `${damaged.clientUpdateId}.update`)
    const cut = readFileSync(path).subarray(0, -1)
    writeFileSync(path, cut)
    // The damaged record belongs to the other chapter and is counted all the same, though just one
    // chapter was asked for. The other chapter's good record stays, which is the one still pending
    // below.
    expect(await novel.spool.replayPendingUpdates({ chapterId })).toMatchObject({ replayed: 1, corrupt: 1 })
    expect(readFileSync(join(folder(), 'corrupt', `${damaged.clientUpdateId}.update`))).toEqual(cut)
    expect(await novel.spool.countPendingRecords()).toBe(1)
    expect(await textNow()).toContain('Good')
  })

  // The later words continue the one that is lost, and Yjs holds back what follows a gap. They
  // have to appear nonetheless, in a paragraph of their own at the end.
  test('shows what was typed after a word whose record is damaged', async () => {
    const lost = await stage(editor.type(' lost'))
    for (const text of [' and', ' found']) await stage(editor.type(text))
    await stage(editor.write('A new line'))
    await stage(editor.write('At the start', 0))
    novel.restart()
    const path = join(folder(), `${lost.clientUpdateId}.update`)
    writeFileSync(path, readFileSync(path).subarray(0, -1))
    const text = 'At the start\n\n\n\nThe beginning\n\nA new line\n\n and found'
    // The second round shows that another start neither adds the rescued words again nor loses
    // them.
    for (let start = 0; start < 2; start++) {
      await novel.spool.replayPendingUpdates()
      expect(await textNow()).toBe(text)
      novel.restart()
    }
  })

  // Both rows take ' with' out of the journal, so that ' last words.' continues something the
  // database no longer has. At cursor 0 the words are shown in a paragraph of their own; at 7 the
  // text stays without them, as the gap may still be filled.
  test.each([
    ['shows', '0', '\n\nThe beginning\n\n last words.'],
    ['keeps', '7', '\n\nThe beginning'],
  ])('%s what was typed after words that the database has lost', async (_, serverCursor, expected) => {
    await novel.service.mutateChapter(chapterId, {
      source: 'local',
      clientUpdateId: 'lost',
      updateBytes: editor.type(' with'),
    })
    await stage(editor.type(' last words.'))
    novel.restart()
    novel.sql("DELETE FROM chapter_yjs_journal WHERE id = 'lost' RETURNING 1")
    // Whatever the cloud has of a chapter can still come, and deleting it here would delete it there.
    novel.sql(
      `INSERT INTO chapter_yjs_sync_state (chapter_id, server_cursor, updated_at) VALUES (?, ?, 0)
       ON CONFLICT (chapter_id) DO UPDATE SET server_cursor = excluded.server_cursor RETURNING 1`,
      chapterId,
      serverCursor,
    )
    await novel.spool.replayPendingUpdates()
    expect(await textNow()).toBe(expected)
  })

  test('commits nothing before what it continues, or that would be taken for lost', async () => {
    await stage(editor.write('First'))
    await stage(editor.type(' and second'))
    novel.restart()
    // Both at once, and then the first one alone.
    const refused = new Error('disk I/O error')
    // The first refusal meets the batch of two, the second the first record alone. A third attempt
    // would succeed, so two failures show that the second record was held back with its
    // predecessor.
    vi.spyOn(novel.service, 'mutateChapterAtOnce')
      .mockRejectedValueOnce(refused)
      .mockRejectedValueOnce(refused)
    expect(await novel.spool.replayPendingUpdates()).toMatchObject({ replayed: 0, failed: 2 })
    await novel.spool.replayPendingUpdates()
    expect(await textNow()).toBe(editor.text)
  })

  test('has a record on the disk before it says so, and its name as well', async () => {
    // A fresh copy of the module starts with lastFlushMs at 0 and so takes the fsyncSync path that
    // is watched here.
    vi.resetModules()
    const steps: string[] = []
    const spies = [
      vi.spyOn(fs, 'fsyncSync').mockImplementation((file) => void steps.push(kindOf(file))),
      vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
        steps.push('rename')
        fs.cpSync(String(from), String(to))
      }),
    ]
    const kindOf = (file: number) => (fs.fstatSync(file).isDirectory() ? 'folder' : 'file')
    // The module imports these functions by name, and such imports see a replaced method of fs
    // only after this call. It is needed again after the restoring, or the spies would stay in
    // place.
    syncBuiltinESMExports()
    onTestFinished(() => {
      for (const spy of spies) spy.mockRestore()
      syncBuiltinESMExports()
    })
    const { writeRecordFile } = await import('./files.ts')
    await writeRecordFile(join(novel.folder, 'record'), new Uint8Array([1]))
    expect(steps).toEqual(['file', 'rename', 'folder'])
  })

  test('takes nothing for damaged that is still being written', async () => {
    // A single entry in this folder, even an empty file, makes the novel count as one that has
    // lost records.
    mkdirSync(join(folder(), 'corrupt'))
    writeFileSync(join(folder(), 'corrupt', 'earlier.update'), '')
    await stage(editor.write('First'))
    // A record lies in its folder a moment before its staging has ended.
    const second = { chapterId, clientUpdateId: randomUUID(), updateBytes: editor.write('Second') }
    writeFileSync(join(folder(), `${second.clientUpdateId}.update`), encodeRecord(second))
    await novel.spool.replayPendingUpdates()
    expect(await textNow()).toBe(editor.text)
  })

  test('never waits for a chapter that is gone, and still keeps what was typed there', async () => {
    const late = await stage(editor.write('Too late'))
    await novel.database.writeTransaction((connection) =>
      deleteChaptersInTransaction(connection, [chapterId]),
    )
    novel.restart()
    await expect(novel.spool.commitStagedUpdate(late)).rejects.toThrow('Chapter was deleted')
    // This throws while any record is pending, so its success shows that the refused one no longer
    // counts.
    await chapterDocumentSteps.flushChapterRecoverySpool(1000)
    expect(records('deleted')).toEqual([`${late.clientUpdateId}.update`])
  })

  test('leaves the whole text stored when the program ends', async () => {
    await stage(editor.write('The last words'))
    await chapterDocumentSteps.flushChapterRecoverySpool(1000)
    expect(novel.sql('SELECT plain_text FROM chapters WHERE id = ?', chapterId)).toBe(editor.text)
  })

  test('stores a text later that could not be stored in its time', async () => {
    // Stores what the setup wrote, so that the failure below concerns the last words alone.
    await novel.service.flushAll()
    await write('The last words')
    vi.spyOn(novel.database, 'writeTransaction').mockRejectedValueOnce(new Error('disk I/O error'))
    await expect(novel.service.flushCheckpoint(chapterId, { accounting: true })).rejects.toThrow()
    await novel.service.flushAll()
    expect(novel.sql('SELECT plain_text FROM chapters WHERE id = ?', chapterId)).toBe(editor.text)
  })

  test('lets the account go when all is safe, though the stored texts have no time to catch up', async () => {
    await stage(editor.write('The last words'))
    const catchUp = vi.spyOn(novel.service, 'flushAll').mockReturnValue(new Promise(() => {}))
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const flushed = chapterDocumentSteps.flushChapterRecoverySpool(1000)
    // Waits until the spool is empty and the catching up has begun. If the clock moved earlier,
    // the time would run out on the spool itself, which is an error.
    await expect.poll(() => catchUp.mock.calls.length).toBe(1)
    vi.advanceTimersByTime(1000)
    await flushed
    expect(await novel.spool.countPendingRecords()).toBe(0)
  })

  test('hands a predecessor over first, although its own commit had failed', async () => {
    const first = await stage(editor.write('First'))
    const second = await stage(editor.write('Second'))
    // Commits the second while the first is merely staged; the text has both, so the first was
    // taken along.
    await novel.spool.commitStagedUpdate(second)
    expect(await textNow()).toBe(editor.text)
    expect(await novel.spool.commitStagedUpdate(first)).toMatchObject({ bodyRevision: 4 })
  })

  test('brings no words back that were deleted before their own commit succeeded', async () => {
    const written = await stage(editor.type(', and more'))
    await novel.spool.commitStagedUpdate(await stage(editor.remove(1)))
    await novel.spool.commitStagedUpdate(written)
    expect(await textNow()).toBe(editor.text)
  })

  test('brings no words back that were typed and deleted while the disk was busy', async () => {
    // One update carries both the words and their deletion, as when several keys are staged
    // together.
    await stage(mergeUpdates([editor.type(', and more'), editor.remove(1)]))
    await stage(editor.write('The end'))
    novel.restart()
    await novel.spool.replayPendingUpdates()
    expect(await textNow()).toBe(editor.text)
  })

  test('brings no words back that an undo had brought and their author deleted once more', async () => {
    // An undo writes under an id of its own, and the one that comes first here need not be the first that wrote.
    const history = new Replica(await novel.stateOf(chapterId))
    // Replay sorts a chapter's updates by client id, so the editor's, with id 1, comes before the
    // undo's, with the largest 32-bit id. The deletion thus arrives ahead of the words it deletes.
    history.doc.clientID = 2 ** 32 - 1
    editor.doc.clientID = 1
    const undone = history.write('Thought better of')
    editor.receive(undone)
    await stage(undone)
    await stage(mergeUpdates([editor.remove(2), editor.write('The end')]))
    novel.restart()
    await novel.spool.replayPendingUpdates()
    expect(await textNow()).toBe(editor.text)
  })

  test('takes nothing that it could not give back', async () => {
    await expect(stage(new Uint8Array([9, 9]))).rejects.toThrow('no update')
    // The id is refused by its first character, which must be a letter or digit, before any path
    // is built from it.
    await expect(stage(editor.write('x'), chapterId, '../../../x')).rejects.toThrow('escapes')
    const { clientUpdateId } = await stage(editor.write('Mine'))
    await expect(stage(editor.write('y'), novel.addChapter(), clientUpdateId)).rejects.toThrow(
      'another chapter',
    )
  })

  test('says so when a record cannot be written', async () => {
    // A plain file stands where the recovery folder should be, so no folder for records can be
    // made below it.
    mkdirSync(join(novel.folder, 'projects', 'full'), { recursive: true })
    writeFileSync(join(novel.folder, 'projects', 'full', 'recovery'), '')
    const record = {
      projectId: 'full',
      chapterId,
      clientUpdateId: randomUUID(),
      updateBytes: editor.write('x'),
    }
    await expect(novel.spool.stageUpdate(record)).rejects.toMatchObject({ code: 'CHAPTER_RECOVERY_REQUIRED' })
  })
})
