/*
 * Plays scripted conversations against a real database to pin down when manage_memory may keep,
 * change or drop a memory. Each test sends words of the author with the model's prepared answers,
 * waits until the run settles, decides on the proposal and then reads what was stored. The
 * conversation and the novel are made anew before each test and shared through two variables.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Answer } from '../../../backend/models/index.ts'
import { observeObject } from '../../assistant/calls/index.ts'
import { createChapter, createProject } from '../../novel/index.ts'
import { patchAppPreferences } from '../../shell/index.ts'
import { createAgentMemory, createUserMemory, listAgentMemories, storySubsystem } from '../../story/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

let talk: ScriptedConversation
let projectId: string
beforeEach(async () => {
  // The callback fills projectId before the session starts, as the session's scope needs it.
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => createProject(db, { title: 'Tides' }).id)
    return { scopeType: 'project', projectId }
  })
  storySubsystem.registerMemoryHandlers!(() => talk.database)
  // Even with this mode, the accepted memory calls below stop at waiting_user until decide is
  // called.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

/**
 * A scripted answer with a single manage_memory call. ref is left undefined for create, which has
 * no memory to point at yet.
 */
const memory = (action: string, quote: string, ref?: string): Answer => ({
  calls: [{ name: 'manage_memory', args: { action, quotes: [quote], ref } }],
})
/**
 * Ends a run after a decision. It is put into the answers before decide, because deciding lets the
 * run go on and ask for the next one.
 */
const DONE = { text: ['Noted.'] }
const kept = () => talk.database.read((db) => listAgentMemories(db, projectId).map(({ content }) => content))
/** As the model finds it in its context. */
const refIn = (messages: readonly { content?: unknown }[]): string =>
  /\[(d\w+)\] /.exec(JSON.stringify(messages))?.[1] ?? ''

test('only what the author has said is remembered, and only with the author', async () => {
  await talk.send('Hello', { text: ['Shall I avoid dreams?'] })
  await talk.settled()
  await talk.send(
    'From now on, no dreams.',
    memory('create', 'Shall I avoid dreams?'),
    memory('create', 'no dreams.'),
  )
  // The first two calls are refused, one for quoting the assistant and one for quoting part of a
  // sentence. The run then goes on to this third one, which stops for the author.
  talk.answers.push(memory('create', 'From now on,  no dreams.'))
  expect(await talk.settled()).toBe('waiting_user')
  // Just two answers so far, as the third call is still waiting for its decision.
  expect(talk.toolAnswers().map((text) => text.includes('QUOTE_NOT_FOUND'))).toEqual([true, true])
  talk.answers = [DONE]
  await talk.decide(true)
  expect(kept()).toEqual(['From now on,  no dreams.'])
})

test('a whole paragraph is remembered as its author wrote it, and a part of one leads to the whole', async () => {
  // The curly apostrophe matters: the second quote below has a straight one and must still be
  // matched, and the stored text must have the curly one again.
  const said = 'Remember that Crisp doesn’t take off his gloves.'
  await talk.send(
    `Hello.\n\n${said}\n\nThanks.`,
    memory('create', "Crisp doesn't take off his gloves."),
    memory('create', said.replace('’', "'")),
  )
  expect(await talk.settled()).toBe('waiting_user')
  // The first quote lacks 'Remember that', so it is refused, but the result names the whole
  // paragraph for the model to quote next.
  expect(talk.results()[0]).toMatchObject({ closest: said })
  talk.answers = [DONE]
  await talk.decide(true)
  expect(kept()).toEqual([said])
})

test('a memory that its author has set right changes only by newer words of theirs', async () => {
  await talk.send('No dreams.', memory('create', 'No dreams.'))
  await talk.settled()
  talk.answers = [DONE]
  await talk.decide(true)
  const [{ id } = { id: '' }] = talk.database.read((db) => listAgentMemories(db, projectId))
  // Said before the author edits the memory, so it is older than the edit when it is quoted later.
  await talk.send('Prologues are fine.', DONE)
  await talk.settled()
  await talk.ask('agentMemoryUpdate', { id, content: 'Dreams only at sea.' })

  // The answer is a function because the ref is known only from the messages the model is sent.
  // 'Go' is newer than the edit, but the quoted words are not, so the update is refused.
  await talk.send('Go', (messages) => memory('update', 'Prologues are fine.', refIn(messages)), DONE)
  expect(await talk.settled()).toBe('completed')
  expect(talk.toolAnswers().at(-1)).toContain('Only newer words')
  // These words come after the edit, so now the deletion gets as far as a proposal.
  await talk.send('Forget the dreams.', (messages) => memory('delete', 'Forget the dreams.', refIn(messages)))
  expect(await talk.settled()).toBe('waiting_user')
  // The card names the memory by the author's corrected text, not by the first one.
  expect((await talk.proposal()).change!.things).toMatchObject([{ name: 'Dreams only at sea.' }])
  talk.answers = [DONE]
  await talk.decide(true)
  expect(kept()).toEqual([])
})

