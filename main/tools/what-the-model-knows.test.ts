import { afterEach, expect, test } from 'vitest'
import { callOf } from '../../backend/models/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../novel/index.ts'
import { createAgentMemory } from '../story/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
let projectId: string
let chapterIds: string[]
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
const asked = () => talk.server.requests.map(({ messages }) => JSON.stringify(messages))
const write = (index: number, text: string) =>
  requireChapterDocumentService().applyProseEdit(chapterIds[index]!, {
    mode: 'append',
    text,
    writer: 'author',
  })

async function beginNovel(...titles: string[]) {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
      chapterIds = titles.map((title) => createChapter(db, { projectId, title }).id)
    })
    return { scopeType: 'project', projectId }
  })
}

test('what holds from a chapter on is before the model until the next one is written', async () => {
  await beginNovel('Ebb', 'Flood')
  await write(0, 'The tide went out.')
  await requireChapterDocumentService().storeLiveBody(chapterIds[0]!)
  const wishFrom = (index: number, content: string) =>
    talk.database.writeTransaction((db) =>
      createAgentMemory(db, { projectId, content, visibleFromChapterId: chapterIds[index]! }, null),
    )
  await wishFrom(0, 'Present tense from here on.')
  await wishFrom(1, 'Nobody names the ferry any more.')
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const flood = { kind: 'chapter', name: 'Flood' }
  const written = callOf('replace_document', { ...flood, content: 'The tide comes in.' })
  await talk.send('Write chapter 2', callOf('read_document', flood), written, DONE)
  expect(await talk.settled()).toBe('completed')
  const wishes = (messages: string) => [messages.includes('Present tense'), messages.includes('the ferry')]
  expect(asked().map(wishes)).toEqual([
    [true, false],
    [true, false],
    [true, true],
  ])
  // In its place, or nothing behind it comes from the provider's cache.
  const [first, second] = talk.server.requests.map(({ messages }) => messages)
  expect(second!.slice(0, first!.length)).toEqual(first)
})
