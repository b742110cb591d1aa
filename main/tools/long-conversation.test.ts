/*
 * Tests what happens to a conversation that outgrows the window of its model: when a summary is
 * asked for, what it stands for, when it is stored and when it is taken back. begin sets up a
 * scripted server that plays a model with given limits. Its say sends one question and waits for
 * the run, while asked, records and window show what the server received and what size was
 * learned. Most tests grow the conversation by repeated calls of say, so their numbers of turns
 * depend on the lengths of the texts here.
 */
import sharp from 'sharp'
import { afterEach, expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import type { AssistantScope } from '../../shared/assistant/index.ts'
import { saveSessionAttachment } from '../assistant/index.ts'
import {
  compileTranscript,
  insertCompactionCheckpoint,
  loadTranscriptSnapshot,
  settleExecution,
  writeRunEvents,
} from '../assistant/record/index.ts'
import { estimateTokensFromText } from '../models/index.ts'
import { createChapter, createProject, upsertProjectInstructions } from '../novel/index.ts'
import { runPlainTextJob } from '../novel/manuscripts/index.ts'
import type { LocalDatabase } from '../runtime/index.ts'
import { assistantImages } from '../shell/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

/**
 * begin sets this anew for each test. The helpers below read it when they are called, so they can
 * be used only after begin.
 */
let talk: ScriptedConversation
afterEach(() => talk.end())

/**
 * Joined in the order of the messages, so that a pattern can also check what is told before what.
 */
const textOf = (messages: readonly ChatMessage[]) =>
  messages.map(({ content }) => content as string).join('\n')
/**
 * A request for a summary is known by the marker in its last message; an empty list counts as an
 * ordinary request.
 */
const isRecord = (messages: readonly ChatMessage[]) =>
  textOf(messages.slice(-1)).includes('[End of the record]')
/**
 * The name Odile stands in the summary too, so it is still told when the message that first gave
 * it has gone.
 */
const SUMMARY = `## Goal\nA novel.\n## Decisions\nThe keeper is called Odile. ${'It rains. '.repeat(80)}`

interface Model {
  /** As the author has entered it. */
  window: number
  /** What the server takes. */
  takes?: number
  /** What it reads of a longer request, silently. */
  reads?: number
  /** What it says to a record of the conversation. */
  sumUp?: (attempt: number) => string | Answer
}

/** Answers each message with as much as it was asked, in about 500 tokens for both. */
async function begin(
  { window, takes = window, reads, sumUp = () => SUMMARY }: Model,
  prepare?: (database: LocalDatabase) => Promise<AssistantScope>,
) {
  talk = await ScriptedConversation.start(prepare)
  // This window is what the program believes, while takes and reads decide how the server behaves.
  // A test can therefore let the two disagree.
  const [provider] = await talk.ask('modelProviderList')
  await talk.ask('modelProviderUpdate', { id: provider!.id, contextWindowTokens: window })
  let turn = 0
  let attempts = 0
  const waiting: Answer[] = []
  const answer = (messages: readonly ChatMessage[]): Answer => {
    // The function queues itself again, so a run may send as many requests as it needs and each is
    // judged by the same rules.
    talk.answers.push(answer)
    const input = estimateTokensFromText(JSON.stringify(messages))
    const message = `This model's maximum context length is ${takes} tokens, but ${input} were sent.`
    // The length is checked before anything else, so a request for a summary can be refused too,
    // and then does not count as an attempt. Only the messages are measured here, not the tools.
    if (input > takes) return { status: 400, body: { error: { message } } }
    if (isRecord(messages)) {
      const said = sumUp(++attempts)
      return typeof said === 'string' ? { text: [said] } : said
    }
    const whole = input + estimateTokensFromText(JSON.stringify(talk.server.requests.at(-1)!.body.tools))
    // With reads at 10,000 and a request of 14,000 tokens, the server reports 10,000: the only
    // sign that it dropped something. Without reads it reports no usage.
    const usage = reads ? { usage: { input: Math.min(reads, whole), output: 250 } } : {}
    // Answers passed to say go out first, in their order. When none is left, the standard one ends
    // the run.
    return waiting.shift() ?? { text: [`Answer ${turn}. ${'The tide goes out. '.repeat(50)}`], ...usage }
  }
  return {
    say: async (text = '', ...answers: Answer[]) => {
      waiting.push(...answers)
      // turn is raised before the text is made, so question and standard answer have the same
      // number. The filler is 950 characters in each of them.
      await talk.send(`Question ${++turn}. ${text} ${'The tide comes in. '.repeat(50)}`, answer)
      return talk.settled()
    },
    // Refused requests are among these as well, which the tests that count refusals rely on.
    asked: () => talk.server.requests.filter(({ messages }) => !isRecord(messages)),
    records: () => talk.server.requests.filter(({ messages }) => isRecord(messages)),
    // Stays undefined until a size has been learned for the model m.
    window: async () => (await talk.ask('modelProviderList'))[0]!.learnedSizes?.m?.windowTokens,
  }
}

test('however long a conversation becomes, its first words are known and its last exchange stands as it was', async () => {
  const { say, asked, records } = await begin({ window: 27_000 })
  // This provider is set for daily_driver, yet no request for a summary may reach it, as the check
  // of the models below shows.
  const other = { name: 'Other', type: 'custom', apiKey: 'k', defaultModel: 'other' } as const
  const { id: providerId } = await talk.ask('modelProviderCreate', { ...other, baseUrl: talk.server.url })
  await talk.ask('modelProviderSetWorkloadOverride', { profile: 'daily_driver', providerId })
  await say('The keeper of the lighthouse is called Odile.')
  // At about 500 tokens an exchange, 45 of them come to some 22,500, which does not fit into the
  // window beside instructions and tools.
  for (let turn = 2; turn <= 45; turn++) expect(await say()).toBe('completed')
  const { messages } = asked().at(-1)!
  expect(textOf(messages)).toContain('Odile')
  expect(textOf(messages)).toContain('[Summary of the earlier conversation]')
  for (const said of ['Question 44.', 'Answer 44.', 'Question 45.']) expect(textOf(messages)).toContain(said)
  expect(textOf(messages)).not.toContain('Question 9.')
  // One summary has to make room for several exchanges; if every turn asked for one, this would
  // fail.
  expect(records().length).toBeLessThan(6)
  // Whoever talks to a model of their own choice shows the conversation to no other.
  expect(new Set(records().map(({ body }) => body.model))).toEqual(new Set(['m']))

  // Said again in other words, the last message needs no new summary, and makes no longer request.
  const summaries = records().length
  // The last two messages are question 45 and its answer, so the first of them is the one to be
  // replaced.
  const [last] = (await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })).messages.slice(-2)
  talk.replaceMessageId = last!.id
  expect(await say()).toBe('completed')
  expect(records()).toHaveLength(summaries)
  expect(textOf(asked().at(-1)!.messages).length).toBeLessThan(textOf(messages).length + 10)
  expect(textOf(asked().at(-1)!.messages)).not.toContain('Question 45.')
})

