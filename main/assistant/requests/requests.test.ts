/*
 * Drives the assistant from outside, by the requests a page would send, against a local model
 * server with scripted answers and a fresh in-memory database for each test. Tests queue answers,
 * send messages and then compare three views of the result: what the model was sent, what was
 * pushed to the windows and what a later read returns. The server outlives the single tests, so
 * those that count its requests remember where they began or start a server of their own. Much
 * happens in the background, so expectations are polled before the next step is taken.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../../backend/models/index.ts'
import type { AssistantMessage, PushedEvent } from '../../../shared/assistant/index.ts'
import { RECEIVED_NOTICE } from '../../../shared/research/index.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers, setPushTargets } from '../../ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../../models/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  runtimeAdmissionGate,
  selectAccountDataPaths,
} from '../../runtime/index.ts'
import { assistantImages } from '../../shell/index.ts'
import { executionSupervisor } from '../calls/index.ts'
import { assistantSubsystem } from '../index.ts'

let database: LocalDatabase
let server: ModelServer
/**
 * A queue from which the server takes one answer per request. It is read through a closure, so a
 * test may replace the whole list at any time, even while a run is going on.
 */
let answers: Answer[]
let pushed: PushedEvent[]
let model: { providerId: string; modelId: string }

/**
 * One folder serves the whole file. The database is in memory, but imported pictures are real
 * files and need a place.
 */
const folder = mkdtempSync(join(tmpdir(), 'requests-'))
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))

beforeAll(async () => {
  configureDataProfile(false, folder)
  accountRuntime.select('mei')
  selectAccountDataPaths('mei')
  // Keys are turned into bytes and back unchanged, which spares the tests a key store of the
  // platform.
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  // With the queue empty the server answers 500, so a request that a test did not expect fails
  // instead of hanging.
  server = await startModelServer({ answers: () => answers.shift() ?? { status: 500 } })
  // Keeps the stream of run events and news, and drops other channels such as the changed
  // summaries.
  setPushTargets(() => [
    { push: (channel, payload) => channel === 'aiAssistantStream' && pushed.push(payload as PushedEvent) },
  ])
})
afterAll(() => server.close())

beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  pushed = []
  // Handlers must be registered before the provider and the session are created, as both are made
  // through page requests.
  modelsSubsystem.registerProviderHandlers!(() => database)
  assistantSubsystem.registerAiAssistantHandlers!(() => database)
  model = { providerId: (await addProvider('Mine')).id, modelId: 'm' }
  // Most helpers below rely on this fixed session id.
  await askAsPage('aiAssistantCreateSession', { scopeType: 'global', id: 's' })
})
afterEach(async () => {
  // Runs are cancelled and flushed before the handlers go and the database closes, because a run
  // still under way would write into a closed database.
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  clearAccountIpcHandlers()
  database.close()
})

const addProvider = (name: string) =>
  askAsPage('modelProviderCreate', {
    name,
    type: 'custom',
    baseUrl: server.url,
    apiKey: 'k',
    defaultModel: 'm',
  })
/**
 * A new message id for each call makes each one a new message. A test passes its own id to repeat
 * a message or to replace it later.
 */
const send = (content: string, userMessageId: string = crypto.randomUUID()) =>
  askAsPage('aiAssistantRunCreate', { sessionId: 's', userMessageId, content, model })
/**
 * Takes the first summary and expects that there is one; reading a field of it fails if no run
 * exists yet.
 */
const summary = async () => (await askAsPage('aiAssistantRunSummariesList'))[0]!
const until = (status: string) => expect.poll(async () => (await summary()).status).toBe(status)
/**
 * A part that is not text counts as an empty string, so a message with just a picture reads as ''.
 */
const textOf = (message?: AssistantMessage) =>
  message?.parts.map((part) => (part.type === 'text' ? part.content : '')).join('')
