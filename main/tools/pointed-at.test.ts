/*
 * Checks that a character, a chapter or a volume the author points at can be handed straight to a
 * tool. Before each test a project gets one of each, and the three become the references of the
 * scripted conversation. The test then reads the handle of one of them out of the messages that
 * reach the model, calls a tool with it and expects a result without an error.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { callOf, type ChatMessage } from '../../backend/models/index.ts'
import {
  createChapter,
  createOutlineNode,
  createProject,
  requireChapterDocumentService,
} from '../novel/index.ts'
import { createAsset } from '../story/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  let rain = ''
  talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      rain = createChapter(db, { projectId: id, title: 'Rain' }).id
      return id
    })
    return { scopeType: 'project', projectId }
  })
  const text = { mode: 'append', text: 'It rained.', writer: 'author' } as const
  await requireChapterDocumentService().applyProseEdit(rain, text)
  await talk.database.writeTransaction((db) => {
    const projectId = db.prepare('SELECT id FROM projects').pluck().get() as string
    const { id: assetId } = createAsset(db, {
      projectId,
      type: 'character',
      name: 'Mei',
      coreSetting: 'Rows.',
    })
    const { id: outlineId } = createOutlineNode(db, { projectId, nodeType: 'volume', title: 'Ebb' })
    talk.references = [
      { type: 'asset', projectId, assetId, label: 'Mei' },
      { type: 'chapter', projectId, chapterId: rain, label: 'Rain', orderIndex: 1 },
      { type: 'outline', projectId, outlineId, label: 'Ebb' },
    ]
  })
})
afterEach(() => talk.end())

/** The handle that the author's message gives for what they point at. */
const handleOf = (name: string, messages: readonly ChatMessage[]) =>
  new RegExp(`${name}[^,]{0,6}, (d\\w+)`).exec(JSON.stringify(messages))![1]!

test.each([
  ['a character', 'Mei', 'read_assets', (ref: string) => ({ ids: [ref] })],
  ['a chapter', 'Rain', 'prepare_chapter_sync', (chapter: string) => ({ chapter })],
  [
    'a volume',
    'Ebb',
    'manage_outline_nodes',
    (parentId: string) => ({ action: 'create', kind: 'chapter', parentId, items: [{ title: 'Fog' }] }),
  ],
])('%s that the author points at is known to the tools', async (_what, name, tool, argumentsFor) => {
  // Creating a chapter under the volume is a write; with automatic approval no decision of the
  // author has to be scripted.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  // The arguments are built when the model is asked, because handleOf needs the messages it was
  // sent: it takes the word starting with d that follows the name, at most six characters and a
  // comma.
  await talk.send('Go', (messages) => callOf(tool, argumentsFor(handleOf(name, messages))), {
    text: ['Done.'],
  })
  await talk.settled()
  // One undefined message means that exactly one call gave a result and that it carries no error
  // text.
  expect(talk.results().map(({ message }) => message)).toEqual([undefined])
})