test('a memory that holds from a chapter on goes on to do so, unless the author wants it otherwise', async () => {
  const later = await talk.database.writeTransaction((db) => {
    const { id } = createChapter(db, { projectId, title: 'Rain' })
    db.prepare("UPDATE chapters SET text_hash = 'It rains.'").run()
    createAgentMemory(db, { projectId, content: 'Wren is the thief.', visibleFromChapterId: id }, null)
    return id
  })
  // Reads the chapter from which each memory holds, or null for one that holds throughout.
  const from = () =>
    talk.database.read((db) => listAgentMemories(db, projectId).map((each) => each.visibleFromChapterId))
  // Many models have to name every field, and say null where they mean nothing.
  const update = (quote: string, visibleFromChapterId: string | null) => (messages: readonly object[]) => ({
    calls: [
      {
        name: 'manage_memory',
        args: { action: 'update', quotes: [quote], ref: refIn(messages), visibleFromChapterId },
      },
    ],
  })
  // The order counts. Null in the first round leaves the chapter as it was, so the second still
  // has one to remove, which it does with an empty string.
  for (const [quote, anchor, expected] of [
    ['Wren stole the letter.', null, later],
    ['Everybody knows that Wren stole it.', '', null],
  ] as const) {
    await talk.send(quote, update(quote, anchor))
    expect(await talk.settled()).toBe('waiting_user')
    talk.answers = [DONE]
    await talk.decide(true)
    expect(kept()).toEqual([quote])
    expect(from()).toEqual([expected])
  }
})

test('no memory is kept for a chapter that was deleted while its author was asked', async () => {
  // Returns the ref that observeObject gives for the chapter, not the chapter's id, as the model
  // can name only what was observed in its session.
  const visibleFromChapterId = await talk.database.writeTransaction((db) => {
    const { id } = createChapter(db, { projectId, title: 'Rain' })
    const scope = { sessionId: talk.sessionId, scopeType: 'project', projectId } as const
    return observeObject(db, scope, 'chapter', id, 1)
  })
  const args = { action: 'create', quotes: ['Wren is the thief.'], visibleFromChapterId }
  await talk.send('Wren is the thief.', { calls: [{ name: 'manage_memory', args }] })
  expect(await talk.settled()).toBe('waiting_user')
  // Falls between the proposal and the decision: the chapter was there when the call was resolved,
  // so the refusal has to come from a check made at writing.
  await talk.database.writeTransaction((db) => db.prepare('UPDATE chapters SET deleted_at = 1').run())
  talk.answers = [DONE]
  await talk.decide(true)
  expect(talk.toolAnswers().at(-1)).toContain('OBJECT_UNAVAILABLE')
  expect(kept()).toEqual([])
})

test('an answer to a question is the newest word of its author', async () => {
  const { id } = await talk.database.writeTransaction((db) =>
    createAgentMemory(db, { projectId, content: 'No dreams.' }, null),
  )
  const question = { question: 'Dreams?', options: [{ label: 'Only at sea' }, { label: 'None' }] }
  await talk.send('Go', { calls: [{ name: 'ask', args: { questions: [question] } }] })
  expect(await talk.settled()).toBe('waiting_user')
  // The edit comes after 'Go' and after the question, but before the answer. Only the answer is
  // newer than the edit and can carry the update.
  await talk.ask('agentMemoryUpdate', { id, content: 'No dreams at all.' })
  // A reply to a question is quoted as one line made of the question and the chosen answer. It is
  // set before the response is sent, since that lets the run go on.
  talk.answers = [(messages) => memory('update', 'Question: Dreams? Answer: Only at sea', refIn(messages))]
  const [{ interactionId } = { interactionId: '' }] = await talk.cards()
  const answers = [{ question: 'Dreams?', answers: ['Only at sea'] }]
  // interactionId ties the reply to the open question card, so it has to be read from the cards
  // first.
  await talk.ask('aiAssistantAskRespond', { ...talk.run, interactionId, answers })
  expect(await talk.settled()).toBe('waiting_user')
  talk.answers = [DONE]
  await talk.decide(true)
  expect(kept()).toEqual(['Question: Dreams? Answer: Only at sea'])
})

test('what holds for all novels is told only while its author wants that', async () => {
  await talk.database.writeTransaction((db) => createUserMemory(db, 'Short sentences.', null))
  // Both rounds share one conversation, with the setting turned on and then off. The second passes
  // only if the memory is also absent from the messages carried over from the first.
  for (const globalMemoryEnabled of [true, false]) {
    await talk.database.writeTransaction((db) => patchAppPreferences(db, { globalMemoryEnabled }))
    await talk.send('Go', DONE)
    await talk.settled()
    // Looks at the latest request alone, as the one from the first round does contain the memory.
    const told = JSON.stringify(talk.server.requests.at(-1)!.messages).includes('Short sentences.')
    expect(told).toBe(globalMemoryEnabled)
  }
})