const textOfRequest = ({ messages: sent }: ModelServer['requests'][number]) => JSON.stringify(sent)
const messages = async () =>
  (await askAsPage('aiAssistantChatHydrate', { threadId: 's' })).messages.map(textOf)
/**
 * Undefined until the first words arrive, which is why tests poll it. It looks at the whole test
 * so far, so after an earlier answer it is already set and the text itself must be compared.
 */
const said = () =>
  pushed.findLast((event) => event.type === 'journal' && event.event.eventType === 'text_snapshot')

test('the model knows what was said before, and a message sent twice is asked once', async () => {
  answers = [{ text: ['Hello, ', 'Mei.'], usage: { input: 7, output: 3 } }, { text: ['You said hi.'] }]
  // Earlier tests have left requests on the shared server, so the count is remembered and cut off
  // below.
  const asked = server.requests.length
  const { runId } = await send('Hi', 'message')
  // The second send has the same message id and gets the run of the first. That no extra request
  // was made shows below, where the two sends and the later question add up to two requests.
  expect((await send('Hi', 'message')).runId).toBe(runId)
  await until('completed')
  expect((await summary()).lastUsage).toMatchObject({ inputTokens: 7, outputTokens: 3 })
  await send('What did I say?')
  await until('completed')
  const source = '[message_source {"version":1,"origin":"author"}]\n'
  // Leaves out the first and the last message of each request and compares what lies between, here
  // the conversation itself.
  const heard = server.requests
    .slice(asked)
    .map(({ messages }) => messages.slice(1, -1).map(({ content }) => content))
  expect(heard).toEqual([[`${source}Hi`], [`${source}Hi`, 'Hello, Mei.', `${source}What did I say?`]])
  expect(await messages()).toEqual(['Hi', 'Hello, Mei.', 'What did I say?', 'You said hi.'])
  expect(await askAsPage('aiAssistantListSessions', { scopeType: 'global' })).toMatchObject([
    { title: 'Greeting' },
  ])
  const journal = await askAsPage('aiAssistantRunJoin', { sessionId: 's', runId })
  const live = pushed.flatMap((event) => (event.type === 'journal' ? [event.event] : []))
  // The live events may hold more than the journal of the first run, since the second run was
  // pushed too. What is read later must be contained in what was pushed.
  expect(live).toEqual(expect.arrayContaining(journal))
})

/** It is never heard to its end, however slow the machine is. */
const ENDLESS = { text: Array.from({ length: 20_000 }, (_, i) => `${i} `), pauseMs: 5 }

// Each row gives a way to end the answer, the status expected from it and the call that does it:
// one through a page request, the other directly in the program.
test.each([
  ['stopped by its author', 'cancelled', () => askAsPage('aiAssistantRunStop', { sessionId: 's' })],
  ['ended by the program', 'interrupted', async () => assistantSubsystem.cancelAssistantTasks!()],
])('%s in mid-sentence, an answer keeps its words', async (_how, status, end) => {
  answers = [ENDLESS]
  await send('Count')
  // Without a first snapshot the run could be ended before it had any words to keep.
  await expect.poll(said).toBeTruthy()
  await end()
  await assistantSubsystem.abortAndFlushAllRuns!()
  expect(assistantSubsystem.countActiveAiAssistantTasks!()).toBe(0)
  // An answer that its author stopped is finished for good, while one that the program broke off
  // may be continued.
  expect(await summary()).toMatchObject({ status, canContinue: status === 'interrupted' })
  const shown = said()
  const [, kept] = await messages()
  // The endless answer counts upwards from 0, so the start shows that the first words were kept.
  // How far it got depends on the machine.
  expect(kept).toMatch(/^0 /)
  // The last snapshot pushed carries the same text as the stored message and is marked final, so a
  // window needs no reload to agree with the database.
  expect(shown).toMatchObject({ event: { payload: { text: kept, phase: 'final' } } })
})

