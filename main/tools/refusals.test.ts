/*
 * Checks when the assistant refuses to start, continue or summarize, and what the author gets to
 * read then. Each test has its own scripted conversation, whose queued answers stand for the
 * model, and talks to it through the same requests that the app answers. Where a refusal depends
 * on timing, the test first waits until an answer is visibly under way and only then interrupts or
 * stops it.
 */
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import { assistantSubsystem } from '../assistant/index.ts'
import { insertCompactionCheckpoint } from '../assistant/record/index.ts'
import { assistantImages } from '../shell/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
})
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
/**
 * The pause keeps this answer running long enough for a test to step in before it is complete.
 */
const LONG = { text: ['A ', 'long ', 'answer.'], pauseMs: 500 }
/**
 * Turns a rejection into its message and a success into undefined, so toBeUndefined() below means
 * that the request was accepted.
 */
const refusalOf = (request: Promise<unknown>) =>
  request.then(
    () => undefined,
    (error: Error) => error.message,
  )

/** Sends a message with a picture. */
async function show(replaceMessageId?: string) {
  const picture = sharp({ create: { width: 30, height: 20, channels: 3, background: 'navy' } }).png()
  const { id } = await assistantImages().import('Tower.png', await picture.toBuffer())
  // Without replaceMessageId this is a new message; with it, the message of that id is edited.
  const message = { userMessageId: crypto.randomUUID(), content: 'Look', imageIds: [id], replaceMessageId }
  const { sessionId, model } = talk
  const { runId } = await talk.ask('aiAssistantRunCreate', { sessionId, ...message, model })
  // The run was created by a direct request, so its id is stored here for the helpers of talk that
  // follow the current run.
  talk.runId = runId
}
const see = (supportVisual: boolean) =>
  talk.ask('modelProviderUpdate', { id: talk.model.providerId, supportVisual })

test('a picture that a summary stands for shuts out no model', async () => {
  await see(true)
  talk.answers = [DONE]
  await show()
  await talk.settled()
  await talk.database.writeTransaction((db) => {
    // The checkpoint reaches up to the last stored part, so the picture lies within what the
    // summary covers and no part is retained beside it.
    const last = db.prepare('SELECT max(ordinal) FROM ai_assistant_message_parts').pluck().get() as number
    const summary = { summary: '## Goal\nA tower.', sourceHash: 'h', retainedPartIds: [], executionFacts: [] }
    insertCompactionCheckpoint(db, { sessionId: talk.sessionId, coversThroughOrdinal: last, ...summary })
  })
  // From here on the model can't see pictures. The next message is accepted only if the summarized
  // picture no longer counts.
  await see(false)
  expect(await refusalOf(talk.send('And now?', DONE))).toBeUndefined()
})

test('an edited message that is refused stops no answer', async () => {
  await talk.send('One', DONE)
  await talk.settled()
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // A minute of pause makes sure that this answer is still going when the edit is refused.
  await talk.send('Two', { ...LONG, pauseMs: 60_000 })
  // Edits the first message, which would replace everything after it, the running answer included.
  // The refusal has to come before anything is stopped.
  expect(await refusalOf(show(messages[0]!.id))).toContain('IMAGE_MODEL_REQUIRED')
  expect(await talk.status()).toBe('running')
})

test('an English author reads in English why an answer cannot go on', async () => {
  await talk.send('One', LONG)
  // Waits for the first piece of text, so that there is a begun answer to break off.
  await expect.poll(async () => JSON.stringify(await talk.events())).toContain('A ')
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  // The provider changes its API mode between the break and the request to go on.
  await talk.ask('modelProviderUpdate', { id: talk.model.providerId, apiMode: 'responses' })
  const interrupted = { sessionId: talk.sessionId, sourceRunId: talk.runId }
  // The range covers the common Chinese characters, none of which may appear in the message.
  expect(await refusalOf(talk.ask('aiAssistantRunContinue', interrupted))).not.toMatch(/[\u4e00-\u9fff]/)
})

