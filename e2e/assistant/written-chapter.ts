/*
 * Adds paragraphs at the top of a chapter through the program's own API: it connects, makes the
 * change on a local Yjs copy, then stages and commits it under one client update id.
 */
import { randomUUID } from 'node:crypto'
import * as Y from 'yjs'
import { bodyOf, insertNodes, paragraphOf } from '../../shared/document/index.ts'
import type { Program } from '../program.ts'

/** Writes into a chapter as its editor does. */
export async function writeChapter(program: Program, chapterId: string, text: string): Promise<void> {
  const opened = await program.ask(async (api, id) => {
    const { connectionToken, stateUpdate } = await api.connectChapterYjs({ chapterId: id })
    return { connectionToken, state: [...stateUpdate] }
  }, chapterId)
  const doc = new Y.Doc()
  Y.applyUpdate(doc, Uint8Array.from(opened.state))
  // Taken before the insert, so that the update encoded below holds the new paragraphs and not the
  // whole chapter again.
  const before = Y.encodeStateVector(doc)
  insertNodes(bodyOf(doc), 0, text.split('\n').map(paragraphOf))
  const update = {
    chapterId,
    connectionToken: opened.connectionToken,
    clientUpdateId: randomUUID(),
    bytes: [...Y.encodeStateAsUpdate(doc, before)],
  }
  await program.ask(async (api, { bytes, ...sent }) => {
    await api.stageChapterYjsUpdate({ ...sent, updateBytes: Uint8Array.from(bytes) })
    await api.commitChapterYjsUpdate(sent)
  }, update)
}