test('deleted in mid-sentence, a conversation is gone, and its answer with it', async () => {
  answers = [ENDLESS]
  await send('Count')
  await expect.poll(said).toBeTruthy()
  expect(await askAsPage('aiAssistantDeleteSession', { sessionId: 's' })).toEqual({ drained: true })
  expect(assistantSubsystem.countActiveAiAssistantTasks!()).toBe(0)
  expect(await askAsPage('aiAssistantRunSummariesList')).toEqual([])
  // Looks into the table itself, because a summary list could be empty while events of the deleted
  // run were left behind.
  expect(database.read((db) => db.prepare('SELECT * FROM ai_assistant_run_events').all())).toEqual([])
})

test('no answer begins while the program is about to go down, and none goes on unknown to it', async () => {
  answers = [{ text: ['Hello.'] }, ENDLESS]
  await send('Hi')
  await until('completed')
  const asked = server.requests.length
  // Holds the gate exclusively, as a program about to go down would, so that the run created next
  // is stored but not admitted.
  const hold = runtimeAdmissionGate.tryAcquireExclusive()!
  await send('Count')
  // Gives a run that ignores the gate time to reach the server. The request count must not have
  // moved.
  await new Promise((later) => setTimeout(later, 200))
  expect(server.requests.length).toBe(asked)
  hold.release()
  // The snapshot of 'Hello.' is already there, so the poll waits for a text that begins with 0,
  // which the endless answer alone has.
  await expect
    .poll(said)
    .toMatchObject({ event: { payload: { text: expect.stringMatching(/^0 /) as string } } })
  // The running answer holds a lease that the gate can see. Once the stop request has been
  // answered the lease must be gone, without further waiting.
  expect(runtimeAdmissionGate.leasedKinds()).toEqual(['assistant_run'])
  await askAsPage('aiAssistantRunStop', { sessionId: 's' })
  expect(runtimeAdmissionGate.leasedKinds()).toEqual([])
})

test('a turn that fails says why, also without a word', async () => {
  // The provider refuses the key, and the 401 has to come out as a code that the page can explain.
  answers = [{ status: 401, body: { error: { message: 'Wrong key: $key' } } }]
  await send('Hi')
  await until('error')
  expect(await summary()).toMatchObject({ errorCode: 'authentication_required' })
  // Just the question remains: a run that failed before its first word leaves no empty answer
  // behind.
  expect(await messages()).toEqual(['Hi'])
  // A run that does not belong to the named session is reported as not found.
  await expect(askAsPage('aiAssistantRunJoin', { sessionId: 'other', runId: 'r' })).rejects.toThrow(
    'NOT_FOUND',
  )
})

test('no other model hears of a conversation by itself, not even when its own is gone', async () => {
  answers = [{ text: ['Hello.'] }]
  await send('Hi')
  await until('completed')
  // A second provider offers itself as a replacement, so the refusal below cannot come from a lack
  // of choices.
  await addProvider('Another')
  await askAsPage('modelProviderDelete', { id: model.providerId })
  // Names no model, so the request depends on the one the conversation had, whose provider has
  // just been deleted. It must fail rather than turn to the other provider.
  await expect(
    askAsPage('aiAssistantRunCreate', { sessionId: 's', userMessageId: 'x', content: 'And now?' }),
  ).rejects.toThrow('The selected model provider does not exist.')
})

