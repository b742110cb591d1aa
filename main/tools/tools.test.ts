/*
 * These tests run whole conversations against a scripted model: `talk.send` takes the author's
 * message and the model's answers in the order in which they are used up, and `settled` gives the
 * state in which the run came to rest. A shared probe tool, registered under several names, logs
 * its text in `began` and leaves the work to `body`, which a test replaces before it sends. What
 * happened is then read from the requests that reached the server, the tool answers, the events
 * and the database. Several tests hold a tool open with a promise of their own, so the order of
 * stopping, deleting and letting go matters.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { z } from 'zod'
import { executionSupervisor } from '../assistant/calls/index.ts'
import { createProject } from '../novel/index.ts'
import { EXECUTION_DRAIN_TIMEOUT_MS } from '../runtime/index.ts'
import { defineTool, registerTools, type ToolExecutionContext } from './index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
/**
 * Texts of the probe calls in the order in which they started. A call that is refused before its
 * tool runs leaves nothing here, which is how the tests tell refusal from failure.
 */
let began: string[]
/** How long the tools that these tests bring along may take, and what they do. */
const TIMEOUT_MS = 60_000
/**
 * Looked up at each call, so a test can swap it after the tools are registered, but has to do so
 * before `send`. `beforeEach` puts the echo back.
 */
let body: (text: string, context: ToolExecutionContext) => unknown

const probe = () =>
  defineTool({
    description: 'A tool of this test.',
    input: z.strictObject({ text: z.string() }),
    timeoutMs: () => TIMEOUT_MS,
    run({ text }, context) {
      began.push(text)
      return body(text, context)
    },
  })
registerTools(async () => ({
  read_file: probe,
  stage_chapter_story_change: probe,
  prepare_template_plan: probe,
}))

beforeEach(async () => {
  talk = await ScriptedConversation.start()
  began = []
  body = (text) => ({ text })
})
afterEach(() => talk.end())

const read = (text: string) => ({ name: 'read_file', args: { text } })
const write = (text: string) => ({ name: 'prepare_template_plan', args: { text } })
/**
 * Writes through the context of the call, not through `talk.database`, because the tests are about
 * whether such a write is still accepted once its run was stopped or its conversation deleted.
 */
const note = (context: ToolExecutionContext, content: string) =>
  context.write((db) =>
    db
      .prepare('INSERT INTO user_memories (id, content, created_at, updated_at) VALUES (?, ?, 0, 0)')
      .run(crypto.randomUUID(), content),
  )
const notes = () => talk.database.read((db) => db.prepare('SELECT content FROM user_memories').pluck().all())

// The second call takes its arguments from the first answer: the path leads to the `read` field of
// the first match, so the search result has to be usable as it stands.
test('a question about the program is looked up, read and answered', async () => {
  await talk.send(
    'Where is my daily goal?',
    { text: ['Let me look.'], calls: [{ name: 'search_product_guide', args: { query: 'daily goal' } }] },
    { calls: [{ name: 'read_product_guide', args: { $result: 'search_product_guide.matches.0.read' } }] },
    { text: ['On **Home**.'] },
  )
  expect(await talk.settled()).toBe('completed')
  const { messages } = talk.server.requests.at(-1)!
  expect(messages.map(({ role }) => role).join(' ')).toBe('system user user assistant tool assistant tool')
  expect(talk.toolAnswers().at(-1)).toContain('Every day has a goal of 2,000 words')
  const chat = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // A part without content would turn up here as `false`, so the exact match also says that the
  // two calls are no parts of the chat message, and that both texts belong to one message.
  expect(chat.messages.map(({ parts }) => parts.map((part) => 'content' in part && part.content))).toEqual([
    ['Where is my daily goal?'],
    ['Let me look.', 'On **Home**.'],
  ])
})

test('novels have handles, and the model sees no ids', async () => {
  await talk.database.writeTransaction((db) =>
    createProject(db, { title: 'Tides', genre: 'fantasy' } as never),
  )
  // The query is a single blank, which must narrow nothing: the novel is still listed.
  await talk.send(
    'Which novels?',
    { calls: [{ name: 'list_projects', args: { query: ' ' } }] },
    { text: ['One.'] },
  )
  expect(await talk.settled()).toBe('completed')
  const [answer] = talk.toolAnswers()
  expect(JSON.parse(answer!)).toMatchObject({ items: [{ ref: 'd1', title: 'Tides' }], hasMore: false })
  expect(answer).not.toContain('"id"')
})