test('an answer goes on only once it is known what its calls have written', async () => {
  await talk.send('One', { calls: [{ name: 'list_projects', args: {} }] }, LONG)
  await expect.poll(async () => JSON.stringify(await talk.events())).toContain('A ')
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  // Rewrites the stored call as one that edits a document, with the outcome given. The call that
  // really ran only lists projects, so both outcomes can be tried on one interrupted run without a
  // real write.
  const endOfWrite = (outcome: string) =>
    talk.database.writeTransaction((db) =>
      db
        .prepare(
          "UPDATE ai_assistant_message_parts SET tool_name = ?, execution_outcome = ? WHERE kind = 'tool'",
        )
        .run('edit_document', outcome),
    )
  const goOn = { sessionId: talk.sessionId, sourceRunId: talk.runId }
  // Nobody can tell whether the edit took place, and going on might repeat it. Once the outcome is
  // not_started, the same request is accepted.
  await endOfWrite('interrupted_unknown')
  expect(await refusalOf(talk.ask('aiAssistantRunContinue', goOn))).toContain('OUTCOME_UNKNOWN')
  await endOfWrite('not_started')
  expect(await refusalOf(talk.ask('aiAssistantRunContinue', goOn))).toBeUndefined()
})

test('an author reads why the provider has refused a message', async () => {
  const message = 'Your organization must be verified to use this model.'
  await talk.send('Hi', { status: 403, body: { error: { message } } })
  expect(await talk.settled()).toBe('error')
  const { turns } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The provider's own sentence arrives unchanged and marked as a quote, next to a code for the
  // kind of failure.
  expect(turns[0]!.end).toMatchObject({ code: 'permission_denied', message, isQuote: true })
})

test('the next message asks the same server for the model that its author has entered since', async () => {
  const unknown = { status: 404, body: { error: { code: 'model_not_found', message: 'No such model.' } } }
  const refused = { status: 401, body: { error: { message: 'Incorrect API key provided' } } }
  // Sends no model along, unlike show, so the choice is left to the program. That choice is what
  // this test is about.
  const say = async (answer: Answer) => {
    talk.answers = [answer]
    const message = { sessionId: talk.sessionId, userMessageId: crypto.randomUUID(), content: 'Hi' }
    talk.runId = (await talk.ask('aiAssistantRunCreate', message)).runId
    return talk.settled()
  }
  const enter = (defaultModel: string) =>
    talk.ask('modelProviderUpdate', { id: talk.model.providerId, defaultModel })
  const lastModel = () => talk.server.requests.at(-1)!.body.model
  await talk.send('Hi', DONE)
  await talk.settled()
  const first = lastModel()
  await enter('better')
  // Whatever else goes wrong, the conversation stays with its own.
  expect([await say(refused), await say(DONE), lastModel()]).toEqual(['error', 'completed', first])
  // Only the 404 for an unknown model moves the conversation on. After the 401 above it kept its
  // first model, though "better" had already been entered; here the next request asks for
  // "better".
  expect([await say(unknown), await say(DONE), lastModel()]).toEqual(['error', 'completed', 'better'])
  await enter(String(first))
})

test('an author who wants a summary hears that the model failed, and can stop it', async () => {
  // Eight turns of about 1,920 characters each, 1,140 asked and 780 answered, give some 15,000
  // characters to summarize.
  for (let turn = 0; turn < 8; turn++) {
    const answer = { text: ['It goes out. '.repeat(60)] }
    await talk.send(`${turn} ${'The tide comes in. '.repeat(60)}`, answer)
    await talk.settled()
  }
  const { sessionId } = talk
  // The first attempt takes the 401, the second the slow answer.
  talk.answers = [{ status: 401, body: { error: { message: 'Incorrect API key provided' } } }, LONG]
  const sumUp = () => talk.ask('aiAssistantSessionCompact', { sessionId })
  expect(await refusalOf(sumUp())).toMatch(/authentication_required.*Incorrect API key provided/)
  const outcome = sumUp()
  // An empty queue shows that the second attempt has reached the model. Stopping earlier could
  // find nothing to stop.
  await expect.poll(() => talk.answers).toEqual([])
  expect(await talk.ask('aiAssistantRunStop', { sessionId })).toEqual({ stopped: true })
  // A stopped summary resolves with a reason, whereas the failed one above rejects.
  expect(await outcome).toMatchObject({ reason: 'stopped' })
})