test('what was interrupted goes on behind the half sentence, with its own model, once', async () => {
  // Three pieces with a pause between them leave time to interrupt after the first.
  answers = [{ text: ['Rain fell ', 'on the ', 'ferry.'], pauseMs: 30 }]
  const { runId: sourceRunId } = await send('A scene, please.')
  await expect.poll(said).toBeTruthy()
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  // The half sentence is read back instead of being written out, as one more piece may have
  // arrived before the cancel.
  const [, half] = await messages()
  const other = { name: 'Other', type: 'custom', apiKey: 'k', defaultModel: 'other' } as const
  const { id: providerId } = await askAsPage('modelProviderCreate', { ...other, baseUrl: server.url })
  // Makes another model the preferred one. The continuation must still go to model 'm', with which
  // the answer began.
  await askAsPage('modelProviderSetWorkloadOverride', { profile: 'daily_driver', providerId })

  answers = [{ text: ['and it was late.'] }]
  const asked = server.requests.length
  // Sent together, as by two windows or a double click. Both must get the same run, and the server
  // must see a single request.
  const [first, second] = await Promise.all([
    askAsPage('aiAssistantRunContinue', { sessionId: 's', sourceRunId }),
    askAsPage('aiAssistantRunContinue', { sessionId: 's', sourceRunId }),
  ])
  expect(second).toEqual(first)
  await until('completed')
  expect(await messages()).toEqual(['A scene, please.', half, 'and it was late.'])
  const [request, ...others] = server.requests.slice(asked)
  expect(others).toEqual([])
  expect(request).toMatchObject({ body: { model: 'm' } })
  // Of the last three messages the question is skipped. Behind it come the broken answer with its
  // mark and a notice from the user's side, so the model knows that its words were cut off.
  const [, broken, notice] = request!.messages.slice(-3)
  expect(broken).toMatchObject({ role: 'assistant', content: `${half}\n[unfinished]` })
  expect(notice).toMatchObject({ role: 'user', content: expect.stringContaining('刚才中断过') as string })

  // Twenty more turns add 40 messages to the 3 already there, 43 in all. That is more than one
  // page, so the paging below can be checked.
  for (let count = 0; count < 20; count++) {
    answers = [{ text: ['Yes.'] }]
    await send(`And ${count}?`)
    await until('completed')
  }
  // The first question is still sent after twenty further turns, directly behind the opening
  // message.
  expect(server.requests.at(-1)!.messages[1]?.content).toContain('A scene, please.')
  const latest = await askAsPage('aiAssistantChatHydrate', { threadId: 's' })
  // Of the 43 messages the newest 40 make up the first page. The oldest of them serves as the mark
  // for the next, which holds the remaining 3, so the mark itself is not repeated.
  expect(latest).toMatchObject({ hasOlder: true, messages: { length: 40 } })
  const older = await askAsPage('aiAssistantChatHydrate', { threadId: 's', before: latest.messages[0]!.id })
  expect(older).toMatchObject({ hasOlder: false, messages: { length: 3 } })
  // This is the continuation, which has completed, so there is nothing left to go on with.
  await expect(
    askAsPage('aiAssistantRunContinue', { sessionId: 's', sourceRunId: first.runId }),
  ).rejects.toThrow('NOT_CONTINUABLE')
})

test('interrupted again before its next word, an answer goes on from there', async () => {
  const interrupt = async () => {
    assistantSubsystem.cancelAssistantTasks!()
    await assistantSubsystem.abortAndFlushAllRuns!()
  }
  // The long pause makes sure that the interruption comes after the first piece and before the
  // second, so the text can be written out below.
  answers = [{ text: ['Rain fell ', 'on the ferry.'], pauseMs: 300 }]
  const { runId: first } = await send('A scene, please.')
  await expect.poll(said).toBeTruthy()
  await interrupt()
  // A minute of silence lies far beyond the length of the test, so the second run is interrupted
  // before it has said anything.
  answers = [{ text: ['Never said.'], pauseMs: 60_000 }]
  const { runId: second } = await askAsPage('aiAssistantRunContinue', { sessionId: 's', sourceRunId: first })
  await interrupt()

  const { latestRunId, turns } = await askAsPage('aiAssistantChatHydrate', { threadId: 's' })
  expect(latestRunId).toBe(second)
  // The second run has no message of its own. It appears among the turns because the latest run is
  // added to the newest page in any case.
  expect(turns.map(({ runId, end }) => [runId, end?.status])).toEqual([
    [first, 'interrupted'],
    [second, 'interrupted'],
  ])
  answers = [{ text: ['on the ferry.'] }]
  // Goes on from the silent run, not from the one that spoke, and still has to follow the first
  // half.
  await askAsPage('aiAssistantRunContinue', { sessionId: 's', sourceRunId: second })
  await until('completed')
  // Three messages from three runs and one question: the silent run left no empty message between
  // the halves.
  expect(await messages()).toEqual(['A scene, please.', 'Rain fell ', 'on the ferry.'])
})