test('a call that is cut off, unknown, wrong or one too many does not run, and the model hears why', async () => {
  // Seventeen calls. The first three are refused for what they are, the fourth runs in spite of
  // its trailing comma, and of the thirteen reads those from 0 to 11 run while the one with 12 is
  // one too many.
  const calls = [
    { name: 'read_file', args: '{"text":"half a sen' },
    // An earlier version had it.
    { name: 'search_documents', args: {} },
    { name: 'read_file', args: { text: [1] } },
    { name: 'read_file', args: '{"text":"mended",}' },
    ...Array.from({ length: 13 }, (_, index) => read(String(index))),
  ]
  await talk.send('Go', { calls }, { text: ['Sorry.'] })
  expect(await talk.settled()).toBe('completed')
  expect(began).toEqual(['mended', ...Array.from({ length: 12 }, (_, index) => String(index))])
  // Answers of calls that ran carry no code and give `undefined`, which the filter below drops;
  // what remains is in the order of the calls.
  const codes = talk.toolAnswers().map((answer) => (/"code":"(\w+)"/.exec(answer) ?? [])[1])
  expect(codes.filter(Boolean)).toEqual([
    'ARGUMENTS_TRUNCATED',
    'UNKNOWN_TOOL',
    'VALIDATION_FAILED',
    'TOO_MANY_CALLS',
  ])
  // The refusal of the unknown name also tells the model which tool to take instead.
  expect(talk.toolAnswers().join()).toContain('find_documents')
})

