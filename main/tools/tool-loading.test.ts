/*
 * Checks which tools go along with each request to the model. Scripted answers drive a
 * conversation, and the tool lists are then read from the recorded requests, so the order of the
 * requests matters in each test. The tests cover loading by name and by use, small context
 * windows, and the size of the list.
 */
import { afterEach, expect, test } from 'vitest'
import { type Answer, callOf } from '../../backend/models/index.ts'
import { insertCompactionCheckpoint } from '../assistant/record/index.ts'
import { estimateTokensFromText } from '../models/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../novel/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
let chapterId: string

/**
 * Sets chapterId as a side effect, so a test can use it only after awaiting this.
 */
const inNovel = () =>
  ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      chapterId = createChapter(db, { projectId: id, title: 'Ebb' }).id
      return id
    })
    return { scopeType: 'project', projectId }
  })

/** The tools of each request, in their order. */
const offered = () =>
  talk.server.requests.map(({ body }) =>
    (body as { tools: { function: { name: string } }[] }).tools.map((tool) => tool.function.name),
  )
/**
 * DONE is added as the last answer, so that the run can finish after the scripted calls.
 */
async function say(...answers: Answer[]) {
  await talk.send('Go', ...answers, DONE)
  expect(await talk.settled()).toBe('completed')
}

test('a model that reads little at once has room for what it writes by', async () => {
  talk = await inNovel()
  await talk.ask('modelProviderUpdate', { id: talk.model.providerId, contextWindowTokens: 8000 })
  // The model calls a tool that its first request did not offer. The call brings the asset tools
  // into the second request.
  await say(callOf('list_assets', {}))
  const [first = [], second = []] = offered()
  expect([first.includes('replace_document'), first.includes('list_assets')]).toEqual([true, false])
  expect(second).toContain('manage_assets')
})

test('tools that few messages need are loaded once, behind the others, for the whole conversation', async () => {
  talk = await inNovel()
  const load = (...toolNames: string[]) => callOf('load_tools', { toolNames })
  // An unknown name is reported but does not keep the known one from loading. The second call is
  // refused because loading is limited.
  await say(load('manage_chapter_plans', 'fly'), load())
  const [first = [], second = []] = offered()
  // The earlier list has to remain an exact prefix: new tools are added behind it, and nothing
  // moves.
  expect(second.slice(0, first.length)).toEqual(first)
  // Only the first was asked for; the others are loaded with it as its group.
  expect(second.slice(first.length)).toEqual([
    'manage_chapter_plans',
    'list_character_knowledge',
    'prepare_chapter_sync',
    'sync_chapter_story',
    'stage_chapter_story_change',
  ])
  const [loaded, refused] = talk.results()
  expect(loaded).toMatchObject({
    errors: [expect.stringMatching(/^Unknown tool: 'fly'. Available tools: \[/)],
  })
  expect(refused).toMatchObject({ ok: false, code: 'DISCOVERY_LIMIT' })

  // One that the model knows from elsewhere runs at once, and comes with its group.
  await say(callOf('list_plotlines', {}))
  expect(talk.results().at(-1)).toMatchObject({ items: [] })
  const { database, sessionId } = talk
  await database.writeTransaction((db) => {
    // The checkpoint covers every part so far, including the calls that loaded the tools. The
    // request after it must still offer them in the same order.
    const last = db.prepare('SELECT max(ordinal) FROM ai_assistant_message_parts').pluck().get() as number
    const summary = { summary: '## Goal\nA novel.', sourceHash: '', retainedPartIds: [], executionFacts: [] }
    insertCompactionCheckpoint(db, { sessionId, coversThroughOrdinal: last, ...summary })
  })
  await say()
  expect(offered().at(-1)!.slice(0, second.length)).toEqual(second)
  expect(offered().at(-1)!.slice(second.length)).toContain('manage_plotlines')

  // Nobody needs to see how the assistant finds its tools.
  const { turns } = await talk.ask('aiAssistantChatHydrate', { threadId: sessionId })
  const shown = turns.flatMap(({ items }) =>
    items.flatMap((item) => (item.kind === 'tool' ? item.toolName : [])),
  )
  // The two load_tools calls are left out of what the author sees.
  expect(shown).toEqual(['list_plotlines'])
})

test('a novel that a conversation has made brings along what it is made of', async () => {
  talk = await ScriptedConversation.start(async () => ({ scopeType: 'global' }))
  // Lets create_project run without waiting for the author, so that one run holds both requests:
  // the one before the novel exists and the one after.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  await say(callOf('create_project', { title: 'Tides', genre: 'fantasy' }))
  const [before, after] = offered()
  for (const name of ['manage_assets', 'manage_plotlines', 'manage_outline_nodes']) {
    expect(before).not.toContain(name)
    expect(after).toContain(name)
  }
})

test('the tools of a request in a novel take half of what all of them would', async () => {
  talk = await inNovel()
  await say()
  const { tools } = talk.server.requests[0]!.body as { tools: object[] }
  // Measures the serialized list as it was sent, names, descriptions and schemas together, so a
  // longer description can break this limit too.
  expect(estimateTokensFromText(JSON.stringify(tools))).toBeLessThan(4000)
})

test('a model that reads 12,000 tokens at once answers a question about a short chapter', async () => {
  talk = await inNovel()
  await talk.ask('modelProviderUpdate', { id: talk.model.providerId, contextWindowTokens: 12_000 })
  // The sentence has 55 characters with its space, so the chapter comes to 7,700. It has to reach
  // the model whole, apart from the space at the end.
  const text = 'The tide went out, and nobody on the quay said a word. '.repeat(140)
  await requireChapterDocumentService().applyProseEdit(chapterId, { mode: 'append', text, writer: 'author' })
  await say(callOf('read_document', { kind: 'chapter', name: 'Ebb' }))
  expect(talk.toolAnswers().at(-1)).toContain(text.trim())
})
