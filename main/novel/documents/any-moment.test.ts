/*
 * Copies the novel's folder before and after each task given to enqueueWrite, together with the
 * words saved by then. Meanwhile two replicas type, an assistant's edit replaces the text and the
 * chapter is deleted. Afterwards the program is restarted on every copy in turn, and each word
 * noted for it must be found exactly once.
 */
import { randomUUID } from 'node:crypto'
import { cpSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { deleteChaptersInTransaction } from '../chapters/index.ts'
import { projectYjsState } from './body/states.ts'
import { NovelOnDisk, Replica } from './novel-on-disk.ts'

test('whenever the program dies, every saved word is there, once', async () => {
  const novel = new NovelOnDisk()
  const copies = mkdtempSync(join(tmpdir(), 'moments-'))
  onTestFinished(() => {
    novel.remove()
    rmSync(copies, { recursive: true })
  })
  const chapterId = novel.addChapter()
  const saved = new Set<string>()
  const moments: { copy: string; words: string[] }[] = []
  const note = () => {
    const copy = join(copies, String(moments.length))
    cpSync(novel.folder, copy, { recursive: true })
    // The set goes on changing, so each moment keeps its own list.
    moments.push({ copy, words: [...saved] })
  }
  const { service, database } = novel
  // Taken before the spy replaces the method, or the mock would call itself without end.
  const enqueueWrite = database.enqueueWrite.bind(database)
  vi.spyOn(database, 'enqueueWrite').mockImplementation((task, writeClass) =>
    enqueueWrite((connection) => {
      note()
      const result = task(connection)
      note()
      return result
    }, writeClass),
  )

  const [one, two] = [
    new Replica(await novel.stateOf(chapterId)),
    new Replica(await novel.stateOf(chapterId)),
  ]
  const save = async (word: string, updateBytes: Uint8Array) => {
    const update = { projectId: novel.projectId, chapterId, clientUpdateId: randomUUID(), updateBytes }
    await novel.spool.stageUpdate(update)
    // A word counts as saved once it is staged, before its commit. A copy taken in between has to
    // regain it by replay, and one taken after the commit must not get it twice.
    saved.add(word)
    await novel.spool.commitStagedUpdate(update)
  }
  await Promise.all([save('<one>', one.write('The old line of <one>')), save('<two>', two.write('<two>'))])
  const edit = { mode: 'replace' as const, text: '<two>\nSomething else altogether <assistant>' }
  await service.applyProseEditInTransaction(chapterId, edit, async ({ commit }) => {
    // The replacement text lacks this word, so from here on no copy is required to have it. The
    // other replica's word is in both texts and stays in the set.
    saved.delete('<one>')
    await save('<before>', one.type('<before>'))
    await database.writeTransaction((connection) => commit(connection))
    saved.add('<assistant>')
    await save('<after>', one.type('<after>'))
    await service.flushCheckpoint(chapterId, { accounting: true })
  })
  await save('<last>', two.type('<last>'))
  await database.writeTransaction((connection) => deleteChaptersInTransaction(connection, [chapterId]))

  for (const [index, { copy, words }] of moments.entries()) {
    // Closed first, since the folder under it is about to be swapped for the copy.
    novel.database.close()
    rmSync(novel.folder, { recursive: true })
    renameSync(copy, novel.folder)
    novel.restart()
    await novel.spool.replayPendingUpdates()
    // Once the chapter is deleted, its text is looked for in the recovery package instead of the
    // live body.
    const kept = novel.sql<Uint8Array | undefined>('SELECT yjs_state FROM chapter_recovery_packages')
    const { plainText } = kept ? projectYjsState(kept) : await novel.service.getLiveBody(chapterId)
    // Splitting at a word gives one part more than it has occurrences: 2 parts mean once, 3 mean
    // it was applied twice.
    const counts = words.map((word) => [word, plainText.split(word).length - 1])
    expect(counts, `moment ${index}`).toEqual(words.map((word) => [word, 1]))
  }
})