test('where the model for small jobs fails, the one of the conversation sums it up', async () => {
  const { say, asked, records } = await begin({
    window: 27_000,
    // The server decides by the model named in the request: m gets a summary through, the small
    // one is refused with 401.
    sumUp: () => (talk.server.requests.at(-1)!.body.model === 'm' ? SUMMARY : { status: 401 }),
  })
  const small = { name: 'Small', type: 'custom', apiKey: 'old', defaultModel: 'small' } as const
  const { id: providerId } = await talk.ask('modelProviderCreate', { ...small, baseUrl: talk.server.url })
  await talk.ask('modelProviderSetWorkloadOverride', { profile: 'easy', providerId })
  while (records().length === 0) expect(await say()).toBe('completed')
  // Both requests belong to one turn, because the loop ends after the first say that brought a
  // record.
  expect(records().map(({ body }) => body.model)).toEqual(['small', 'm'])
  expect(textOf(asked().at(-1)!.messages)).toContain('[Summary of the earlier conversation]')
})

const TOO_LONG = { error: { message: 'prompt is too long' } }
// The last two columns are the error code and the number of requests. The first case ends before
// anything is sent; the others send one request and do not repeat it.
test.each([
  ['a model that can not even read the instructions', 4096, [], 'context_too_small', 0],
  ['a server that refuses a first message', 128_000, [{ status: 413, body: '' }], 'context_too_small', 1],
  ['one that says so in words', 128_000, [{ status: 400, body: TOO_LONG }], 'context_too_small', 1],
] as const)(
  '%s is no reason to begin another conversation, nor to ask again',
  async (_, window, answers, code, asked) => {
    const talked = await begin({ window })
    expect(await talked.say('', ...answers)).toBe('error')
    const [run] = await talk.ask('aiAssistantRunSummariesList')
    // No size is learned in any of the cases: the refusals name no number of tokens.
    expect([run!.errorCode, talked.asked().length, await talked.window()]).toEqual([code, asked, undefined])
  },
)

