/*
 * Runs the chapter documents against a novel on disk and checks that text and revision agree after
 * crashes, failures and concurrent writers. Replicas play the editors: each starts from a stored
 * state and produces updates that go through mutateChapter, while the assistant's text goes
 * through applyProseEdit or its transactional form. Calling restart() without a checkpoint stands
 * for a program that died, so what is read afterwards must come from what was already stored. A
 * new chapter is at revision 1, and each accepted change adds one.
 */
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { setPushTargets } from '../../ipc/index.ts'
import { deleteChaptersInTransaction } from '../chapters/index.ts'
import { accessToWords, getChapterDocumentService, getChapterDurability } from './account.ts'
import { seedYjsStateFromContent, createLexicalContentFromPlainText } from './body/states.ts'
import { getBodyRevision } from './journal/revision.ts'
import { getSyncState } from './journal/sync-state.ts'
import { LARGE_CHAPTER_WORDS } from './limits.ts'
import { ProseBaselineConflict } from './live/commit.ts'
import { NovelOnDisk, Replica } from './novel-on-disk.ts'

let novel: NovelOnDisk
let chapterId: string

beforeEach(() => {
  novel = new NovelOnDisk()
  chapterId = novel.addChapter()
})
afterEach(() => novel.remove())

/**
 * Each call gets a fresh id unless one is passed. Sending the same object twice is therefore a
 * retry, while passing a used id with new bytes is a collision.
 */
const local = (updateBytes: Uint8Array, clientUpdateId = randomUUID()) => ({
  source: 'local' as const,
  clientUpdateId,
  updateBytes,
})
/**
 * Both helpers read `novel` and `chapterId` when called, because these are replaced before each
 * test.
 */
const textNow = async () => (await novel.service.getLiveBody(chapterId)).plainText
const stateNow = () => novel.stateOf(chapterId)

describe('an acknowledged update', () => {
  test('is in the next read and survives a crash, and is journaled once however often it is sent', async () => {
    const editor = new Replica(await stateNow())
    const first = local(editor.write('One'))
    const second = local(editor.write('Two'))
    const acks = [
      await novel.service.mutateChapter(chapterId, first),
      await novel.service.mutateChapter(chapterId, second),
      await novel.service.mutateChapter(chapterId, first),
    ]
    // The third send repeats the first update. It is answered with the current revision, 3, and
    // not with the 2 it was given at first, and it adds no journal row.
    expect(acks.map(({ bodyRevision }) => bodyRevision)).toEqual([2, 3, 3])
    expect(await textNow()).toBe(editor.text)
    novel.restart()
    expect(await textNow()).toBe(editor.text)
    expect(novel.sql('SELECT count(*) FROM chapter_yjs_journal')).toBe(2)
  })

  test('outlives a document that could neither take it in nor be built anew', async () => {
    const { service } = novel
    const editor = new Replica(await stateNow())
    // The lease gives the test the live document itself, so that apply can be made to fail on the
    // instance that mutateChapter will use.
    const { live } = await service.acquire(chapterId, { kind: 'operation', token: 'here' })
    vi.spyOn(live, 'apply').mockImplementationOnce(() => {
      throw new Error('broken')
    })
    // With apply broken, rebuilding the document is the way out that remains; this closes it as
    // well, also just once.
    vi.spyOn(service, 'reloadLiveDoc').mockRejectedValueOnce(new Error('unreadable'))
    const first = local(editor.write('One'))
    await expect(service.mutateChapter(chapterId, first)).rejects.toThrow('unreadable')
    // Goes through because both failures are used up. It builds on 'One', which the service has
    // just failed to take in, so the text is complete only if that update comes back too.
    await service.mutateChapter(chapterId, local(editor.write('Two')))
    await service.flushCheckpoint(chapterId, { accounting: true })
    // The editor sends it again, and from then on everything goes its usual way.
    expect(await service.mutateChapter(chapterId, first)).toMatchObject({ bodyRevision: 3 })
    // Revision 3 is 1 plus two distinct updates: sending 'One' again must not count as a third
    // change.
    expect(await service.getLiveBody(chapterId)).toMatchObject({ plainText: editor.text, bodyRevision: 3 })
    novel.restart()
    expect(await textNow()).toBe(editor.text)
  })

  test('is refused under the id of another one, in this chapter or in the next', async () => {
    const editor = new Replica(await stateNow())
    const update = local(editor.write('One'))
    await novel.service.mutateChapter(chapterId, update)
    const other = novel.addChapter()
    // The journal's own error arrives wrapped, as the cause of the one that mutateChapter rejects
    // with.
    const mismatch = { cause: expect.objectContaining({ message: 'journal id/payload mismatch' }) }
    // Same id and same bytes, but another chapter: an id belongs to the chapter that used it
    // first.
    await expect(novel.service.mutateChapter(other, update)).rejects.toMatchObject(mismatch)
    // Same id and same chapter, but other bytes. Taking this for a retry would acknowledge 'Two'
    // without storing it.
    const reused = local(editor.write('Two'), update.clientUpdateId)
    await expect(novel.service.mutateChapter(chapterId, reused)).rejects.toMatchObject(mismatch)
  })

  test('cannot reach a chapter that was deleted', async () => {
    const editor = new Replica(await stateNow())
    await novel.database.writeTransaction((connection) =>
      deleteChaptersInTransaction(connection, [chapterId]),
    )
    await expect(novel.service.mutateChapter(chapterId, local(editor.write('One')))).rejects.toMatchObject({
      cause: { message: 'Chapter was deleted; its body cannot be written or revived.' },
    })
    // A late checkpoint of a deleted chapter has to pass quietly, and must not bring its sync row
    // back.
    await novel.service.flushCheckpoint(chapterId, { accounting: true })
    expect(novel.sql('SELECT count(*) FROM chapter_yjs_sync_state')).toBe(0)
  })
})

