/*
 * Kills the program while two authors are writing into one chapter, then starts it again and looks
 * for every paragraph whose commit had been confirmed. Each author works on a private Yjs copy and
 * sends only differences, which the program has to merge. The same `Computer` is used for both
 * starts, so the second program finds what the first one stored.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as Y from 'yjs'
import { bodyOf, insertNodes, paragraphOf, readBody } from '../shared/document/index.ts'
import { Computer, type Program } from './program.ts'

const computer = new Computer()
let program: Program
beforeAll(async () => {
  program = await computer.start()
  await program.signIn('lin')
})
afterAll(() => computer.dispose())

/** Opens the chapter as an editor does. Bytes cross into the test as numbers. */
const open = (chapterId: string) =>
  program.ask(async (api, id) => {
    const { connectionToken, stateUpdate } = await api.connectChapterYjs({ chapterId: id })
    return { connectionToken, state: [...stateUpdate] }
  }, chapterId)

/** An author's copy of the chapter, and what a new paragraph in it sends. */
function authorOf(state: readonly number[]): (text: string) => number[] {
  const doc = new Y.Doc()
  const body = bodyOf(doc)
  Y.applyUpdate(doc, Uint8Array.from(state))
  return (text) => {
    // The copy keeps the author's earlier paragraphs, so each update carries only the newest one.
    // The two authors start from the same state and never see each other's text.
    const before = Y.encodeStateVector(doc)
    doc.transact(() => insertNodes(body, body.length, [paragraphOf(text)]))
    return [...Y.encodeStateAsUpdate(doc, before)]
  }
}

test('whatever the program called saved is there after it was killed, once', async () => {
  const chapterId = await program.ask(async (api) => {
    const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return (await api.createChapter({ projectId: id })).id
  })
  const { connectionToken, state } = await open(chapterId)
  const saved: string[] = []
  const write = async (name: string) => {
    const author = authorOf(state)
    for (let paragraph = 0; ; paragraph++) {
      const text = `${name} wrote paragraph ${paragraph}.`
      const update = { chapterId, connectionToken, clientUpdateId: randomUUID(), bytes: author(text) }
      await program.ask(async (api, { bytes, ...sent }) => {
        await api.stageChapterYjsUpdate({ ...sent, updateBytes: Uint8Array.from(bytes) })
        await api.commitChapterYjsUpdate(sent)
      }, update)
      // Reached only once the commit has come back. A paragraph cut off by the kill is not listed,
      // and the test demands nothing of it.
      saved.push(text)
    }
  }
  // Both write until there is nobody left to write to.
  const writers = ['Lin', 'Ada'].map((name) => write(name).catch(() => {}))
  await expect.poll(() => saved.length).toBeGreaterThan(20)
  await program.kill()
  // The endless loops end when a call to the killed program fails; after this, `saved` no longer
  // grows.
  await Promise.all(writers)

  program = await computer.start()
  const doc = new Y.Doc()
  const body = bodyOf(doc)
  Y.applyUpdate(doc, Uint8Array.from((await open(chapterId)).state))
  const paragraphs = readBody(body).plainText.split('\n\n')
  // None would mean a confirmed paragraph was lost, two that its update was applied twice.
  for (const text of saved)
    expect(
      paragraphs.filter((other) => other === text),
      text,
    ).toHaveLength(1)
})