test('behind a summary the model still knows which files it was given', async () => {
  const { say, asked } = await begin({ window: 27_000 })
  // The file is attached before the first question, so what was said about it lies in the part
  // that is later summed up.
  const file = { sessionId: talk.sessionId, name: 'Tides.txt', bytes: new TextEncoder().encode('Ebb.') }
  await saveSessionAttachment(talk.database, file, runPlainTextJob)
  for (let turn = 1; turn <= 28; turn++) await say()
  const told = textOf(asked().at(-1)!.messages)
  expect(told).not.toContain('Question 1.')
  // SUMMARY does not mention the file, so its name must have been added beside the model's words.
  // The pattern allows for an ending added to the stored name.
  expect(told).toMatch(/Summary of the earlier[^]+- Tides_\w+[.]txt/)
})

test('behind a summary the model is told how far the novel has come by now', async () => {
  let projectId = ''
  const sumUp = () => {
    // The chapter is created while the summary is being made. The server's answer can not wait for
    // it, hence the void.
    void talk.database.writeTransaction((db) => createChapter(db, { projectId, title: 'Flood' }))
    return SUMMARY
  }
  const { say, asked, records } = await begin({ window: 32_000, sumUp }, async (database) => {
    const novel = { title: 'Tides', language: 'en-US' } as const
    projectId = await database.writeTransaction((db) => createProject(db, novel).id)
    return { scopeType: 'project', projectId }
  })
  while (records().length === 0) expect(await say()).toBe('completed')
  // Neither the messages nor SUMMARY contain "Flood", so it can only come from the state of the
  // novel.
  expect(textOf(asked().at(-1)!.messages)).toContain('Flood')
})

test('with a message that a summary stands for, the summary is taken back', async () => {
  const { say, asked } = await begin({ window: 27_000 })
  for (let turn = 1; turn <= 28; turn++) await say()
  expect(textOf(asked().at(-1)!.messages)).toContain('[Summary of the earlier conversation]')
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The second question lies within what the summary covers. Replacing it must bring back the
  // first exchange word for word, for the summary also told of what is now gone.
  talk.replaceMessageId = messages.filter(({ role }) => role === 'user')[1]!.id
  await say('Anew.')
  const told = textOf(asked().at(-1)!.messages)
  expect(told).not.toContain('[Summary of the earlier conversation]')
  for (const said of ['Question 1.', 'Answer 1.', 'Anew.']) expect(told).toContain(said)
})

