/*
 * Plays two turns of an English conversation with scripted tool calls, then searches the last
 * request to the model for Chinese. The first turn makes a novel with a character, a volume and
 * two chapters; the second reads them back and makes calls that can be refused. Because the last
 * request carries messages as well as tool descriptions, one search covers instructions, results
 * and refusals together.
 */
import { expect, test } from 'vitest'
import { callOf, resultOf } from '../backend/models/index.ts'
import { patchAppPreferences } from './shell/index.ts'
import { skillsSubsystem } from './skills/index.ts'
import { ScriptedConversation } from './tools/scripted-conversation.ts'
import './subsystems.ts'

/**
 * Han characters and full-width punctuation. With the `g` flag a failed match lists each run that
 * was found, and a clean text gives null.
 */
const CHINESE = /[\p{sc=Han}，。：；「」]+/gu

test('an author who reads no Chinese has a model that is told none', async () => {
  const talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      skillsSubsystem.seedBundledAgentSkills!(db)
      patchAppPreferences(db, { globalMemoryEnabled: true })
    })
    return { scopeType: 'global' }
  })
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const nodes = (kind: string, parentId: unknown, ...titles: string[]) =>
    callOf('manage_outline_nodes', {
      action: 'create',
      kind,
      parentId,
      items: titles.map((title) => ({ title })),
    })
  const read = (kind: string, name: string) => callOf('read_document', { kind, name, detail: true })
  // Despite its name this is the parent of the chapters: when they are created, the latest outline
  // result is that of the volume "Ebb".
  const rain = resultOf('manage_outline_nodes.items.0.ref')
  const ref = resultOf('prepare_chapter_sync.ref')
  // No event has the reference "nobody", so this change points at nothing.
  const unknown = { disposition: 'keep', eventRef: 'nobody' }
  await talk.send(
    'A novel about a ferry town.',
    callOf('create_project', { title: 'Tides', genre: 'suspense', description: 'Who took the letter?' }),
    callOf('manage_assets', {
      action: 'create',
      type: 'character',
      items: [{ name: 'Mei', coreSetting: 'Rows.' }],
    }),
    nodes('volume', null, 'Ebb'),
    nodes('chapter', rain, 'Rain', 'Fog'),
    callOf('replace_document', { kind: 'chapter', name: 'Rain', content: 'Mei left.' }),
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  await talk.send(
    'Look around.',
    callOf('read_project_metadata', {}),
    read('chapter', 'Rain'),
    read('project-rules', 'Writing rules'),
    read('chapter-outline', 'Fog'),
    read('pitch-section', 'premise'),
    callOf('list_chapters', {}),
    callOf('read_scene_state', { chapter: resultOf('list_chapters.items.1.ref') }),
    callOf('prepare_chapter_sync', { chapter: resultOf('list_chapters.items.0.ref') }),
    callOf('stage_chapter_story_change', {
      ref,
      ops: [{ section: 'events', action: 'append', change: unknown }],
    }),
    callOf('sync_chapter_story', { ref }),
    callOf('manage_memory', { action: 'create', quotes: ['I never said so.'] }),
    callOf('web_fetch', { urls: ['http://127.0.0.1/', 'ftp://example.com/'] }),
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  const { messages, tools } = talk.server.requests.at(-1)!.body
  // `JSON.stringify` leaves Chinese characters as they are, so the search still finds them.
  const told = JSON.stringify({ messages, tools })
  await talk.end()
  // The author's messages hold no such quote. That the code is there proves that refusals are part
  // of the text being searched.
  expect(told).toContain('QUOTE_NOT_FOUND')
  expect(told.match(CHINESE)).toBeNull()
})
