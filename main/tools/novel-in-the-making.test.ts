import { afterEach, beforeEach, expect, test } from 'vitest'
import { callOf, resultOf } from '../../backend/models/index.ts'
import { getProjectInstructions, listChapters, listProjects } from '../novel/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

const novel = callOf('create_project', { title: 'Tides', genre: 'Mystery', description: 'A ferry town.' })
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
    novel,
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
