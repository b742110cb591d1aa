import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { callOf, resultOf } from '../../backend/models/index.ts'
import { setPushTargets } from '../ipc/index.ts'
import { getProjectInstructions, listChapters, listProjects } from '../novel/index.ts'
import { listAssets } from '../story/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
const novel = (title: string) =>
  callOf('create_project', { title, genre: 'Mystery', description: 'A ferry town.' })
const write = (kind: string, name: string, content: string) =>
  callOf('replace_document', { kind, name, content })

test('a conversation finds and writes the rules and chapters of the novel that it has made', async () => {
  const find = callOf('find_documents', {})
  const ebb = callOf('manage_outline_nodes', { action: 'create', kind: 'volume', items: [{ title: 'Ebb' }] })
  const parentId = resultOf('manage_outline_nodes.items.0.ref')
  const rain = { action: 'create', kind: 'chapter', parentId, items: [{ title: 'Rain' }] }
  await talk.send(
    'Go',
    find,
    novel('Tides'),
    write('project-rules', 'Writing rules', 'No dreams.'),
    ebb,
    callOf('manage_outline_nodes', rain),
    write('chapter', 'Rain', 'It rained.'),
    find,
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  const results = talk.results()
  expect(results[0]).toMatchObject({ totalMatches: 5 })
  expect(results.at(-1)).toMatchObject({
    items: expect.arrayContaining([{ read: { kind: 'chapter', name: 'Rain', filter: expect.anything() } }]),
  })
  const [{ id } = { id: '' }] = talk.database.read(listProjects)
  expect(talk.database.read((db) => getProjectInstructions(db, id))?.content).toBe('No dreams.')
  expect(talk.database.read((db) => listChapters(db, id))).toMatchObject([{ title: 'Rain', wordCount: 2 }])
})

test('a novel made by the assistant has no length that nobody chose', async () => {
  await talk.send('Go', novel('Tides'), DONE)
  await talk.settled()
  expect(talk.database.read(listProjects)).toMatchObject([{ estimatedWordCount: 0 }])
})

test('a conversation keeps its novel when a message about another one is edited', async () => {
  await talk.send('A novel', novel('Tides'), DONE)
  await talk.settled()
  await talk.send('Or mountains?', novel('Peaks'))
  await talk.settled()
  talk.answers = [DONE]
  await talk.decide(false)
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  talk.replaceMessageId = messages.findLast(({ role }) => role === 'user')!.id
  const villain = { action: 'create', type: 'character', items: [{ name: 'Marr', coreSetting: 'Rows.' }] }
  await talk.send('Add a villain', callOf('manage_assets', villain), DONE)
  await talk.settled()
  const [{ id: projectId } = { id: '' }] = talk.database.read(listProjects)
  expect(talk.database.read((db) => listAssets(db, { projectId }))).toMatchObject([{ name: 'Marr' }])
})

test('an open pitch hears that it became a novel', async () => {
  const pushed = new Set<string>()
  setPushTargets(() => [{ push: (channel) => void pushed.add(channel) }])
  onTestFinished(() => setPushTargets(() => []))
  const premise = { kind: 'pitch-section', name: 'premise', content: 'A ferry.' }
  await talk.send('An idea', callOf('replace_document', premise), DONE)
  await talk.settled()
  talk.answers = [DONE]
  await talk.decide(true)
  pushed.clear()
  const volume = { action: 'create', kind: 'volume', items: [{ title: 'Ebb' }] }
  const parentId = resultOf('manage_outline_nodes.items.0.ref')
  const chapters = { action: 'create', kind: 'chapter', parentId, items: [{ title: 'Rain' }] }
  const last = callOf('manage_outline_nodes', { ...chapters, completeNovelSetup: true })
  await talk.send('Go', novel('Tides'), callOf('manage_outline_nodes', volume), last, DONE)
  await talk.settled()
  expect(pushed).toContain('pitchBriefUpdated')
})