test('many writers, checkpoints, evictions and newly opened editors end with one body', async () => {
  const words = new Set<string>()
  const write = async (name: string) => {
    // Taken once per writer and refreshed only at steps 0, 7, 14 and 21, so most updates are made
    // on a state that lacks the others' latest words.
    const editor = new Replica(await stateNow())
    for (let at = 0; at < 25; at++) {
      const word = `${name}${at}`
      words.add(word)
      // Two of the four writers take the assistant's way in, so 50 appended texts run against 50
      // editor updates.
      if (name.startsWith('assistant'))
        await novel.service.applyProseEdit(chapterId, { mode: 'append', text: word })
      else await novel.service.mutateChapter(chapterId, local(editor.write(word, at % 3)))
      if (at % 5 === 0) await novel.service.flushCheckpoint(chapterId, { accounting: true })
      if (at % 7 === 0) editor.receive(await stateNow())
    }
  }
  await Promise.all(['one-', 'two-', 'assistant-', 'assistant-b-'].map(write))
  const body = await novel.service.getLiveBody(chapterId)
  // How the writers interleave is not fixed, so the paragraphs are sorted before they are
  // compared. A lost word or a doubled one would still show.
  expect(body.plainText.split('\n\n').filter(Boolean).sort()).toEqual([...words].sort())
  expect(body.wordCount).toBe(words.size)
  // Four writers with 25 words each make 100 changes, which takes the revision from 1 to 101; the
  // checkpoints in between add nothing.
  expect(body.bodyRevision).toBe(1 + words.size)
  const inMemory = await stateNow()
  novel.restart()
  expect(await textNow()).toBe(body.plainText)
  // Compares the text that a replica reads from each state and not the bytes, since equal
  // documents may be encoded differently.
  expect(new Replica(await stateNow()).text).toBe(new Replica(inMemory).text)
})