test('an answer whose journal breaks off has ended as its run has, with the words of all its messages', async () => {
  // Written straight into the tables, to get a state that is hard to reach by requests: the run is
  // marked as interrupted, but its journal stops at a tool call that started, and its two messages
  // have no events.
  await database.writeTransaction((db) =>
    db.exec(`
      INSERT INTO ai_assistant_runs (id, session_id, turn_sequence, status, provider_id, model_id, last_event_sequence,
        started_at, updated_at, finished_at) VALUES ('r', 's', 1, 'interrupted', 'p', 'm', 1, 1, 9, 5);
      INSERT INTO ai_assistant_run_events (run_id, sequence, event_type, payload_json, created_at)
        VALUES ('r', 1, 'tool_call_started', '{"toolCallId":"c","toolName":"search"}', 2);
      INSERT INTO ai_assistant_messages (id, session_id, run_id, sequence, role, status, created_at, updated_at)
        VALUES ('a', 's', 'r', 1, 'assistant', 'completed', 3, 3), ('b', 's', 'r', 2, 'assistant', 'completed', 4, 4);
      INSERT INTO ai_assistant_message_parts (id, session_id, message_id, run_id, ordinal, kind, payload_json, created_at,
        updated_at) VALUES ('a', 's', 'a', 'r', 1, 'text', '{"text":"Rain fell."}', 3, 3),
        ('b', 's', 'b', 'r', 2, 'text', '{"text":"It was late."}', 4, 4)`),
  )
  const { turns } = await askAsPage('aiAssistantChatHydrate', { threadId: 's' })
  // The end comes from the run's row, with 5 being its finished_at and not the 9 of updated_at.
  // The tool call without a result counts as unexecuted, and the two texts are joined by an empty
  // line.
  expect(turns).toMatchObject([
    {
      end: { status: 'interrupted', at: 5 },
      items: [
        { kind: 'tool', state: 'unexecuted' },
        { kind: 'text', text: 'Rain fell.\n\nIt was late.' },
      ],
    },
  ])
})

test('a picture reaches a model that sees, also with every later question, and no other', async () => {
  const picture = sharp({ create: { width: 30, height: 20, channels: 3, background: 'navy' } })
  const { id } = await assistantImages().import('Tower.png', await picture.png().toBuffer())
  // The picture is imported as PNG but sent as JPEG, so the expected bytes are read through the
  // same conversion.
  const bytes = Buffer.from(await assistantImages().readAsJpeg(id))
  const sendPicture = (imageId: string) =>
    askAsPage('aiAssistantRunCreate', {
      sessionId: 's',
      userMessageId: crypto.randomUUID(),
      content: '',
      imageIds: [imageId],
      model,
    })
  // The empty text is accepted because an image comes with it. What is refused is the model, which
  // is not yet marked as able to see.
  await expect(sendPicture(id)).rejects.toThrow('IMAGE_MODEL_REQUIRED')
  await askAsPage('modelProviderUpdate', { id: model.providerId, supportVisual: true })
  // The model may see now, so this refusal concerns the picture, which was not imported.
  await expect(sendPicture('0'.repeat(64))).rejects.toThrow()

  const asked = server.requests.length
  answers = [{ text: ['A tower.'] }, { text: ['Blue.'] }]
  await sendPicture(id)
  await until('completed')
  await send('What colour?')
  await until('completed')
  const shown = {
    type: 'image_url',
    image_url: { url: `data:image/jpeg;base64,${bytes.toString('base64')}` },
  }
  // Both requests are checked at the same place: the second asks about a colour in words alone,
  // yet the earlier message must again carry the picture with it.
  for (const { messages: heard } of server.requests.slice(asked))
    expect(heard[1]?.content).toMatchObject([{ type: 'text' }, shown])
  const [message] = (await askAsPage('aiAssistantChatHydrate', { threadId: 's' })).messages
  expect(message?.parts).toMatchObject([{ type: 'image', assistantImage: { id, name: 'Tower.png' } }])

  // One that is lost ends no conversation.
  await rm(assistantImages().path(id))
  answers = [{ text: ['I remember it.'] }]
  await send('And the door?')
  await until('completed')
  // With its file deleted the picture is replaced by a second text part. The message keeps its
  // place and the conversation can go on.
  expect(server.requests.at(-1)?.messages[1]?.content).toMatchObject([{ type: 'text' }, { type: 'text' }])

  await askAsPage('modelProviderUpdate', { id: model.providerId, supportVisual: false })
  // This message has no picture of its own. It is refused because the conversation holds one and
  // the model no longer sees.
  await expect(send('And the roof?')).rejects.toThrow('IMAGE_MODEL_REQUIRED')
})