test('a server that takes less than its author has entered is heard, and answers all the same', async () => {
  // The author has entered 128,000, but the server refuses anything above 16,000 and says so in
  // its message; that number is the one to be learned.
  const { say, asked, window } = await begin({ window: 128_000, takes: 16_000 })
  for (let turn = 1; turn <= 45; turn++) expect(await say()).toBe('completed')
  expect(await window()).toBe(16_000)
  // It was asked for too much once.
  const sizes = asked().map(({ messages }) => estimateTokensFromText(JSON.stringify(messages)))
  // A second request of that size would mean that the refusal had taught nothing.
  expect(sizes.filter((size) => size > 16_000)).toHaveLength(1)
  // The request that followed that refusal was the same one to the run's budget.
  const claims = "SELECT count(*) FROM ai_assistant_run_events WHERE event_type = 'run_budget_claim'"
  expect(talk.database.read((db) => db.prepare(claims).pluck().get())).toBe(45)
})

test('a server that drops what is too long without a word gives itself away', async () => {
  // Nothing is refused here; the reported input merely stops growing at 10,000 while the requests
  // become longer.
  const { say, asked, window } = await begin({ window: 128_000, reads: 10_000 })
  for (let turn = 1; turn <= 50; turn++) expect(await say()).toBe('completed')
  expect(await window()).toBe(10_000)
  // Taken before the five further turns, so that it holds the longest request from the time when
  // the window was still believed.
  const longest = Math.max(...asked().map(({ messages }) => estimateTokensFromText(JSON.stringify(messages))))
  for (let turn = 1; turn <= 5; turn++) await say()
  expect(estimateTokensFromText(JSON.stringify(asked().at(-1)!.messages))).toBeLessThan(longest / 2)
})

test('a server that counts pictures for less than they are taken for is not thought to drop anything', async () => {
  const { window } = await begin({ window: 128_000 })
  const [provider] = await talk.ask('modelProviderList')
  await talk.ask('modelProviderUpdate', { id: provider!.id, supportVisual: true })
  const picture = sharp({ create: { width: 30, height: 20, channels: 3, background: 'navy' } }).png()
  const { id } = await assistantImages().import('Tower.png', await picture.toBuffer())
  // Each message brings four pictures, so the requests grow while the reported input stays at
  // 2,500. That must not be read as a server that drops text.
  for (const content of ['What is this?', 'And this?', 'And that?']) {
    talk.answers = [{ text: ['A tower.'], usage: { input: 2500, output: 5 } }]
    const message = { userMessageId: crypto.randomUUID(), content, imageIds: [id, id, id, id] }
    const { sessionId, model } = talk
    // The run is created directly, because say takes no pictures. Its id has to be put into talk,
    // or settled would not wait for this run.
    talk.runId = (await talk.ask('aiAssistantRunCreate', { sessionId, model, ...message })).runId
    expect(await talk.settled()).toBe('completed')
  }
  expect(await window()).toBeUndefined()
})