test('work that outlives its account leaves nothing of it to the next one', async () => {
  const { database } = novel
  // `database` was taken before this and is now the handle of a past session. Both getters must
  // refuse it instead of building something new upon it.
  novel.restart()
  expect(() => getChapterDocumentService(database)).toThrow('closed')
  expect(() => getChapterDurability(database, novel.folder)).toThrow('closed')
  expect(await textNow()).toBe('')
})

describe('the assistant', () => {
  test('writes nothing over a text it has not seen', async () => {
    const { bodyRevision } = await novel.service.getLiveBody(chapterId)
    const editor = new Replica(await stateNow())
    await novel.service.mutateChapter(chapterId, local(editor.write('Mine')))
    const edit = { mode: 'replace' as const, text: 'Yours', expectedBodyRevision: bodyRevision }
    // Turns the rejection into a value, so that both its class and its two revisions can be
    // checked.
    const conflict = await novel.service.applyProseEdit(chapterId, edit).catch((error: unknown) => error)
    expect(conflict).toBeInstanceOf(ProseBaselineConflict)
    expect(conflict).toMatchObject({ expectedBodyRevision: 1, actualBodyRevision: 2 })
    expect(await textNow()).toBe(editor.text)
  })

  test('does not take a text for the latest while the words of another assistant are on their way into it', async () => {
    const service = novel.service
    const read = await service.applyProseEditInTransaction(
      chapterId,
      { mode: 'append', text: 'Yours' },
      async ({ commit }) => {
        // From here until the callback returns, the new text is committed but not yet in the live
        // document. The read below falls into that gap.
        await novel.database.writeTransaction((connection) => commit(connection))
        return await service.getLiveBody(chapterId)
      },
    )
    // Text and revision have to belong together: the old text with revision 1. If it came with
    // revision 2, the replace below would pass as up to date and wipe out 'Yours'.
    expect(read).toMatchObject({ plainText: '', bodyRevision: 1 })
    const edit = { mode: 'replace' as const, text: 'Mine', expectedBodyRevision: read.bodyRevision }
    await expect(service.applyProseEdit(chapterId, edit)).rejects.toThrow(ProseBaselineConflict)
    expect(await service.getLiveBody(chapterId)).toMatchObject({ plainText: 'Yours', bodyRevision: 2 })
  })

  test('loses nothing when the text is stored and the program dies between its commit and its words', async () => {
    const editor = new Replica(await stateNow())
    // Two edits overlap here. The first is rolled back but kept open until giveUp() is called, and
    // the second commits and never returns. The first one ends while the second is still under
    // way, so cleaning up after it must not drop the committed words of the other.
    let giveUp = () => {}
    const refused = novel.service.applyProseEditInTransaction(
      chapterId,
      { mode: 'append', text: 'Refused' },
      async ({ commit }) => {
        const write = novel.database.writeTransaction((connection) => {
          commit(connection)
          throw new Error('refused')
        })
        await write.catch(() => {})
        await new Promise<void>((resolve) => (giveUp = resolve))
        throw new Error('refused')
      },
    )
    let committed = () => {}
    const isCommitted = new Promise<void>((resolve) => (committed = resolve))
    const edit = novel.service.applyProseEditInTransaction(
      chapterId,
      { mode: 'append', text: 'From the assistant' },
      async ({ commit }) => {
        await novel.database.writeTransaction((connection) => commit(connection))
        committed()
        // A promise that never settles stands for the death of the program: whatever would follow
        // the commit does not get to run.
        await new Promise(() => {})
      },
    )
    // Nobody awaits this edit, so a rejection that comes later would otherwise be reported as
    // unhandled.
    edit.catch(() => {})
    await isCommitted
    giveUp()
    await expect(refused).rejects.toThrow('refused')
    await novel.service.mutateChapter(chapterId, local(editor.write('From the author')))
    // The checkpoint runs while the committed words are still waiting. It must not store a text
    // that passes them over as done.
    await novel.service.flushCheckpoint(chapterId, { accounting: true })
    novel.restart()
    const text = await textNow()
    expect(text).toContain('From the assistant')
    expect(text).toContain('From the author')
  })

  test('takes no word along that is typed while its own ones are on their way', async () => {
    const editor = new Replica(await stateNow())
    await novel.service.mutateChapter(chapterId, local(editor.write('The old line')))
    await novel.service.applyProseEditInTransaction(
      chapterId,
      { mode: 'replace', text: 'Something else altogether' },
      async ({ commit }) => {
        await novel.database.writeTransaction((connection) => commit(connection))
        // The replica has not seen the replacement, so it types at the end of 'The old line',
        // which is being removed at that moment.
        await novel.service.mutateChapter(chapterId, local(editor.type(', with my words')))
      },
    )
    // Only the text that the replacement was made from disappears. The typed words stay and end up
    // in a paragraph of their own.
    const text = 'Something else altogether\n\n, with my words'
    expect(await textNow()).toBe(text)
    novel.restart()
    expect(await textNow()).toBe(text)
  })

  test('is not told that its words were refused when the disk fails once after their commit', async () => {
    const edit = { mode: 'append' as const, text: 'Written once' }
    await novel.service.applyProseEditInTransaction(chapterId, edit, async ({ commit }) => {
      await novel.database.writeTransaction((connection) => commit(connection))
      // The next read after the commit fails, and only that one. The edit is awaited without a
      // catch, so the test fails if this error reaches the caller, who might then write the same
      // words again.
      vi.spyOn(novel.database, 'read').mockImplementationOnce(() => {
        throw new Error('disk I/O error')
      })
    })
    expect(await novel.service.getLiveBody(chapterId)).toMatchObject({
      plainText: 'Written once',
      bodyRevision: 2,
    })
  })

  test.each(['before', 'after'])(
    'takes no word along that was typed %s its commit, when the program dies right then',
    async (when) => {
      const editor = new Replica(await stateNow())
      await novel.service.mutateChapter(chapterId, local(editor.write('The old line')))
      // Both cases expect the same text: what is typed before the commit is no more part of the
      // replaced text than what is typed after it.
      const type = () => novel.service.mutateChapter(chapterId, local(editor.type(', with my words')))
      await new Promise<void>((die) => {
        const edit = { mode: 'replace' as const, text: 'Something else altogether' }
        const written = novel.service.applyProseEditInTransaction(chapterId, edit, async ({ commit }) => {
          if (when === 'before') await type()
          await novel.database.writeTransaction((connection) => commit(connection))
          if (when === 'after') await type()
          // Lets the test go on to the restart while the callback below hangs for good, so the
          // edit never gets to finish.
          die()
          await new Promise(() => {})
        })
        written.catch(() => {})
      })
      novel.restart()
      expect(await textNow()).toBe('Something else altogether\n\n, with my words')
    },
  )

  test('leaves nothing behind when its transaction is taken back, and everything when only what follows fails', async () => {
    const run = (fail: 'inside' | 'after') =>
      novel.service.applyProseEditInTransaction(
        chapterId,
        { mode: 'append', text: fail },
        async ({ commit }) => {
          await novel.database.writeTransaction((connection) => {
            commit(connection)
            // Throwing inside the transaction rolls back what commit() wrote. The throw further
            // down comes after the transaction has succeeded and can no longer undo it.
            if (fail === 'inside') throw new Error(fail)
          })
          throw new Error(fail)
        },
      )
    await expect(run('inside')).rejects.toThrow()
    expect(await novel.service.getLiveBody(chapterId)).toMatchObject({ plainText: '', bodyRevision: 1 })
    await expect(run('after')).rejects.toThrow('after')
    // The edit rejects and its words are there all the same. Revision 2 also shows that the one
    // rolled back before used up no number.
    expect(await novel.service.getLiveBody(chapterId)).toMatchObject({ plainText: 'after', bodyRevision: 2 })
    await novel.service.flushCheckpoint(chapterId, { accounting: false })
    // The checkpoint carries the text into the chapters row, where 'inside' must not turn up
    // either.
    expect(novel.sql('SELECT plain_text FROM chapters WHERE id = ?', chapterId)).toBe('after')
  })
})