test('a message that is taken back stops its answer, and goes with all that followed', async () => {
  answers = [{ text: ['One.'] }, { text: ['Two.'] }, ENDLESS]
  for (const [index, id] of ['first', 'second', 'third'].entries()) {
    await send(`Question ${index + 1}`, id)
    // The third answer has no end and must still be running when the second message is taken back.
    if (id !== 'third') await until('completed')
  }
  // Two earlier answers have left snapshots, so the poll waits for the one that begins with 0. By
  // then the server has taken the last queued answer, and the queue can be refilled.
  await expect
    .poll(said)
    .toMatchObject({ event: { payload: { text: expect.stringMatching(/^0 /) as string } } })
  answers = [{ text: ['Anew.'] }]
  const replace = (replaceMessageId: string, userMessageId: string) =>
    askAsPage('aiAssistantRunCreate', {
      sessionId: 's',
      userMessageId,
      replaceMessageId,
      content: 'Instead',
      model,
    })
  // Replaces the second question while the third is being answered. The running answer has to stop
  // first, and questions two and three disappear with their answers.
  const { runId } = await replace('second', 'other')
  await until('completed')
  expect(await messages()).toEqual(['Question 1', 'One.', 'Instead', 'Anew.'])
  // The model must not hear of the removed question either, not just the page.
  expect(textOfRequest(server.requests.at(-1)!)).not.toContain('Question 2')
  // A page that heard no answer asks again.
  expect(await replace('second', 'other')).toMatchObject({ runId })
  // Unlike the repeated request above, this one has a new message id, so it counts as a new
  // attempt to replace a message that is gone.
  await expect(replace('second', 'another')).rejects.toThrow('no longer available')
})

test('a message from another window stays, although one before it was about to be taken back', async () => {
  answers = [{ text: ['One.'] }, { text: ['Two.'] }]
  const { runId } = await send('Question 1', 'first')
  await until('completed')
  // Together with the promise below this keeps the finished run registered as if it were still
  // being executed, until the test lets go. The replacement is thereby held at the point where it
  // waits for runs to end.
  let letGo = () => {}
  const completion = new Promise<void>((resolve) => (letGo = resolve))
  executionSupervisor.registerExecution({ runId, sessionId: 's', completion })
  // The spy watches without replacing the method, so the real waiting still takes place.
  const drain = vi.spyOn(executionSupervisor, 'drainSessions')
  const turn = { sessionId: 's', userMessageId: 'other', content: 'Instead', model }
  const replaced = askAsPage('aiAssistantRunCreate', { ...turn, replaceMessageId: 'first' })
  // The expectation is attached at once, before the rejection can happen, so that it is not
  // reported as unhandled while the test does other things.
  const refused = expect(replaced).rejects.toThrow('gone on meanwhile')
  // Once the wait has begun, the replacement has accepted the old state of the conversation. The
  // question sent next changes that state before the replacement goes on.
  await expect.poll(() => drain.mock.calls.length).toBe(1)
  await send('Question 2')
  letGo()
  await refused
  await until('completed')
  // Nothing was removed: the first question and its answer are kept along with the newer message.
  expect(await messages()).toEqual(['Question 1', 'One.', 'Question 2', 'Two.'])
})