test('a summary that can not be used is corrected, and in the end the words of the author stand in', async () => {
  // 2,000 times 24 characters make 48,000, too many for a summary.
  const ramble = 'And so on and so forth. '.repeat(2000)
  const { say, asked, records } = await begin({ window: 27_000, sumUp: () => ramble })
  for (let turn = 1; turn <= 28; turn++) expect(await say()).toBe('completed')
  // Three requests in all 28 turns: after the third unusable text no more are sent, and the
  // author's questions are listed under Decisions instead.
  expect(records()).toHaveLength(3)
  expect(textOf(records()[1]!.messages)).toContain('failed local validation (size)')
  expect(textOf(asked().at(-1)!.messages)).toMatch(/## Decisions\n- Question \d+/)
})

test('a message that is too long for any answer holds up none of those that follow it', async () => {
  const { say, asked, records } = await begin({ window: 27_000 })
  await say('The keeper is called Odile.')
  // 162,000 characters are far beyond the window, and a summary of the short exchange before them
  // could not help, so none is asked for.
  expect(await say('The keeper walks. '.repeat(9000))).toBe('error')
  expect(records()).toHaveLength(0)
  for (const question of ['And now?', 'And then?']) expect(await say(question)).toBe('completed')
  // The next question does need one, and the order checked below shows that it and its successor
  // follow the summary.
  expect(records()).toHaveLength(1)
  expect(textOf(asked().at(-1)!.messages)).toMatch(/Summary of the earlier[^]+And now[?][^]+And then[?]/)
})

test('a summary of what has changed meanwhile is worth nothing', async () => {
  const { say, records } = await begin({
    window: 27_000,
    sumUp(attempt) {
      const change =
        "UPDATE ai_assistant_message_parts SET payload_json = json_set(payload_json, '$.text', 'No.')"
      // The server runs this between the reading of the messages and the storing of their summary.
      // It takes effect at once, whereas a queued write might come too late.
      if (attempt === 1) talk.database.read((db) => db.prepare(`${change} WHERE ordinal = 1`).run())
      return SUMMARY
    },
  })
  for (let turn = 1; turn <= 28; turn++) await say()
  // The first summary was made of words that no longer stand, so it is thrown away and a second is
  // requested; only that one is stored.
  expect(records()).toHaveLength(2)
  const stored = 'SELECT count(*) FROM ai_assistant_compaction_checkpoints'
  expect(talk.database.read((db) => db.prepare(stored).pluck().get())).toBe(1)
})

/**
 * Changes the row alone, so the running code is not told of its end and has to find it in the
 * database.
 */
const CANCELLED = "UPDATE ai_assistant_runs SET status = 'cancelled' WHERE status = 'running'"

// The ways to stop are functions, because talk is not yet set when this table is built.
test.each([
  ['by its author', () => talk.ask('aiAssistantRunStop', talk.run)],
  ['from elsewhere', () => talk.database.read((db) => db.prepare(CANCELLED).run())],
])('a summary that is finished after its run was stopped %s is not kept', async (_, stop) => {
  let release = () => {}
  const { say, records } = await begin({
    window: 27_000,
    sumUp(attempt) {
      // Whatever is to be stored waits behind this; another attempt would hold it for good.
      if (attempt === 1)
        void talk.database.enqueueWrite(() => new Promise<void>((resolve) => (release = resolve)))
      return SUMMARY
    },
  })
  // Goes on until a run ends otherwise than completed, which is what the stop below brings about.
  const talking = (async () => {
    while ((await say()) === 'completed');
  })()
  await expect.poll(() => records()[0]?.answeredAt).toBeDefined()
  // Gives the run time to reach the point where it wants to store the summary and waits behind the
  // held write.
  await new Promise((resolve) => setTimeout(resolve, 100))
  // Not awaited here: the stop may itself wait for the write that is only released on the next
  // line.
  const stopped = stop()
  release()
  await Promise.all([stopped, talking])
  // An empty write passes the queue after those before it, so the count sees whatever they stored.
  await talk.database.enqueueWrite(() => {})
  const stored = 'SELECT count(*) FROM ai_assistant_compaction_checkpoints'
  expect(talk.database.read((db) => db.prepare(stored).pluck().get())).toBe(0)
})

test('a conversation that nobody can sum up is tried again only when it has grown', async () => {
  // The message names no size, so it can not be taken for a hint about the window.
  const refusal = { status: 400, body: { error: { message: 'Not today.' } } }
  const { say, records } = await begin({ window: 32_000, sumUp: () => refusal })
  const look = { calls: [{ name: 'search_product_guide', args: { query: 'tide' } }] }
  while (records().length === 0) await say()
  // Three calls and the closing answer make four requests in one run, and none of them may bring a
  // new attempt at a summary.
  expect(await say('', look, look, look)).toBe('completed')
  expect(records()).toHaveLength(1)
  for (let turn = 1; turn <= 5; turn++) await say()
  expect(records()).toHaveLength(2)
})

test('what comes late of a call that a summary stands for is told all the same', async () => {
  const { say, asked } = await begin({ window: 128_000 })
  await say('', { calls: [{ name: 'search_product_guide', args: { query: 'tide' } }] })
  const { sessionId, database } = talk
  const items = database.read((db) => compileTranscript(loadTranscriptSnapshot(db, sessionId)))
  const [call] = items.flatMap((item) => (item.kind === 'tool_step' ? item.calls : []))
  // The checkpoint is written by hand and covers everything so far, so the call and its first
  // result are both behind the summary.
  await database.writeTransaction((db) =>
    insertCompactionCheckpoint(db, {
      sessionId,
      summary: 'A novel.',
      sourceHash: '',
      coversThroughOrdinal: items.at(-1)!.ordinal,
      retainedPartIds: [],
      executionFacts: [],
    }),
  )
  // What was read for one message is kept for the next.
  for (let turn = 1; turn <= 2; turn++) await say()
  // The summary stands for the call, so its result is no longer sent.
  expect(talk.toolAnswers()).toEqual([])
  await writeRunEvents(database, (connection, append) =>
    settleExecution(connection, append, call!.instanceId, {
      phase: 'succeeded',
      result: 'The tide was found.',
    }),
  )
  expect(await say()).toBe('completed')
  // The late result must be told in a form the server accepts, although the call it belongs to is
  // no longer shown.
  expect(asked().at(-1)!.refusal).toBeUndefined()
  expect(talk.toolAnswers()).toEqual([expect.stringContaining('The tide was found.')])
})

test('a summary is made of what was asked and done, not of what can be read again', async () => {
  const { say, asked, records } = await begin({ window: 128_000 }, (database) =>
    database.writeTransaction((db) => {
      const { id: projectId } = createProject(db, { title: 'Tides' })
      upsertProjectInstructions(db, { projectId, content: 'No prologue.\nNever write of dreams.' })
      return { scopeType: 'project', projectId }
    }),
  )
  // With automatic approval the edit is carried out without waiting for the author.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const edits = [{ oldText: 'No prologue.', newText: 'No epilogue.' }]
  await say(
    'Forbid epilogues instead.',
    { calls: [{ name: 'read_document', args: { kind: 'project-rules' } }] },
    { calls: [{ name: 'edit_document', args: { kind: 'project-rules', edits } }] },
  )
  for (let turn = 0; turn < 4; turn++) await say()
  // Asked for by hand, since these few exchanges are far from filling the window.
  await talk.ask('aiAssistantSessionCompact', { sessionId: talk.sessionId, language: 'en-US' })
  const record = textOf(records()[0]!.messages)
  // This sentence occurs only in the text that was read, so its absence shows that results of
  // reading are left out of the record.
  expect(record).not.toContain('Never write of dreams.')
  // A call is kept as one line: its name, what it was about, and its outcome.
  expect(record).toContain('tool read_document · project-rules, "Writing rules" · done\n\n')
  expect(record).toContain(
    'tool edit_document · project-rules, No prologue., No epilogue., "Writing rules" · done\n\n',
  )
  await say()
  // SUMMARY says nothing of the edit, so this fact reaches the model beside the summary.
  expect(textOf(asked().at(-1)!.messages)).toMatch(/committed edit_document .*"Writing rules"/)
})

/** Rules that no window holds, and what reads them page by page. */
const ofLongRules = (database: LocalDatabase) =>
  database.writeTransaction((db): AssistantScope => {
    const { id: projectId } = createProject(db, { title: 'Tides' })
    // 4,000 times 23 characters make 92,000.
    upsertProjectInstructions(db, { projectId, content: 'Never write of dreams. '.repeat(4000) })
    return { scopeType: 'project', projectId }
  })
/**
 * Fourteen pages of 6,000 characters: the offsets run from 0 to 78,000.
 */
const reads = Array.from({ length: 14 }, (_, page): Answer => {
  const read = { kind: 'project-rules', title: 'Writing rules', offset: page * 6000, limit: 6000 }
  return { calls: [{ name: 'read_document', args: read }] }
})

test.each([
  ['a summary has taken out of view', 40_000, SUMMARY],
  ['had to be cut down', 24_000, { status: 400 }],
])('what %s is read again, and nobody takes that for going in circles', async (_how, window, summary) => {
  const { say } = await begin({ window, sumUp: () => summary }, ofLongRules)
  expect(await say('Read all rules, twice.', ...reads, ...reads)).toBe('completed')
  // The second count skips rows without an error code, so 28 and 0 mean that every read was made
  // and none refused.
  const refused = `SELECT count(*), count(payload_json -> '$.result.code') FROM ai_assistant_message_parts
    WHERE tool_name = 'read_document'`
  expect(talk.database.read((db) => db.prepare(refused).raw().get())).toEqual([28, 0])
})

test('one turn that reads more than fits goes on: what it was asked stays, and every call has its answer', async () => {
  const { say, asked } = await begin({ window: 24_000 }, ofLongRules)
  const question = { question: 'Which tide?', options: [{ label: 'Ebb' }, { label: 'Flood' }] }
  const ask = { calls: [{ name: 'ask', args: { questions: [question] } }] }
  // The run stops at the question, and the fourteen reads stay queued in begin until it has been
  // answered.
  expect(await say('Read all rules.', ask, ...reads)).toBe('waiting_user')
  const { interactionId } = (await talk.cards())[0]!
  const answers = [{ question: 'Which tide?', answers: ['The spring tide.'] }]
  await talk.ask('aiAssistantAskRespond', { ...talk.run, interactionId, answers })
  expect(await talk.settled()).toBe('completed')
  const { messages } = asked().at(-1)!
  for (const said of ['Read all rules.', 'The spring tide.']) expect(textOf(messages)).toContain(said)
  // Fewer results than reads: the older ones have left the request, while the last page, at offset
  // 78,000, must still be there.
  expect(messages.filter(({ role }) => role === 'tool').length).toBeLessThan(14)
  expect(textOf(messages)).toContain('"offset":78000')
  // The beginning has gone from before its eyes: it may not replace the whole.
  const shown = 'SELECT path FROM agent_shown_texts WHERE shown_until > 0'
  expect(talk.database.read((db) => db.prepare(shown).pluck().all())).toEqual([])
})

test('with a message, the summary of what was done for it is taken back', async () => {
  const { say, asked, records } = await begin({ window: 24_000 }, ofLongRules)
  await say('Read all rules.', ...reads)
  // A summary was requested within this single turn, so it covers work done for the very message
  // that is replaced next.
  expect(records()).not.toEqual([])
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  talk.replaceMessageId = messages[0]!.id
  expect(await say('Read none.')).toBe('completed')
  const told = textOf(asked().at(-1)!.messages)
  expect(told).toContain('Read none.')
  expect(told).not.toMatch(/Read all rules|Summary of the earlier conversation/)
})

test('wherever a summary ends, calls and their results stay together', async () => {
  const { say, asked } = await begin({ window: 128_000 })
  // Two calls in one answer, so a summary could also come between calls that belong together.
  const look = { calls: ['a', 'b'].map((query) => ({ name: 'search_product_guide', args: { query } })) }
  await say('', look, look)
  await say('', look)
  const { sessionId, database } = talk
  const places = database.read((db) =>
    compileTranscript(loadTranscriptSnapshot(db, sessionId)).map(({ ordinal }) => ordinal),
  )
  // Question, two steps and an answer, then question, one step and an answer make seven places.
  expect(places).toHaveLength(7)
  for (const place of places) {
    // The summary ends just before each place in turn, so one of them also falls between a
    // question and its steps.
    await database.writeTransaction((db) =>
      insertCompactionCheckpoint(db, {
        sessionId,
        summary: 'A novel.',
        sourceHash: '',
        coversThroughOrdinal: place - 1,
        retainedPartIds: [],
        executionFacts: [],
      }),
    )
    expect(await say()).toBe('completed')
    // A result without its call, or a call without its result, would show here as a refusal.
    expect(asked().at(-1)!.refusal).toBeUndefined()
  }
})