test('windows hear of what was typed in the next pause, not from those who read it, and of other words at once', async () => {
  const push = vi.fn()
  setPushTargets(() => [{ push }])
  onTestFinished(() => setPushTargets(() => []))
  const pauses: (() => void)[] = []
  // Collects the callbacks instead of starting timers, so a pause comes only when the test runs
  // them.
  const timers = { set: (callback: () => void) => pauses.push(callback), clear: () => {} }
  const service = getChapterDocumentService(novel.database, { timers })
  const editor = new Replica(await stateNow())
  await service.mutateChapter(chapterId, local(editor.write('Rain.')))
  // This read needs the typed words, yet it must not announce them: a window that reads upon each
  // announcement could otherwise set off the next one by reading.
  await accessToWords(() => novel.database).read(() => {})
  expect(push).not.toHaveBeenCalled()
  for (const callback of pauses) callback()
  const news = ['dataChanged', { projectId: novel.projectId, kinds: ['prose'] }]
  // Polled, because the news may follow some time after the timer's callback has returned.
  await expect.poll(() => push.mock.calls).toEqual([news])

  await service.applyProseEdit(chapterId, { mode: 'append', text: 'Wind.' })
  // Checked without polling and without running a pause: the news of the assistant's words is out
  // by the time its edit resolves.
  expect(push.mock.calls).toEqual([news, news])
})