test('a conversation is named after its first answer, by the model that it talks to, unless its author has named it', async () => {
  // A server of its own keeps the scripted titles apart from the answers. The first title comes
  // with a thought and quotation marks, both of which must be gone from the name; the second must
  // not be used at all.
  const naming = await startModelServer({
    answers: () => ({ text: ['Fine.'] }),
    titles: ['<think>A tide?</think>"The keeper of the light"', 'Too late'],
  })
  const provider = { name: 'N', type: 'custom', baseUrl: naming.url, apiKey: 'k', defaultModel: 'n' } as const
  const { id: providerId } = await askAsPage('modelProviderCreate', provider)
  const title = async () => (await askAsPage('aiAssistantListSessions', { scopeType: 'global' }))[0]!.title
  const turn = { sessionId: 's', content: 'Who keeps the light?', model: { providerId, modelId: 'n' } }
  await askAsPage('aiAssistantRunCreate', { ...turn, userMessageId: 'a' })
  await expect.poll(title).toBe('The keeper of the light')
  // The name has a blank in front and a line break inside. It is stored trimmed, with the break
  // turned into a blank.
  await askAsPage('aiAssistantRenameSession', {
    sessionId: 's',
    title: ' Chapter 12, rewritten from the harbour side\nat night',
  })
  // Replacing the first message produces a first answer once more, which would be an occasion for
  // a new name if the author had not chosen one.
  await askAsPage('aiAssistantRunCreate', { ...turn, userMessageId: 'b', replaceMessageId: 'a' })
  await until('completed')
  await assistantSubsystem.abortAndFlushAllRuns!()
  expect(await title()).toBe('Chapter 12, rewritten from the harbour side at night')
  await naming.close()
})

/** A server that is silent whenever it is asked for a name, but for the last time. */
async function useNamingServer(silences: number): Promise<ModelServer> {
  // The pause is far longer than a test, so a request for a name stays open until something else
  // ends it.
  const slow = { text: ['Never'], pauseMs: 60_000 }
  const naming = await startModelServer({
    answers: () => ({ text: ['Fine.'] }),
    titles: [...Array.from({ length: silences }, () => slow), 'Tides'],
  })
  const provider = { name: 'N', type: 'custom', baseUrl: naming.url, apiKey: 'k', defaultModel: 'n' } as const
  const { id: providerId } = await askAsPage('modelProviderCreate', provider)
  // Changes the shared model, so that later sends use this server for the answer and for the name.
  // The setup of the next test sets it back.
  model = { providerId, modelId: 'n' }
  return naming
}
const titleOf = async (sessionId: string) =>
  (await askAsPage('aiAssistantListSessions', { scopeType: 'global' })).find(({ id }) => id === sessionId)
    ?.title

test('the name of a conversation gives way to what its author says next, as often as they do', async () => {
  const naming = await useNamingServer(4)
  // Four requests for a name stay silent and the fifth gets 'Tides'. Each question must therefore
  // end the open request of the turn before, and five turns make ten requests.
  for (let turn = 1; turn <= 5; turn++) {
    await send(`Question ${turn}`)
    // One for the answer, one for the name.
    await expect.poll(() => naming.requests.length).toBe(2 * turn)
  }
  await expect.poll(() => titleOf('s')).toBe('Tides')
  await naming.close()
})