test('the card of a call whose answer broke off ends before the model is asked again', async () => {
  // The answer breaks off inside the call, so its text must not reach `began`; the retry uses up
  // the next scripted answer, the one with "whole".
  const cut = { calls: [read('a long name that comes in pieces')], cutAfter: 2 }
  await talk.send('Go', cut, { calls: [read('whole')] }, { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  expect(began).toEqual(['whole'])
  // Serves as filter and as expectation. The broken call gives started, error, retry; the second
  // attempt then adds its own started and result, so an error that came after the retry would
  // break the order.
  const calls = ['tool_call_started', 'tool_call_error', 'provider_retry', 'tool_call_result']
  expect(
    (await talk.events()).flatMap(({ eventType }) => (calls.includes(eventType) ? eventType : [])),
  ).toEqual([...calls.slice(0, 3), 'tool_call_started', 'tool_call_result'])
})

test('what the model thought before a call stands before it', async () => {
  const reasoning = Array.from({ length: 20 }, (_, word) => `${word} `)
  await talk.send('Go', { reasoning, calls: [read('it')] }, { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  const events = await talk.events()
  // The thought may be spread over several snapshots, so they are joined. Had the call been
  // announced while some of the twenty pieces were still held back, the end of the text would be
  // missing.
  const call = events.findIndex(({ eventType }) => eventType === 'tool_call_started')
  const before = events.slice(0, call).filter(({ eventType }) => eventType.endsWith('_snapshot'))
  expect(before.map(({ payload }) => payload.text).join('')).toBe(reasoning.join(''))
})

test('reads of one answer run together, and what follows a write sees what it has written', async () => {
  let running = 0
  let most = 0
  // A read returns only after three bodies have been inside at once, so reads that ran one after
  // another would time out in the poll. The last read, "d", passes at once because `most` has
  // reached 3 by then; a write that overlapped the reads would push it to 4.
  body = async (text, context) => {
    most = Math.max(most, ++running)
    if (text === 'write') await note(context, 'written')
    else await expect.poll(() => most).toBe(3)
    running--
    return { notes: notes() }
  }
  await talk.send(
    'Go',
    { calls: [read('a'), read('b'), read('c'), write('write'), read('d')] },
    { text: ['!'] },
  )
  expect(await talk.settled()).toBe('completed')
  expect(most).toBe(3)
  // The notes are read at the end of each body: a, b and c finish before the write, while d starts
  // after it and finds its note.
  expect(talk.toolAnswers().map((answer) => answer.includes('written'))).toEqual([
    false,
    false,
    false,
    true,
    true,
  ])
})

test('what a tool writes behind the back of its author never lands, and what it did before is known', async () => {
  let goOn = () => {}
  const writes: Promise<unknown>[] = []
  const stopped = new Promise<void>((resolve) => (goOn = resolve))
  body = async (_text, context) => {
    await note(context, 'before')
    await stopped
    // The promise is kept outside the body because the run has ended by now and its answer can no
    // longer show how this write went.
    writes.push(note(context, 'after'))
    return writes[0]
  }
  await talk.send('Go', { calls: [write('x')] })
  // Stopping before the first note has landed would leave nothing saved, and the last assertion
  // needs something saved.
  await expect.poll(notes).toEqual(['before'])
  await talk.ask('aiAssistantRunStop', { sessionId: talk.sessionId })
  // The run settles although the body still hangs on `stopped`; only then is the tool let go, so
  // its second write surely comes too late.
  expect(await talk.settled()).toBe('cancelled')
  goOn()
  await expect.poll(() => writes.length).toBe(1)
  await expect(writes[0]).rejects.toThrow()
  expect(notes()).toEqual(['before'])
  await talk.send('What now?', { text: ['Saved.'] })
  await talk.settled()
  // The stopped call gave the model no answer of its own. The next request has to supply one that
  // mentions the saved write, or the model might do it again.
  expect(talk.toolAnswers()[0]).toContain("Saved; don't repeat it.")
})

test('what a tool writes after its conversation was deleted never lands', async () => {
  let goOn = () => {}
  const deleted = new Promise<void>((resolve) => (goOn = resolve))
  let late: Promise<unknown> = Promise.resolve()
  body = async (_text, context) => {
    await note(context, 'before')
    await deleted
    return (late = note(context, 'after'))
  }
  await talk.send('Go', { calls: [write('x')] })
  await expect.poll(notes).toEqual(['before'])
  // Not awaited yet: its answer says whether the work has drained, and the tool can't end before
  // `goOn`. The empty list below shows that the conversation is gone while the tool still runs.
  const deletion = talk.ask('aiAssistantDeleteSession', { sessionId: talk.sessionId })
  await expect.poll(() => talk.ask('aiAssistantListSessionGroups')).toEqual([])
  goOn()
  expect(await deletion).toEqual({ drained: true })
  // `late` starts out as a resolved promise, so this also fails if the body never got as far as
  // its second write.
  await expect(late).rejects.toThrow()
  expect(notes()).toEqual(['before'])
})

test('a tool that needs its author does not run before the decision', async () => {
  // The probe takes the place of a tool that needs approval. The read behind it has to wait as
  // well, hence the empty `began`.
  registerTools(async () => ({ manage_memory: probe }))
  await talk.send('Go', { calls: [{ name: 'manage_memory', args: { text: 'x' } }, read('y')] })
  expect(await talk.settled()).toBe('waiting_user')
  expect(began).toEqual([])
})

/** The time of a tool is over when its body says so, however slow the machine is, and nobody waits long for what was given up. */
function timeThatEnds(): () => void {
  // Taken before the spy is set; otherwise `hurry` would call itself.
  const wait = globalThis.setTimeout
  const clock = vi.spyOn(globalThis, 'setTimeout')
  onTestFinished(() => clock.mockRestore())
  let end = () => {}
  // Timers are told apart by their length alone. The one with `TIMEOUT_MS` is remembered and still
  // set as usual, the one for draining shrinks to 1 ms, and others keep their time.
  const hurry = (task: () => void, ms?: number, ...given: []) => {
    if (ms === TIMEOUT_MS) end = task
    return wait(task, ms === EXECUTION_DRAIN_TIMEOUT_MS ? 1 : ms, ...given)
  }
  clock.mockImplementation(hurry as typeof setTimeout)
  // `end` is read when this is called, so the timer of the tool must have been set before its body
  // gives up. The task runs from a timer of its own, not inside the body.
  return () => void wait(end)
}

test('a tool that takes too long is no longer waited for, and what comes of it is told later', async () => {
  let end = () => {}
  const giveUp = timeThatEnds()
  body = () => {
    giveUp()
    return new Promise((resolve) => (end = () => resolve({ found: 'at last' })))
  }
  await talk.send('Go', { calls: [read('x')] }, { text: ['It takes long.'] })
  expect(await talk.settled()).toBe('completed')
  expect(talk.toolAnswers()[0]).toContain(`${TIMEOUT_MS} ms`)
  end()
  // The late result has to be taken in before the next message is sent, or that request could go
  // out without it.
  await expect.poll(() => executionSupervisor.countInFlight()).toBe(0)
  await talk.send('And now?', { text: ['Found.'] })
  await talk.settled()
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('at last')
})

test('what waits behind a tool that was given up and never ends is let go, and the model hears why', async () => {
  let end = () => {}
  const giveUp = timeThatEnds()
  body = (text) => {
    if (text !== 'stuck') return { text }
    giveUp()
    return new Promise<void>((resolve) => (end = resolve))
  }
  // The second write waits for the first, which was given up but still runs. When the shortened
  // draining time is over it is answered without having started.
  await talk.send('Go', { calls: [write('stuck'), write('behind')] }, { text: ['Later, then.'] })
  expect(await talk.settled()).toBe('completed')
  expect(began).toEqual(['stuck'])
  expect(talk.toolAnswers()[1]).toContain("hasn't finished")
  end()
})

test('a run that has spent its requests gets one last answer, without tools', async () => {
  const asked = () => talk.server.requests.at(-1)!
  let asks = 0
  // Each call gets a new number, so that the run ends by its count of requests and not because the
  // model repeats itself.
  const again = () => ({ calls: [read(`${asks++}`)] })
  await talk.send('Go', ...Array.from({ length: 60 }, () => again), { text: ['That is all I have.'] })
  expect(await talk.settled()).toBe('completed')
  // Sixty requests answered with a call, and one more for the closing text.
  expect(talk.server.requests).toHaveLength(61)
  expect(asked().body.tools ?? []).toEqual([])
  expect(asked().messages.at(-1)?.content).toContain('its last reply')
})

test('a model that calls something even in its last answer leaves its author with what is known', async () => {
  let asks = 0
  const again = () => ({ calls: [read(`${asks++}`)] })
  // One write and sixty reads make sixty-one answers, so the last request too is met with a call
  // instead of text. The message the author then gets counts the write that was made.
  await talk.send('Go', { calls: [write('A plan')] }, ...Array.from({ length: 60 }, () => again))
  expect(await talk.settled()).toBe('completed')
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  expect(JSON.stringify(messages.at(-1))).toMatch(/no usable wrap-up.*Novel plan ×1/)
})

test('a thought stands once before its call, also when the call was stopped', async () => {
  // Ends by the abort signal alone, so the call is surely still open when the run is stopped.
  body = (_text, { signal }) =>
    new Promise((_resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason as Error))
    })
  await talk.send('Go', { reasoning: ['Mei first.'], calls: [read('sheep')] })
  await expect.poll(() => began).toEqual(['sheep'])
  await talk.ask('aiAssistantRunStop', { sessionId: talk.sessionId })
  await talk.send('And now?', { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  expect(talk.server.requests.at(-1)!.messages.find(({ role }) => role === 'assistant')).toMatchObject({
    reasoning_content: 'Mei first.',
  })
})

test('an answer full of calls that fail is one failure: the model hears why, and goes on', async () => {
  // Fourteen failures arrive in one answer. Counted singly they could end the run as going in
  // circles; `flock` shows that the next answer still gets its tool.
  body = (text) => (text === 'flock' ? { text } : { ok: false, code: 'GONE', message: 'No sheep here.' })
  const sheep = Array.from({ length: 14 }, (_, index) => read(`sheep ${index}`))
  await talk.send('Go', { calls: sheep }, { calls: [read('flock')] }, { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  expect(began).toContain('flock')
})

test('a model that goes in circles is warned, then its call no longer runs, and in the end it has to answer', async () => {
  body = (text) => (text === 'sheep' ? { ok: false, code: 'GONE', message: 'No sheep here.' } : { text })
  const asked = () => JSON.stringify(talk.server.requests.at(-1)!.messages.at(-1))
  const warned: boolean[] = []
  // Called when a request arrives, so it sees the message that the model is about to answer.
  const again = () => {
    warned.push(asked().includes('repeated failure'))
    return { calls: [read('sheep')] }
  }
  await talk.send('Go', ...Array.from({ length: 12 }, () => again), { status: 400 })
  expect(await talk.settled()).toBe('completed')
  expect(began).toEqual(['sheep', 'sheep', 'sheep'])
  // The warning comes with the second failure, before the third request is answered. The third
  // call still runs, and from the fourth on the call is refused, which leaves `began` at three.
  expect(warned.slice(0, 4)).toEqual([false, false, true, true])
  // Twelve answers with the call and then the closing request, which fails with status 400; the
  // author gets the program's own wrap-up.
  expect(talk.server.requests).toHaveLength(13)
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  expect(JSON.stringify(messages.at(-1))).toContain('no usable wrap-up')
})
