/*
 * Checks that chapter updates which two windows had committed survive a kill of the program, with
 * none lost or doubled. Each window opens the same chapter, keeps its own Yjs copy and sends each
 * new paragraph as an update, first staged and then committed. After the restart the chapter is
 * read into a fresh document and compared with the noted texts.
 */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as Y from 'yjs'
import type { QuillVaneApi } from '../../bridge/api.ts'
import { bodyOf, insertNodes, paragraphOf, readBody } from '../../shared/document/index.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.startWithWindows()
})
afterAll(() => computer.dispose())

/** Calls the API object of one window; bytes cross as numbers. */
function ask<Result, Argument>(
  page: Page,
  use: (api: QuillVaneApi, argument: Argument) => Promise<Result>,
  argument: Argument,
): Promise<Result> {
  // The function travels as source text, so it can use only its two parameters and what the page
  // itself has; a variable from this file would be unknown there.
  return page.evaluate(`(${String(use)})(window.quillVane, ${JSON.stringify(argument)})`) as Promise<Result>
}

/** Opens the chapter as an editor does. */
const open = (page: Page, chapterId: string) =>
  ask(
    page,
    async (api, id) => {
      const { connectionToken, stateUpdate } = await api.connectChapterYjs({ chapterId: id })
      return { connectionToken, state: [...stateUpdate] }
    },
    chapterId,
  )

/** An author's copy of the chapter, and what a new paragraph in it sends. */
function authorOf(state: readonly number[]): (text: string) => number[] {
  const doc = new Y.Doc()
  const body = bodyOf(doc)
  Y.applyUpdate(doc, Uint8Array.from(state))
  return (text) => {
    // The state vector from before the insert limits the update to what this paragraph adds,
    // instead of the whole chapter.
    const before = Y.encodeStateVector(doc)
    doc.transact(() => insertNodes(body, body.length, [paragraphOf(text)]))
    return [...Y.encodeStateAsUpdate(doc, before)]
  }
}

test('what two windows had saved in one chapter is there after the program was killed, once', async () => {
  const chapterId = await program.ask(async (api) => {
    const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
    return (await api.createChapter({ projectId: id })).id
  })
  await program.openWindow()

  const saved: string[] = []
  const write = async (page: Page, name: string) => {
    const { connectionToken, state } = await open(page, chapterId)
    const author = authorOf(state)
    // The loop has no end of its own: it stops when a call rejects because the program is gone.
    for (let paragraph = 0; ; paragraph++) {
      const text = `${name} wrote paragraph ${paragraph}.`
      const update = { chapterId, connectionToken, clientUpdateId: randomUUID(), bytes: author(text) }
      const save = async (api: QuillVaneApi, { bytes, ...sent }: typeof update) => {
        await api.stageChapterYjsUpdate({ ...sent, updateBytes: Uint8Array.from(bytes) })
        await api.commitChapterYjsUpdate(sent)
      }
      await ask(page, save, update)
      // Noted only after the commit has returned, so a paragraph that was under way at the kill is
      // not demanded later.
      saved.push(text)
    }
  }
  // Both write until there is nobody left to write to.
  const writers = program.windows.map((page, index) =>
    write(page, ['Lin', 'Ada'][index] ?? '').catch(() => {}),
  )
  const savedBy = (name: string) => saved.filter((text) => text.startsWith(name)).length
  await expect.poll(() => Math.min(savedBy('Lin'), savedBy('Ada')), { timeout: 120_000 }).toBeGreaterThan(10)
  await program.kill()
  // Once both writers have settled, the list of saved texts can no longer grow.
  await Promise.all(writers)

  program = await computer.startWithWindows()
  const doc = new Y.Doc()
  const body = bodyOf(doc)
  Y.applyUpdate(doc, Uint8Array.from((await open(program.page, chapterId)).state))
  const paragraphs = readBody(body).plainText.split('\n\n')
  for (const text of saved)
    expect(
      paragraphs.filter((other) => other === text),
      text,
    ).toHaveLength(1)
})