test('the name of a conversation gives way to a message in another one, and is found after its answer', async () => {
  const naming = await useNamingServer(1)
  await send('Who keeps the light?')
  await expect.poll(() => naming.requests.length).toBe(2)
  await askAsPage('aiAssistantCreateSession', { scopeType: 'global', id: 'other' })
  // The open request for a name must not hold up this message in another conversation. Afterwards
  // the name is asked for again, and 'Tides' has to land on the first conversation.
  await askAsPage('aiAssistantRunCreate', { sessionId: 'other', userMessageId: 'o', content: 'Hi', model })
  await expect.poll(() => titleOf('s')).toBe('Tides')
  await naming.close()
})

test('a name that was being looked for when the program ended is found after a start with a network', async () => {
  const naming = await useNamingServer(1)
  await send('Who keeps the light?')
  await expect.poll(() => naming.requests.length).toBe(2)
  // Ends the program's work while the request for a name is still open, so the conversation is
  // left with its provisional title, which is the text of the first question.
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  expect(await titleOf('s')).toBe('Who keeps the light?')
  // Stands for a start of the program: the provider gets an address, and the search for missing
  // names is taken up again.
  const startWith = async (baseUrl: string) => {
    await askAsPage('modelProviderUpdate', { id: model.providerId, baseUrl, apiKey: 'k' })
    await assistantSubsystem.resumeNamingConversations!(database)
  }
  // Nothing is expected to answer at this address, so three starts in a row fail. They must not
  // use up the conversation's chance of a name, which the fourth start, with a working server,
  // then finds.
  for (let start = 1; start <= 3; start++) await startWith('http://127.0.0.1:9/v1')
  expect(await titleOf('s')).toBe('Who keeps the light?')
  await startWith(naming.url)
  expect(await titleOf('s')).toBe('Tides')
  await naming.close()
})

test('a conversation of whose first message a part is known no longer is named by the rest', async () => {
  const naming = await useNamingServer(1)
  await send('Who keeps the light?')
  await expect.poll(() => naming.requests.length).toBe(2)
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  // Overwrites the text of the stored question directly, to imitate a message of which all or a
  // part has been replaced by the notice.
  const leave = (text: string) =>
    database.read((db) =>
      db.prepare("UPDATE ai_assistant_messages SET content_text = ? WHERE role = 'user'").run(text),
    )
  // With just the notice left there is nothing to name the conversation by, so the server must not
  // be asked: the count stays at 2, one answer and one silent request.
  leave(RECEIVED_NOTICE)
  await assistantSubsystem.resumeNamingConversations!(database)
  expect(naming.requests).toHaveLength(2)
  // Now some of the author's words remain beside the notice. They are enough for a name, and the
  // notice itself must not be sent to the model.
  leave(`Who keeps the light?\n\n${RECEIVED_NOTICE}`)
  await assistantSubsystem.resumeNamingConversations!(database)
  expect(await titleOf('s')).toBe('Tides')
  expect(JSON.stringify(naming.requests.at(-1))).not.toContain(RECEIVED_NOTICE)
  await naming.close()
})

test('a server that stays silent is asked for a name only for a while', async () => {
  // The real function is bound before the spy takes its place; otherwise the replacement would
  // call itself without end.
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  // Shortens time limits to a two-hundredth, so that a limit of 60000 ms, for example, would run
  // out after 300 ms.
  const faster = vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => timeout(ms / 200))
  const naming = await useNamingServer(1)
  await send('Who keeps the light?')
  await expect.poll(() => naming.requests.length).toBe(2)
  await assistantSubsystem.abortAndFlushAllRuns!()
  faster.mockRestore()
  // The list of titles still holds 'Tides' behind the silent reply. That the provisional title
  // stays shows that no second request has fetched it.
  expect(await titleOf('s')).toBe('Who keeps the light?')
  await naming.close()
})
