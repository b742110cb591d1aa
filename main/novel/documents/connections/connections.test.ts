/*
 * Drives the connect, stage, commit and disconnect handlers as windows would, against a real novel
 * on disk, and checks the text that the live chapter ends up with. Each simulated window connects
 * first, then stages an update and commits it under the same id, while whatever is pushed to it is
 * collected for the test to compare. The cases turn on what happens between those steps:
 * concurrent deletions, a failing write, a reconnect, a deleted chapter. Where a restart comes in,
 * the text has to come back from what was stored.
 */
import { randomUUID } from 'node:crypto'
import { $createListItemNode, $createListNode, $isListNode } from '@lexical/list'
import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  $isElementNode,
} from 'lexical'
import { afterEach, beforeEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import { openHeadlessEditor } from '../../../../shared/document/headless-editor.ts'
import type { PushKey } from '../../../../shared/requests/index.ts'
import { deleteChaptersInTransaction } from '../../chapters/index.ts'
import { projectOfChapter } from '../account.ts'
import { NovelOnDisk, Replica } from '../novel-on-disk.ts'
import {
  handleCommitUpdate,
  handleConnect,
  handleDisconnect,
  handleStageUpdate,
  installChapterTombstoneClosure,
} from './protocol.ts'

/**
 * Both are replaced before every test, so no test sees another one's chapter, journal or leases.
 */
let novel: NovelOnDisk
let chapterId: string

beforeEach(() => {
  novel = new NovelOnDisk()
  chapterId = novel.addChapter()
})
afterEach(() => novel.remove())

/**
 * Looks up `novel` when it is called, so it follows the one that the running test has.
 */
const projectOf = (id: string) => projectOfChapter(novel.database, id)

/** An editor in a window, as far as the main process sees it. */
async function open(windowId: string) {
  // Kept in order of arrival. Payloads differ by channel; the type names just the bytes, which a
  // test hands on to a replica, while whole payloads are compared as they are.
  const pushes: { channel: PushKey; payload: { updateBytes?: Uint8Array } }[] = []
  const page = {
    windowId,
    push: (channel: PushKey, payload: unknown) => {
      pushes.push({ channel, payload: payload as { updateBytes?: Uint8Array } })
    },
  }
  // Taken once, as the editor opens: its stage, commit and close go on with these and with this
  // token, even after another connect.
  const { service, registry, spool } = novel
  const { connectionToken, stateUpdate } = await handleConnect(service, registry, chapterId, page, spool)
  // A fresh id each time makes every staged update one of its own. Commit takes the id separately,
  // so that a test can stop between the two steps.
  const stage = (updateBytes: Uint8Array, clientUpdateId = randomUUID()) =>
    handleStageUpdate(service, spool, projectOf, { chapterId, connectionToken, clientUpdateId, updateBytes })
  const commit = (clientUpdateId: string) =>
    handleCommitUpdate(spool, projectOf, { chapterId, connectionToken, clientUpdateId })
  return {
    replica: new Replica(stateUpdate),
    stateUpdate,
    pushes,
    stage,
    commit,
    save: async (updateBytes: Uint8Array) => commit((await stage(updateBytes)).clientUpdateId),
    close: () => handleDisconnect(service, registry, chapterId, connectionToken),
  }
}

test('two windows and the assistant write in one chapter', async () => {
  const [one, two] = [await open('1'), await open('2')]
  await one.save(one.replica.write('From one'))
  await two.save(two.replica.write('From two'))
  // Plain commits are pushed to neither window, not even to the one that did not write them. The
  // assistant's edit came from no window and so reaches both, once each.
  expect([...one.pushes, ...two.pushes]).toEqual([])
  await novel.service.applyProseEdit(chapterId, { mode: 'append', text: 'From the assistant' })
  for (const { pushes, replica } of [one, two]) {
    expect(pushes.map(({ channel }) => channel)).toEqual(['chapterYjsDocEvent'])
    // The replica has to get the assistant's words from this one push; it is not connected anew.
    replica.receive(pushes[0]?.payload.updateBytes ?? new Uint8Array())
    expect(replica.text).toContain('From the assistant')
  }
  const { plainText } = await novel.service.getLiveBody(chapterId)
  expect((await open('3')).replica.text).toBe(plainText)
  for (const who of ['one', 'two', 'the assistant']) expect(plainText).toContain(`From ${who}`)
})

test('what is typed in one window into a paragraph that another one has deleted comes back', async () => {
  const first = await open('1')
  await first.save(first.replica.write('A paragraph'))
  const second = await open('2')
  await second.save(second.replica.remove(1))
  await first.save(first.replica.type(' and more words'))
  // The second window knew "A paragraph", so that stays deleted. It had not seen the words typed
  // after it, and just those return.
  expect((await novel.service.getLiveBody(chapterId)).plainText).toBe(' and more words')
  // The first window has not heard of the deletion either. This single push must carry both that
  // and the words put back, or its text would differ from the chapter's.
  first.replica.receive(first.pushes[0]?.payload.updateBytes ?? new Uint8Array())
  expect(first.replica.text).toBe(' and more words')
})

test('words typed into a deleted paragraph come back although the disk was full when they should have', async () => {
  const first = await open('1')
  await first.save(first.replica.write('A paragraph'))
  const second = await open('2')
  await second.save(second.replica.remove(1))
  const { clientUpdateId } = await first.stage(first.replica.type(' and more words'))
  // Lets the typed update itself into the journal and refuses every other row, so the write that
  // should bring the words back fails. A temporary trigger lasts no longer than the connection it
  // was made on.
  novel.database.read((connection) =>
    connection.exec(`CREATE TEMP TRIGGER full BEFORE INSERT ON main.chapter_yjs_journal
      WHEN new.id <> '${clientUpdateId}' BEGIN SELECT raise(ABORT, 'disk full'); END`),
  )
  await expect(first.commit(clientUpdateId)).rejects.toThrow()
  novel.restart()
  await novel.spool.replayPendingUpdates()
  // The second replay must find nothing left to do: the exact comparison below would fail if the
  // words stood there twice.
  await novel.spool.replayPendingUpdates()
  expect((await novel.service.getLiveBody(chapterId)).plainText).toBe(' and more words')
})

test('a window that opens a chapter again may no longer stage where it did, but commit what it had staged', async () => {
  const first = await open('1')
  const { clientUpdateId } = await first.stage(first.replica.write('In time'))
  // The connect commits what it finds, and the late commit is answered from the journal.
  const second = await open('1')
  expect(second.replica.text).toContain('In time')
  await expect(first.stage(first.replica.write('Too late'))).rejects.toMatchObject({
    code: 'CHAPTER_CONNECTION_STALE',
  })
  expect(await first.commit(clientUpdateId)).toMatchObject({ bodyRevision: 2 })
  // An id that was never staged is neither waiting nor journaled, so it gets an error of its own
  // and not the one for a stale connection.
  await expect(first.commit(randomUUID())).rejects.toMatchObject({ code: 'CHAPTER_RECOVERY_REQUIRED' })
  second.close()
  // Closing twice must release one connection, not two: the first one, though it may no longer
  // stage, still counts until it closes itself.
  second.close()
  expect(novel.registry.connectedChapterIds()).toEqual([chapterId])
  first.close()
  expect(novel.registry.connectedChapterIds()).toEqual([])
  expect(novel.service.leaseTokens(chapterId)).toEqual([])
})

test('a deleted chapter closes in every window, and one whose deletion fails stays open', async () => {
  const editor = await open('1')
  const uninstall = installChapterTombstoneClosure({ docService: novel.service, registry: novel.registry })
  // What is passed in runs after the deletion but inside the same transaction, so an error thrown
  // there undoes the deletion as well.
  const remove = (andThen = () => {}) =>
    novel.database.writeTransaction((connection) => {
      deleteChaptersInTransaction(connection, [chapterId])
      andThen()
    })
  const failing = remove(() => {
    throw new Error('refused')
  })
  await expect(failing).rejects.toThrow()
  // The deletion had already been made when the transaction failed. Windows may therefore be told
  // only once it has held, or this one would have closed over a chapter that still exists.
  expect(editor.pushes).toEqual([])
  await editor.save(editor.replica.write('Still here'))
  await remove()
  uninstall()
  // Exactly one message, for the deletion that succeeded.
  expect(editor.pushes).toEqual([
    { channel: 'chapterYjsDocClosed', payload: { chapterId, reason: 'deleted' } },
  ])
  await expect(editor.stage(editor.replica.write('More'))).rejects.toMatchObject({
    code: 'CHAPTER_CONNECTION_STALE',
  })
  expect(novel.service.isResident(chapterId)).toBe(false)
  await expect(open('1')).rejects.toThrow('Chapter was deleted')
  // The refused connect must not leave a lease behind for a chapter that is gone.
  expect(novel.service.leaseTokens(chapterId)).toEqual([])
})

test('words typed into a text that someone else deletes meanwhile are there when the chapter opens again', async () => {
  const author = await open('1')
  const first = openHeadlessEditor(author.stateUpdate)
  first.edit(() => {
    const [greeting, rest] = [$createTextNode('hello'), $createTextNode('and the rest of it')]
    $getRoot()
      .clear()
      .append($createParagraphNode().append(greeting, $createLineBreakNode(), rest))
  })
  await author.save(Y.encodeStateAsUpdate(first.doc))
  const base = Y.encodeStateAsUpdate(first.doc)
  // Both start from the same state and neither sees the other's edit, which makes the two edits
  // concurrent although both are saved through the author's connection.
  const [typing, deleting] = [openHeadlessEditor(base), openHeadlessEditor(base)]
  typing.edit(() => void $getRoot().getAllTextNodes()[0]?.setTextContent('hel(typed)lo'))
  deleting.edit(() => $getRoot().getAllTextNodes()[0]?.remove())
  await author.save(Y.encodeStateAsUpdate(typing.doc))
  await author.save(Y.encodeStateAsUpdate(deleting.doc))
  // The editor that deleted the text will never show those words, but it must not delete them for everyone.
  deleting.onUpdate((update) => void author.save(update))
  deleting.receive(Y.encodeStateAsUpdate(typing.doc))
  // The deletion names the letters of "hello" that its editor knew. "(typed)" was put between
  // "hel" and "lo" without its knowledge, so it alone survives, still in front of the line break.
  const expected = '(typed)\nand the rest of it'
  expect((await novel.service.getLiveBody(chapterId)).plainText).toBe(expected)
  const next = openHeadlessEditor((await open('2')).stateUpdate)
  expect(next.plainText()).toBe(expected)
  // The same text must also come from what is stored, not just from the document in memory.
  novel.restart()
  expect(openHeadlessEditor((await open('3')).stateUpdate).plainText()).toBe(expected)
})

test.each(['before', 'after'])(
  'lines and list items that are written %s someone else deletes their blocks come back as lines',
  async (when) => {
    const author = await open('1')
    const first = openHeadlessEditor(author.stateUpdate)
    first.edit(() => {
      const list = $createListNode('bullet').append($createListItemNode().append($createTextNode('Eggs')))
      $getRoot()
        .clear()
        .append(list, $createParagraphNode().append($createTextNode('Dear')))
    })
    const base = Y.encodeStateAsUpdate(first.doc)
    await author.save(base)
    const [typing, deleting] = [openHeadlessEditor(base), openHeadlessEditor(base)]
    typing.edit(() => {
      const [list, letter] = $getRoot().getChildren()
      if (!$isListNode(list) || !$isElementNode(letter)) throw new Error('The blocks are others.')
      for (const item of ['Milk', 'Bread']) list.append($createListItemNode().append($createTextNode(item)))
      for (const line of ['Anna', 'Bo']) letter.append($createLineBreakNode(), $createTextNode(line))
    })
    // Deletes both blocks with the "Eggs" and "Dear" that it knows, and nothing of the four lines
    // being written meanwhile.
    deleting.edit(() => void $getRoot().clear().append($createParagraphNode()))
    const updates = [typing, deleting].map(({ doc }) => Y.encodeStateAsUpdate(doc))
    // Typing first means that the deletion arrives at words it has not seen; reversed, the words
    // arrive in blocks that are already gone.
    for (const update of when === 'before' ? updates : updates.reverse()) await author.save(update)
    const { plainText } = await novel.service.getLiveBody(chapterId)
    // "Eggs" and "Dear" stay deleted. Sorting and dropping empty lines leaves open in which order
    // the rescued lines stand and how they are spaced, but a line that came back twice would still
    // show.
    expect(plainText.split(/\n+/).filter(Boolean).toSorted()).toEqual(['Anna', 'Bo', 'Bread', 'Milk'])
  },
)
