/*
 * Drives the assistant's tools through a scripted conversation and checks what they answer or what
 * the chapters then hold. Each test starts with a fresh conversation over a project with one
 * chapter, which `listChapters(...)[0]` picks out again later. Some tests call a single tool with
 * `talk.call`. The others script whole turns, in which `resultOf` takes an argument from the
 * result of an earlier call, and they wait for `settled()` before they look at the outcome.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { callOf, resultOf } from '../../../backend/models/index.ts'
import { createChapter, createProject, listChapters, markChapterSynced } from '../../novel/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

let talk: ScriptedConversation
let projectId: string
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      // Assigned from inside the transaction, because the scope returned below and the later
      // lookups in the tests need the id.
      projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
      createChapter(db, { projectId, title: 'Rain', outlineSummary: 'Mei plans the wedding.' })
    })
    return { scopeType: 'project', projectId }
  })
  // With automatic approval the scripted writes go through without a decision of the author.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

test('a search finds the chapter in whose outline the words stand', async () => {
  const [found] = await talk.call([{ name: 'find_documents', args: { query: 'wedding', in: 'text' } }])
  expect(found).toMatchObject({ totalMatches: 1 })
})

test('chapters are found by the title of their novel', async () => {
  const args = { kind: 'chapter', filter: { project: 'Tides' } }
  const [found] = await talk.call([{ name: 'find_documents', args }])
  expect(found).toMatchObject({ totalMatches: 1 })
})

test.each([
  [{ name: 'rain' }],
  [{ name: "The Pilot's Wife" }],
  [{ name: 'Bến cảng' }],
  [{ filter: { number: '2' } }],
])('a chapter is meant that reads like %j', async (wanted) => {
  // Plain string comparison would miss the first three: "rain" differs in case from "Rain", the
  // stored apostrophe is typographic while the wanted one is straight, and the stored Vietnamese
  // title is decomposed while the wanted one is composed. The number comes as text.
  await talk.database.writeTransaction((db) => {
    for (const title of ['The Pilot’s Wife', 'Bến cảng'.normalize('NFD')])
      createChapter(db, { projectId, title })
  })
  const [read] = await talk.call([{ name: 'read_document', args: { kind: 'chapter', ...wanted } }])
  expect(read).toHaveProperty('title')
})

test('a chapter planned in two texts keeps both, and is not changed to one of two', async () => {
  const plan = { summary: 'Mei leaves.', outlineSummary: 'Hobb burns the ferry.' }
  const create = {
    action: 'create',
    kind: 'chapter',
    parentId: resultOf('list_outline_nodes.items.0.ref'),
    // Some models write one for a list, and as a text.
    items: JSON.stringify({ ref: 'null', povAssetId: 'null', title: 'Flood', ...plan }),
  }
  const ref = resultOf('manage_outline_nodes.items.0.ref')
  // The same two texts that are joined on creation must be refused here, since an update could
  // otherwise overwrite the outline with just one of them.
  const update = { action: 'update', kind: 'chapter', parentId: 'null', items: [{ ref, ...plan }] }
  const calls = [create, update].map((args) => callOf('manage_outline_nodes', args))
  await talk.send('Plan', callOf('list_outline_nodes', {}), ...calls, { text: ['Done.'] })
  await talk.settled()
  expect(talk.toolAnswers().at(-1)).toContain('provide one intended summary')
  const outlines = talk.database
    .read((db) => listChapters(db, projectId))
    .map((chapter) => chapter.outlineSummary)
  // Both texts stand, joined by a blank line in the order summary, outline. It also shows that the
  // refused update left nothing behind.
  expect(outlines.at(-1)).toBe('Mei leaves.\n\nHobb burns the ferry.')
})

test('a chapter that was only listed keeps its outline until the model has seen what it replaces', async () => {
  const items = [{ ref: resultOf('list_chapters.items.0.ref'), summary: 'Mei plans the wedding. It rains.' }]
  const update = callOf('manage_outline_nodes', { action: 'update', kind: 'chapter', items })
  const outline = () => talk.database.read((db) => listChapters(db, projectId))[0]!.outlineSummary
  await talk.send('It rains, too.', callOf('list_chapters', {}), update, { text: ['Done.'] })
  await talk.settled()
  // The refusal carries the outline as it is now, and that is how the model gets to see what it
  // would replace.
  expect(talk.results(1)).toMatchObject([
    { code: 'CONFLICT', items: [{ summary: 'Mei plans the wedding.' }] },
  ])
  expect(outline()).toBe('Mei plans the wedding.')
  // The very same update passes this time, because the conflict of the turn before has shown the
  // old outline.
  await talk.send('Go on.', update, { text: ['Done.'] })
  await talk.settled()
  expect(outline()).toBe('Mei plans the wedding. It rains.')
})

test('what a chapter tells is recorded, and its outline can still be changed', async () => {
  const ref = resultOf('list_outline_nodes.items.0.ref')
  const list = [callOf('list_outline_nodes', {}), callOf('list_outline_nodes', { parentId: ref })]
  await talk.send('Look', ...list, { text: ['Done.'] })
  await talk.settled()
  // Happens outside the conversation, between the reading and the update, so the update below
  // fails if syncing a chapter makes what the model has read count as outdated.
  await talk.database.writeTransaction((db) =>
    markChapterSynced(db, projectId, listChapters(db, projectId)[0]!.id),
  )
  const items = [{ ref, summary: 'It rains.' }]
  const update = callOf('manage_outline_nodes', { action: 'update', kind: 'chapter', items })
  await talk.send('It rains.', update, { text: ['Done.'] })
  await talk.settled()
  expect(talk.database.read((db) => listChapters(db, projectId))[0]!.outlineSummary).toBe('It rains.')
})