describe('a checkpoint', () => {
  const netWords = () => novel.sql('SELECT coalesce(sum(net_word_count), 0) FROM daily_word_goals')

  test('counts the words of a day once, although it has to be tried twice', async () => {
    const editor = new Replica(await stateNow())
    await novel.service.mutateChapter(chapterId, {
      ...local(editor.write('three new words')),
      editingSessionId: 's',
    })
    // Makes the checkpoint fail at its activity entry. A TEMP trigger acts only on the connection
    // that created it and leaves the stored schema as it is.
    novel.database.read((connection) =>
      connection.exec(`CREATE TEMP TRIGGER full BEFORE INSERT ON main.activity_logs
        BEGIN SELECT raise(ABORT, 'disk full'); END`),
    )
    // The tags are taken once, before the failure, and the same options serve all three attempts.
    const options = { accounting: true, ...novel.service.pendingCheckpointTags(chapterId) }
    await expect(novel.service.flushCheckpoint(chapterId, options)).rejects.toThrow()
    // Both are still 0, so the failed attempt left neither counted words nor a step in the
    // sequence behind.
    expect([netWords(), getSync().checkpointSeq]).toEqual([0, 0])
    novel.database.read((connection) => connection.exec('DROP TRIGGER full'))
    await novel.service.flushCheckpoint(chapterId, options)
    await novel.service.flushCheckpoint(chapterId, options)
    // The second attempt counts 3 words as step 1. The third finds nothing new, so neither number
    // moves again.
    expect([netWords(), getSync().checkpointSeq]).toEqual([3, 1])
    expect(novel.sql('SELECT title FROM activity_logs ORDER BY created_at DESC')).toBe(
      'Updated chapter content',
    )
  })

  test('makes up for the one that a program that died still owed, before anybody opens the chapter', async () => {
    const editor = new Replica(await stateNow())
    await novel.service.mutateChapter(chapterId, local(editor.write('three new words')))
    // No checkpoint ran before this, so the three words are in the journal but not yet counted for
    // the day.
    novel.restart()
    expect(novel.service.isResident(chapterId)).toBe(false)
    // As several pages ask at once.
    const { read } = accessToWords(() => novel.database)
    const text = () =>
      read((db) => db.prepare('SELECT plain_text FROM chapters WHERE id = ?').pluck().get(chapterId))
    expect(await Promise.all([text(), text()])).toEqual([editor.text, editor.text])
    // Two reads at once must share one catch-up: 3 words and not 6.
    expect(netWords()).toBe(3)
  })

  test('never moves the revision, in short chapters and in long ones', async () => {
    const editor = new Replica(await stateNow())
    // The first number is the journal's, the second the one in the chapters row. They may differ
    // for a while, but only in a long chapter.
    const revisions = () => [
      novel.database.read((connection) => getBodyRevision(connection, chapterId)),
      novel.sql<number>('SELECT body_revision FROM chapters WHERE id = ?', chapterId),
    ]
    // Brings the chapter to the limit in a single update, which itself still reaches the chapters
    // row at once.
    await novel.service.mutateChapter(chapterId, local(editor.write('夜'.repeat(LARGE_CHAPTER_WORDS))))
    expect(revisions()).toEqual([2, 2])
    await novel.service.flushCheckpoint(chapterId, { accounting: false })
    expect(revisions()).toEqual([2, 2])
    const ack = await novel.service.mutateChapter(chapterId, local(editor.write('more')))
    // Now that the chapter is long, the acknowledgement and the journal say 3 while the row stays
    // at 2 until a checkpoint.
    expect([ack.bodyRevision, ...revisions()]).toEqual([3, 3, 2])
    await novel.service.mutateChapter(chapterId, local(editor.remove(1)))
    await novel.service.flushCheckpoint(chapterId, { accounting: false })
    // The removal is change number 4, and the checkpoint lifts the row from 2 straight to 4
    // without adding one of its own.
    expect(revisions()).toEqual([4, 4])
  })

  // May stand below the tests that use it, because the whole describe body runs before the first
  // of them starts.
  const getSync = () => novel.database.read((connection) => getSyncState(connection, chapterId))
})

describe('a chapter that has only editor content', () => {
  const content = createLexicalContentFromPlainText('Old words\nof another time')
  // Puts the row into the old form: editor content, but no document state.
  const becomeOld = () =>
    novel.database.read((connection) =>
      connection
        .prepare('UPDATE chapters SET yjs_state = NULL, content = ? WHERE id = ?')
        .run(content, chapterId),
    )

  test('gets a document that two devices can make on their own and still share', async () => {
    becomeOld()
    // One document comes from the service and the other straight from the seeding function, as if
    // two devices had each made their own.
    const [here, there] = [new Replica(await stateNow()), new Replica(seedYjsStateFromContent(content))]
    const [mine, yours] = [here.write('Mine'), there.write('Yours')]
    here.receive(yours)
    there.receive(mine)
    expect(here.text).toBe(there.text)
    // If the two seeds differed in their internal ids, merging would keep both copies and the old
    // text would appear twice.
    expect(here.text.match(/Old words/g)).toHaveLength(1)
    expect(here.text).toMatch(/Mine/)
    expect(here.text).toMatch(/Yours/)
  })

  test('does not open before that document is stored', async () => {
    becomeOld()
    // Blocks updates of chapters, so the document made from the old content cannot be stored, and
    // opening the chapter has to fail with it.
    novel.database.read((connection) =>
      connection.exec(`CREATE TEMP TRIGGER full BEFORE UPDATE ON main.chapters
        BEGIN SELECT raise(ABORT, 'disk full'); END`),
    )
    await expect(textNow()).rejects.toThrow()
    novel.database.read((connection) => connection.exec('DROP TRIGGER full'))
    const editor = new Replica(await stateNow())
    await novel.service.mutateChapter(chapterId, local(editor.write('New words')))
    novel.restart()
    // The line break of the old content has become a paragraph break, and the new words, which
    // build on the stored document, are still there after the restart.
    expect(await textNow()).toBe('Old words\n\nof another time\n\nNew words')
  })
})
