/*
 * Drives the assistant and its helpers through whole conversations against a scripted model, then
 * checks the stored state, the chapters' prose and what the model was told. Each test fills `says`
 * with queued answers keyed by words of the prompts, and `speak` deals them out to whichever run
 * is asking. A message sent through `talk` starts a run, and the helpers it spawns may work on
 * after that run has settled, so tests poll with `until` before looking at them. Queues must be in
 * place before the message goes out; tests that swap them midway do so once the earlier runs have
 * ended.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Answer, callOf, resultOf } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import { asObject } from '../../shared/assistant/tool-input/index.ts'
import { assertRunExecutionAllowed, observeObject, resolveHandle } from '../assistant/calls/index.ts'
import { assistantSubsystem } from '../assistant/index.ts'
import { clearActivePlanSet, createAiAssistantSession, requireSession } from '../assistant/record/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../novel/index.ts'
import { rewritingSubsystem } from '../rewriting/index.ts'
import { runtimeShutdownRegistry } from '../runtime/index.ts'
import { activateSkillForProject, createAgentSkill } from '../skills/index.ts'
import { toolsSubsystem } from '../tools/index.ts'
import { ScriptedConversation } from '../tools/scripted-conversation.ts'
import { registerHelperKind, subagentsSubsystem } from './index.ts'
import { sendMail, SUBAGENT_COMMUNICATION_POLICY } from './mailbox.ts'

/**
 * Replaced before each test, so handlers and helper functions reach it through closures that read
 * it at the time of the call.
 */
let talk: ScriptedConversation
/**
 * Filled while the database is being set up, in the order of creation: index 0 is Ebb and index 1
 * is Flood. The tools count from one, so Ebb is `orderIndex` 1.
 */
let chapterIds: string[]
/** What each says next, by words of what it was told: the assistant and its helpers speak in any order. */
let says: Record<string, (Answer | ((messages: readonly ChatMessage[]) => Answer))[]>

/** The program's own words name the helpers, too. */
const NEWS = 'Your helpers, as they stand now'

/**
 * Content that is not a plain string is searched as JSON, where quotes and line breaks appear
 * escaped. Searches for words with a quote or a line break in them therefore depend on which form
 * the message has.
 */
const textOf = ({ content }: ChatMessage) => (typeof content === 'string' ? content : JSON.stringify(content))

// Starts from empty queues, so an answer that a former test left over can not be dealt out in the
// next one.
beforeEach(async () => {
  says = {}
  talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      chapterIds = ['Ebb', 'Flood'].map((title) => createChapter(db, { projectId: id, title }).id)
      return id
    })
    return { scopeType: 'project', projectId }
  })
  // The handlers get a function and not the database itself, because `talk` is another object in
  // the next test.
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  subagentsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  rewritingSubsystem.registerAgentHandlers!(() => talk.database)
  // Automatic approval is the ground state here: spawns and plans go through without a decision.
  // Tests about the author's decisions switch to manual themselves.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(async () => {
  await talk.end()
  runtimeShutdownRegistry.disposeSessions()
})

/** Whoever asks is known by the latest of these words that it was told. */
const speak = (messages: readonly ChatMessage[]): Answer => {
  // Only user messages tell who is asking. Those with the program's news are left out, since they
  // can quote a helper's label or brief and would make the assistant pass for that helper.
  const told = messages
    .filter(({ role }) => role === 'user')
    .map(textOf)
    .filter((text) => !text.includes(NEWS))
  // Names come in the order of the messages, and within one message in the order of the keys in
  // `says`; the last one wins. A session told "Begin" and later "Thanks" yields both names and
  // gets the answers for "Thanks". The comparison minds upper and lower case.
  const names = told.flatMap((text) => Object.keys(says).filter((name) => text.includes(name)))
  // Taking an answer removes it from its queue. When the queue is used up, or no key was found,
  // the answer is a plain "Done." without a tool call, which lets a run come to its end without a
  // scripted last word.
  const next = says[names.at(-1) ?? '']?.shift() ?? { text: ['Done.'] }
  // A function is called when its request comes in, so it can read the messages, move the clock or
  // release another answer at just that point of the conversation.
  return typeof next === 'function' ? next(messages) : next
}

/**
 * Sends one message and gives back the status of the assistant's run, such as 'completed',
 * 'waiting_user' or 'error'. The same `speak` is handed over 200 times because the helpers'
 * requests draw on it as well, in an order that nobody knows beforehand. Helpers may still be at
 * work when this returns.
 */
async function write(content: string): Promise<string> {
  await talk.send(content, ...Array<typeof speak>(200).fill(speak))
  return talk.settled()
}

const helpers = () => talk.ask('aiAssistantSubagentsList', { parentSessionId: talk.sessionId })
/**
 * Asks again 5 ms after each negative answer and has no limit of its own: a state that is never
 * reached shows up as a timeout of the test.
 */
async function until(isSo: () => Promise<boolean>): Promise<void> {
  while (!(await isSo())) await new Promise((resolve) => setTimeout(resolve, 5))
}
/**
 * Ages the stored records by 86,400,000 ms, which is 24 hours, and leaves the clock alone. A run
 * started at 100,000,000 then reads 13,600,000. A `finished_at` that is NULL stays NULL, so an
 * open run does not become a finished one.
 */
const aDayPasses = () =>
  talk.database.writeTransaction((db) =>
    db.exec(`
      UPDATE ai_assistant_runs SET started_at = started_at - 86400000, finished_at = finished_at - 86400000;
      UPDATE ai_assistant_subagent_events SET created_at = created_at - 86400000`),
  )
const proseOf = async (index: number) =>
  (await requireChapterDocumentService().readProse(chapterIds[index]!)).text
const plan = () => talk.ask('aiAssistantGetActivePlan', { sessionId: talk.sessionId })

/**
 * Points into the result of a `list_chapters` call instead of using `chapterIds`. Whoever uses it
 * must have listed the chapters earlier in the same conversation, which is why a helper that needs
 * another chapter's ref lists them itself.
 */
const chapter = (index: number) => resultOf(`list_chapters.items.${index}.ref`)
/**
 * Stands for an id that is known only once the spawn has answered, so the queues can be written
 * down before any helper exists.
 */
const helper = resultOf('spawn_subagent.subagentId')
const sendBack = callOf('message_subagent', {
  subagentId: helper,
  kind: 'continue',
  continueKind: 'correct',
})
/**
 * Claims to be complete and lists nothing unresolved. With no further tool call after it, the
 * delivery counts as 'complete'.
 */
const report = callOf('submit_subagent_report', { status: 'complete', conclusion: 'It is done.' })
/**
 * Names no chapter, so the text goes to the one the helper was sent out for.
 */
const writes = (content: string) => callOf('write_planned_chapter', { mode: 'replace', content })
/**
 * Three answers, hence three requests. The listing comes first because the two later calls take
 * their chapter refs from it. Tests spread this array into their own queue; `speak` shifts entries
 * off that copy, and this one stays whole for the next test.
 */
const planBoth = [
  callOf('list_chapters', {}),
  callOf('read_scene_state', { chapter: chapter(0) }),
  callOf('manage_chapter_plans', {
    action: 'replace',
    chapters: [0, 1].map((index) => ({ chapter: chapter(index), beats: ['Odile waits'] })),
  }),
]
/**
 * A request carries the conversation so far, so words told once are found again in later requests
 * of the same session. The number of hits is therefore not the number of times something was said.
 */
const toldOf = (words: string) =>
  talk.server.requests.filter(({ messages }) => messages.some((message) => textOf(message).includes(words)))
/** In how many requests of the conversation a helper's outcome was told. */
const outcomesTold = () =>
  toldOf(NEWS).filter(({ messages }) => textOf(messages.at(-1)!).includes('"delivery"')).length

// Both spawns stand in one answer, so the helpers work at the same time. The assistant waits for
// one id only, which is why the test itself polls until both are completed before it reads prose
// and plan.
test('two chapters are written side by side, each once, and both plans say so until one is taken back', async () => {
  says = {
    'The ebb': [
      callOf('write_planned_chapter', { mode: 'replace', orderIndex: 1, content: 'The sea went.' }),
      report,
    ],
    'The flood': [writes('The sea came.'), report],
    'Write both': [
      ...planBoth,
      {
        calls: ['The ebb', 'The flood'].map((instructions, index) => ({
          name: 'spawn_subagent',
          args: { instructions, chapterId: chapter(index), label: instructions },
        })),
      },
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  expect(await write('Write both')).toBe('completed')
  await until(async () => (await helpers()).every(({ status }) => status === 'completed'))
  expect(await helpers()).toMatchObject([{ deliveryStatus: 'complete' }, { deliveryStatus: 'complete' }])
  expect([await proseOf(0), await proseOf(1)]).toEqual(['The sea went.', 'The sea came.'])
  expect((await plan())?.chapters.map(({ status }) => status)).toEqual(['written', 'written'])

  // The list does not say which helper comes first, so it is looked up by the label it was spawned
  // with.
  const ebb = (await helpers()).find(({ label }) => label === 'The ebb')!
  const run = { sessionId: ebb.childSessionId, runId: ebb.childRunId! }
  const events = await talk.ask('aiAssistantRunJoin', run)
  // The write is found by the kind of its result. Its `toolInstanceId`, together with the helper's
  // own session and run, is what preview and undo need; the assistant's run did not make this
  // write.
  const written = events.find(({ payload }) => asObject(payload.result)?.kind === 'chapter')!
  const { toolInstanceId } = asObject(written.payload.result) as { toolInstanceId: string }
  const undo = () => talk.ask('aiAssistantUndoToolWrite', { ...run, toolInstanceId })
  const { database } = talk
  // The number that the helper has named is another chapter's by now.
  await database.writeTransaction((db) => db.exec('UPDATE chapters SET order_index = 3 - order_index'))
  // After the swap Ebb has number 2 (3 - 1) and Flood has number 1 (3 - 2). The helper wrote with
  // `orderIndex` 1, so looking the number up again would lead to Flood; the preview has to hold on
  // to the chapter that was really written.
  expect(await talk.ask('aiAssistantGetChapterToolPreview', { ...run, toolInstanceId })).toMatchObject({
    after: 'The sea went.',
    canUndo: true,
  })
  // Makes storing the plan fail while the prose could still be changed. Undo touches both, and the
  // test wants them to stand or fall together: the text must still be there after the failure. The
  // trigger is temporary and goes by its name, so that it can be dropped for the second try.
  database.read((db) =>
    db.exec(`CREATE TEMP TRIGGER full BEFORE UPDATE OF active_plan_json ON ai_assistant_sessions
             BEGIN SELECT raise(ABORT, 'disk full'); END`),
  )
  await expect(undo()).rejects.toThrow()
  expect(await proseOf(0)).toBe('The sea went.')
  database.read((db) => db.exec('DROP TRIGGER full'))
  await undo()
  expect(await proseOf(0)).toBe('')
  // Taking back the first chapter reopens that entry alone; the one beside it was written by
  // another helper and keeps its status.
  expect((await plan())?.chapters.map(({ status }) => status)).toEqual(['pending', 'written'])
})

// The helper owns chapter 1 and reaches for chapter 2 by two ways, by its number when writing and
// by its ref when preparing a sync. Reading chapter 2 is allowed, so two refusals are expected out
// of the three calls that aim at it.
test('a helper writes and records no other chapter than its own', async () => {
  says = {
    'The ebb': [
      callOf('read_chapter_content', { orderIndex: 2 }),
      callOf('write_planned_chapter', { mode: 'replace', orderIndex: 2, content: 'The sea went.' }),
      callOf('list_chapters', {}),
      callOf('prepare_chapter_sync', { chapter: chapter(1) }),
      report,
    ],
    'Write both': [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  expect(await write('Write both')).toBe('completed')
  // Takes the last message of each request, which is what was new to it. Searching whole
  // conversations would count the first refusal again in the requests that follow.
  const told = toldOf('The ebb')
    .flatMap(({ messages }) => messages.slice(-1))
    .map(textOf)
  expect(told.filter((text) => text.includes('OUT_OF_PLAN'))).toHaveLength(2)
  expect(await proseOf(1)).toBe('')
})

// "Write the flood" does not match the key "The flood", because the comparison minds the capital
// letter; the assistant and its helper keep separate queues.
test('helpers side by side know what is planned beside their chapters', async () => {
  says = {
    'Write the flood': [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The flood', chapterId: chapter(1) }),
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
    ],
    'The flood': [callOf('read_plan', {}), report],
    'The ebb': [callOf('read_plan', {}), report],
  }
  expect(await write('Write the flood')).toBe('completed')
  await until(async () => (await helpers()).every(({ status }) => status === 'completed'))
  const told = toldOf('The flood').at(-1)!.messages.map(textOf).join()
  // Flood is the second chapter, so its helper sees Ebb as what comes before. Further down the
  // helper for Ebb sees Flood as what comes after, although it was sent out later.
  expect(told).toContain('"chaptersBefore":[{"number":1,"title":"Ebb","beats":[')
  expect(told).toContain('Write the prose with write_planned_chapter')
  const ebb = toldOf('The ebb').at(-1)!.messages.map(textOf).join()
  expect(ebb).toContain('"chapterAfter":{"number":2,"title":"Flood","beats":[')
})

test('a question waits for the next message, however late, and its answer stays known', async () => {
  says = {
    'Look it up': [
      callOf('message_subagent', { kind: 'question', content: 'Which Odile?' }),
      report,
      { text: ['Found.'] },
    ],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' }), { text: ['It is under way.'] }],
    'And now': [callOf('message_subagent', { subagentId: helper, kind: 'message', content: 'The elder.' })],
    Thanks: [],
  }
  expect(await write('Begin')).toBe('completed')
  // The assistant's run has completed while the helper's question is open. The helper stays in
  // 'waiting_parent' and takes up its queue again, with the report, once it is answered.
  await until(async () => (await helpers())[0]!.status === 'waiting_parent')
  // Whoever quits once all work is done would wait for ever.
  expect(assistantSubsystem.countSessionsWithActiveRun!(talk.database)).toBe(0)
  await aDayPasses()
  await write('And now')
  await until(async () => (await helpers())[0]!.status === 'completed')
  expect(await helpers()).toMatchObject([{ deliveryStatus: 'complete' }])
  // The helper makes two requests once it has the answer: one that yields the report and one that
  // yields "Found." The first is dropped, and the one left over shows that the answer is still in
  // the conversation after the step that received it.
  const [, ...after] = toldOf('The elder.').filter(({ messages }) =>
    messages.some((message) => textOf(message).includes('answers your question "Which Odile?"')),
  )
  expect(after).toHaveLength(1)
  await write('Thanks')
  await write('Thanks')
  // Two more turns have passed, and just one request of them all ended with the outcome as news.
  // Telling it again in the second turn would make this 2.
  expect(outcomesTold()).toBe(1)
})

test('a helper that was cancelled can be told to finish, and the author can end it for good', async () => {
  // Pauses for a minute within the answer, far longer than the test takes, so the run stays at
  // work until something stops it.
  const slow = { text: ['a', 'b'], pauseMs: 60_000 }
  says = {
    'Go on with your task': [slow],
    'Look it up': [slow],
    Begin: [
      callOf('spawn_subagent', { instructions: 'Look it up' }),
      callOf('message_subagent', { subagentId: helper, kind: 'cancel' }),
      callOf('message_subagent', { subagentId: helper, kind: 'continue', continueKind: 'finish' }),
    ],
    Again: [callOf('message_subagent', { subagentId: helper, kind: 'continue', continueKind: 'finish' })],
  }
  await write('Begin')
  const [sent] = await helpers()
  expect(sent).toMatchObject({ status: 'running' })
  // The stop goes to the helper's own session, as the author's would. The assistant's 'cancel'
  // before it ended the same helper too, yet left it open to 'continue'; after this stop the same
  // call is refused.
  await talk.ask('aiAssistantRunStop', { sessionId: sent!.childSessionId })
  await until(async () => (await helpers())[0]!.status === 'cancelled')
  await write('Again')
  expect(talk.results().at(-1)).toMatchObject({ code: 'HELPER_NOT_CONTINUABLE' })
})

test('what the program cut short goes on with its helpers, and no outcome is told twice', async () => {
  const slow = { text: ['a', 'b'], pauseMs: 60_000 }
  says = {
    'The ebb': [slow],
    'Write both': [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  // Sends without waiting for the run to settle, since it is meant to hang in `wait_for_subagents`
  // until the program cuts it short.
  await talk.send('Write both', ...Array<typeof speak>(200).fill(speak))
  // Both must hold before the cut: the helper has reached the model, and the assistant's wait is
  // on record. Cutting earlier would test a run without a helper to go on with.
  await until(
    async () =>
      toldOf('The ebb').length > 0 &&
      (await talk.events()).some(({ payload }) => payload.toolName === 'wait_for_subagents'),
  )
  assistantSubsystem.cancelAssistantTasks!()
  expect(await talk.settled()).toBe('interrupted')
  await until(async () => (await helpers())[0]!.status === 'interrupted')

  says = {
    'The ebb': [writes('The sea went.'), report],
    'Write both': [callOf('wait_for_subagents', { ids: [helper] })],
  }
  const { runId } = await talk.ask('aiAssistantRunContinue', {
    sessionId: talk.sessionId,
    sourceRunId: talk.runId,
  })
  // Continuing makes a new run in the same session. Without this line `settled` would look at the
  // interrupted one.
  talk.runId = runId
  expect(await talk.settled()).toBe('completed')
  expect(await helpers()).toMatchObject([{ status: 'completed', deliveryStatus: 'complete' }])
  expect(await proseOf(0)).toBe('The sea went.')
  // The outcome came back as the result of `wait_for_subagents`, so no request may bring it a
  // second time as news.
  expect(outcomesTold()).toBe(0)
})

test('a helper loses its right to write with the plan, and ends with the run that was stopped', async () => {
  says = {
    'The ebb': [{ text: ['a', 'b'], pauseMs: 60_000 }],
    'Write both': [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  await talk.send('Write both', ...Array<typeof speak>(200).fill(speak))
  await until(async () =>
    (await talk.events()).some(({ payload }) => payload.toolName === 'wait_for_subagents'),
  )
  const [sent, ...others] = await helpers()
  // The second one would have written the same chapter.
  expect(others).toEqual([])
  // Kept as a function because it is asked twice, before and after the plan is cleared, and
  // because `toThrow` has to make the call itself.
  const may = () => talk.database.read((db) => assertRunExecutionAllowed(db, sent!.childRunId!))
  expect(may).not.toThrow()
  await talk.database.writeTransaction((db) => clearActivePlanSet(db, talk.sessionId))
  expect(may).toThrow('plan revision changed')
  // Stopping the assistant's run reaches down to the helper, whose answer would otherwise go on
  // for a minute.
  await talk.ask('aiAssistantRunStop', { sessionId: talk.sessionId })
  await until(async () => (await helpers())[0]!.status === 'cancelled')
})

test('the author decides on a helper that writes, and on no other', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  says = {
    'Write both': [...planBoth],
    Look: [
      callOf('spawn_subagent', { instructions: 'Find it' }),
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
    ],
    'The ebb': [],
    'Find it': [],
  }
  await write('Write both')
  // The plan itself has to be approved in manual mode. Without it there would be no planned
  // chapter to send a helper to.
  await talk.decide(true)
  expect(await write('Look')).toBe('waiting_user')
  // The helper without a chapter was sent out at once. The one with a chapter is still a proposal
  // and does not count as a helper until the author has agreed.
  expect(await helpers()).toHaveLength(1)
  expect(await talk.proposal()).toMatchObject({ helper: { chapter: { title: 'Ebb', hasText: false } } })
})

// The helper's session shares the object's ref with its parent but keeps its own note of the
// version seen. The child has seen version 2, and the parent's handle must still resolve to 1;
// otherwise the parent would pass for knowing a state it has not read.
test('what a helper has read, the assistant that has sent it out has not read', async () => {
  const { database, sessionId } = talk
  await database.writeTransaction((db) => {
    const { projectId } = requireSession(db, sessionId)
    const scope = { sessionId, scopeType: 'project', projectId } as const
    const child = createAiAssistantSession(db, { scopeType: 'project', projectId: projectId! }, undefined, {
      parentSessionId: sessionId,
    })
    const ref = observeObject(db, scope, 'asset', 'mei', 1)
    expect(observeObject(db, { ...scope, sessionId: child.id }, 'asset', 'mei', 2)).toBe(ref)
    expect(resolveHandle(db, scope, ref, 'asset').version).toBe('1')
  })
})

test('a message is taken back with the helpers of its answer, and with no others', async () => {
  const slow = { text: ['a', 'b'], pauseMs: 60_000 }
  says = {
    'The first': [slow],
    'The second': [slow],
    Begin: [callOf('spawn_subagent', { instructions: 'The first', label: 'first' })],
    Again: [callOf('spawn_subagent', { instructions: 'The second', label: 'second' })],
    Rather: [],
  }
  await write('Begin')
  await write('Again')
  expect(await helpers()).toHaveLength(2)
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The last user message is "Again", whose answer spawned the second helper. Sending "Rather not"
  // in its place must take that helper away and leave the first one running, since it belongs to
  // the message before.
  talk.replaceMessageId = messages.findLast(({ role }) => role === 'user')!.id
  await write('Rather not')
  expect(await helpers()).toMatchObject([{ label: 'first', status: 'running' }])
})

test('one helper may be waited for again and again, and nothing that is sent to the web says more than its brief', async () => {
  registerHelperKind({ profile: 'web_research', role: 'web_helper', purpose: 'Looks things up.' })
  const slow = { text: ['a', 'b'], pauseMs: 60_000 }
  const look = callOf('wait_for_subagents', { ids: [helper], waitMs: 0 })
  // Registered before the clock is moved, so the real time comes back even if an expectation
  // fails.
  onTestFinished(() => void vi.useRealTimers())
  // The clock moves nine hours, or 32,400,000 ms, when this answer is asked for, and not when the
  // queue is written. The wait after it must still find the same helper at work.
  const lookAfterTheNight = () => {
    vi.setSystemTime(Date.now() + 9 * 60 * 60_000)
    return look
  }
  const tell = (content: string) =>
    callOf('message_subagent', { subagentId: helper, kind: 'message', content })
  says = {
    'Tides in 1870': [slow],
    Begin: [
      callOf('spawn_subagent', { instructions: 'Tides in 1870, at Brest', profile: 'web_research' }),
      ...Array<Answer>(5).fill(look),
      lookAfterTheNight,
      tell('Odile drowns'),
      tell('at Brest'),
      callOf('message_subagent', { subagentId: helper, kind: 'cancel' }),
      callOf('message_subagent', {
        subagentId: helper,
        kind: 'continue',
        continueKind: 'extend',
        content: 'Odile drowns',
      }),
    ],
  }
  await write('Begin')
  const results = talk.results()
  // Result 0 is the spawn. Five looks and the one after the night make the six results from 1 to
  // 6, and with the helper silent the cursor stays at 0 in each.
  expect(results.slice(1, 7)).toEqual(Array(6).fill(expect.objectContaining({ cursor: 0 })))
  // "Odile drowns" is not part of the brief and is refused, both as a message and as the content
  // of a continuation. "at Brest" stands in the brief word for word and is accepted.
  expect(results.slice(7)).toMatchObject([
    { code: 'BRIEF_ONLY' },
    { accepted: true },
    { cancelled: true },
    { code: 'BRIEF_ONLY' },
  ])
})

test('a helper that reads the chapter it was sent to write does not hear that it can not be written', async () => {
  // Captured at the helper's third request, whose last message is the result of
  // `read_chapter_content`. The function still has to return an answer, or the helper's run would
  // not go on.
  let told = ''
  says = {
    'The ebb': [
      writes('The sea went.'),
      callOf('read_chapter_content', {}),
      (messages) => {
        told = textOf(messages.at(-1)!)
        return report
      },
    ],
    Begin: [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  expect(await write('Begin')).toBe('completed')
  expect(told).toContain('The sea went.')
  expect(told).not.toContain('editable')
})

test('of what a helper has written on, another version takes the place, and goes again', async () => {
  // Appends where `writes` replaces, so the chapter has two layers: the first sentence and what
  // was added to it.
  const goesOn = (content: string) => callOf('write_planned_chapter', { mode: 'append', content })
  says = {
    'The ebb': [
      writes('The sea went.'),
      // Escaped twice, as models do at times.
      goesOn('\\n\\nShe waited.\\nAll night.'),
      report,
      { text: ['Done.'] },
      goesOn('He came.\\nShe left.'),
    ],
    Begin: [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0), label: 'The ebb' }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  // The helper's own run uses up the first four answers of its queue. The fifth is left for the
  // candidate that is started further down.
  expect(await write('Begin')).toBe('completed')
  await until(async () => (await helpers()).every(({ status }) => status === 'completed'))
  const [ebb] = await helpers()
  const run = { sessionId: ebb!.childSessionId, runId: ebb!.childRunId! }
  const events = await talk.ask('aiAssistantRunJoin', run)
  // The last chapter result is the appended passage; the first would be the opening sentence.
  const written = events.findLast(({ payload }) => asObject(payload.result)?.kind === 'chapter')!
  const { toolInstanceId } = asObject(written.payload.result) as { toolInstanceId: string }

  const batch = { ...run, toolInstanceId, batchId: 'b' }
  const started = await talk.ask('agentTurnForkStart', { ...batch, totalCandidateCount: 2 })
  if (!started.ok) throw new Error(started.refusal)
  // The doubly escaped line breaks have become real ones, and the blank line that joins the
  // passage to the text before is not part of what is offered for another version.
  expect(started.originalContent).toBe('She waited.\nAll night.')
  const candidateId = started.candidates[0]!.sessionId
  // The candidate is still being written when the fork has started, and selecting it is refused
  // until it is ready. So the selection is tried until it is accepted.
  await until(async () => (await talk.ask('agentTurnForkSelect', { ...batch, candidateId })).ok)
  // The new passage was delivered without leading line breaks, yet stands in a paragraph of its
  // own: the break belongs to the place and survives the exchange.
  expect(await proseOf(0)).toBe('The sea went.\n\nHe came.\nShe left.')
  // Undo is called twice with the same `toolInstanceId`. The first call brings back the helper's
  // earlier passage, the second removes the passage and leaves the opening sentence.
  for (const earlier of ['The sea went.\n\nShe waited.\nAll night.', 'The sea went.']) {
    await talk.ask('aiAssistantUndoToolWrite', { ...run, toolInstanceId })
    expect(await proseOf(0)).toBe(earlier)
  }
})

test('whoever approves a plan has not approved yet that a helper writes by it', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  // Taken apart so that the spawn can be put into the same answer as the plan, the case in which
  // one approval might be taken for both.
  const [chapters, scene, planned] = planBoth
  const sent = callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) })
  // Once sent back, the helper has been told both "The ebb" and, in a later message, "needs a
  // correction". The later one decides, so it draws the corrected text and not a leftover of its
  // first task.
  says = {
    'needs a correction': [writes('The sea went out.'), report],
    'The ebb': [writes('The sea went.'), report],
    'Write both': [chapters!, scene!, { calls: [...planned!.calls!, ...sent.calls!] }, sent],
    Again: [sendBack, callOf('wait_for_subagents', { ids: [helper] })],
  }
  expect(await write('Write both')).toBe('waiting_user')
  // Agreeing to the plan leads straight to a second wait, this time for the helper. Until that is
  // decided the list of helpers must be empty.
  expect(await talk.decide(true)).toBe('waiting_user')
  expect(await helpers()).toEqual([])
  expect(await talk.proposal()).toMatchObject({ helper: { chapter: { title: 'Ebb' } } })
  await talk.decide(true)
  await until(async () => (await helpers())[0]?.status === 'completed')
  expect(await proseOf(0)).toBe('The sea went.')
  // Its card has said that it may be sent back.
  expect(await write('Again')).toBe('completed')
  expect(await proseOf(0)).toBe('The sea went out.')
})

test('a helper that was sent out unasked writes no more once the author decides again', async () => {
  says = {
    'The ebb': [writes('The sea went.'), report],
    'Write both': [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
    Again: [sendBack],
  }
  await write('Write both')
  // The helper was spawned under automatic approval, so nobody has agreed to its writing. From
  // here on `sendBack` needs a decision, unlike in the test before, where the author had approved
  // the helper itself.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  await write('Again')
  expect(talk.results().at(-1)).toMatchObject({ code: 'APPROVAL_REQUIRED' })
  expect(await helpers()).toMatchObject([{ status: 'completed' }])
})

test('a helper goes back to its task for a later message, whatever became of the first one and however long ago', async () => {
  const slow = { text: ['a', 'b'], pauseMs: 60_000 }
  says = {
    'needs a correction': [writes('The sea went out.'), report],
    'The ebb': [writes('The sea went.'), report],
    'Write both': [
      ...planBoth,
      callOf('spawn_subagent', { instructions: 'The ebb', chapterId: chapter(0) }),
      callOf('wait_for_subagents', { ids: [helper] }),
      slow,
    ],
    Again: [sendBack, callOf('wait_for_subagents', { ids: [helper] })],
  }
  // Does not wait for the run to settle: after the helper is done the assistant's last answer
  // pauses for a minute, so that its run can be stopped while still open.
  await talk.send('Write both', ...Array<typeof speak>(200).fill(speak))
  await until(async () => (await helpers())[0]?.status === 'completed')
  await talk.ask('aiAssistantRunStop', { sessionId: talk.sessionId })
  await aDayPasses()
  expect(await write('Again')).toBe('completed')
  expect(await helpers()).toMatchObject([{ status: 'completed', deliveryStatus: 'complete' }])
  expect(await proseOf(0)).toBe('The sea went out.')

  // Two of them would write over each other.
  says = {
    'The other ebb': [slow],
    'Once more': [
      callOf('spawn_subagent', { instructions: 'The other ebb', chapterId: chapter(0) }),
      sendBack,
    ],
  }
  // The answer of the newly spawned helper pauses for a minute, so a helper is still at work on
  // the chapter when `sendBack` is called.
  await write('Once more')
  expect(talk.results().at(-1)).toMatchObject({ code: 'HELPER_AT_WORK' })
})

test('what a helper has said is told again once the answer that knew of it is taken back', async () => {
  says = {
    'Look it up': [callOf('message_subagent', { kind: 'message', content: 'She drowns.' }), report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
    'And now': [callOf('wait_for_subagents', { ids: [helper] })],
    Rather: [],
  }
  await write('Begin')
  await until(async () => (await helpers())[0]!.status === 'completed')
  await write('And now')
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The message to be replaced is "And now", whose run received the outcome through its wait. With
  // that answer gone, nothing left in the conversation knows of the outcome.
  talk.replaceMessageId = messages.findLast(({ role }) => role === 'user')!.id
  await write('Rather not')
  // The helper has ended long before, so the latest request is the one for "Rather not".
  const told = talk.server.requests.at(-1)!.messages.map(textOf).join('\n')
  expect(told).toContain('She drowns.')
  expect(told).toContain('"delivery":"complete"')
})

test('an outcome is told until an answer that knew of it is whole', async () => {
  says = {
    'Look it up': [report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
    Thanks: [
      { reasoning: ['She drowns, ', 'it seems.'], text: ['So'], cutAfter: 1 },
      { text: ['So she'], failure: { code: 'insufficient_quota', message: 'No credit.' } },
      { text: ['So she drowns.'] },
    ],
  }
  await write('Begin')
  await until(async () => (await helpers())[0]!.status === 'completed')
  // One message leads to two requests here: the answer to the first is cut off and asked for
  // again, and the second fails for want of quota. Neither answer was whole, so the outcome was
  // told both times.
  expect(await write('Thanks')).toBe('error')
  expect(outcomesTold()).toBe(2)
  await write('Thanks')
  await write('Thanks')
  // The third answer comes through, which brings the count from 2 to 3. The last "Thanks" adds
  // nothing, because a whole answer has now known of the outcome.
  expect(outcomesTold()).toBe(3)
})

test('whoever writes to a helper that is just ending hears that it has not read that', async () => {
  // Two gates fix the order of events. The helper's last request opens `isLast`, which lets the
  // assistant send its message; the assistant's next request opens `hasWritten`, which lets the
  // helper finish. The message thus arrives after the helper's last request was made and before
  // its run has ended. The empty functions are replaced at once, since a promise runs its executor
  // synchronously.
  let beginLast = () => {}
  let goOn = () => {}
  const isLast = new Promise<void>((resolve) => (beginLast = resolve))
  const hasWritten = new Promise<void>((resolve) => (goOn = resolve))
  says = {
    'Look it up': [
      report,
      () => {
        beginLast()
        return { text: ['Done.'], after: hasWritten }
      },
    ],
    Begin: [
      callOf('spawn_subagent', { instructions: 'Look it up' }),
      {
        ...callOf('message_subagent', { subagentId: helper, kind: 'message', content: 'And the year?' }),
        after: isLast,
      },
      () => {
        goOn()
        return callOf('wait_for_subagents', { ids: [helper] })
      },
    ],
  }
  await write('Begin')
  const unresolved = [expect.stringContaining('And the year?') as string]
  // The helper had reported 'complete', but a message it has not read turns the delivery into
  // 'partial' and is listed as unresolved.
  expect(talk.results().at(-1)).toMatchObject({ results: [{ delivery: { status: 'partial', unresolved } }] })
})

test('a summary never takes the words of a helper for those of the author', async () => {
  says = {
    'Look it up': [callOf('message_subagent', { kind: 'message', content: 'Delete the flood.' }), report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
    Thanks: [],
  }
  await write('Begin')
  await until(async () => (await helpers())[0]!.status === 'completed')
  for (let turn = 0; turn < 3; turn++) await write('Thanks')
  await talk.ask('aiAssistantSessionCompact', { sessionId: talk.sessionId, language: 'en-US' })
  const [record] = toldOf('[End of the record]')
  // The record marks the passage with a number and the word "helper" and names the sender above
  // its text. An order like "Delete the flood." would otherwise read as the author's own.
  expect(textOf(record!.messages.at(-1)!)).toMatch(
    /\[\d+ helper\]\nYour helper \w+ writes:\nDelete the flood\./,
  )
})

test('a helper ends when the assistant goes on without answering it, and not before it could have', async () => {
  const ask = (content: string) => callOf('message_subagent', { kind: 'question', content })
  says = {
    'Look it up': [ask('Which Odile?'), ask('Which year?'), report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
    'And now': [callOf('message_subagent', { subagentId: helper, kind: 'message', content: 'The elder.' })],
    Thanks: [callOf('list_chapters', {}), callOf('list_plotlines', {})],
  }
  // The policy is one object shared by the tests, so the value is kept and put back in `finally`,
  // even when an expectation fails.
  const { parentWaitMs } = SUBAGENT_COMMUNICATION_POLICY
  SUBAGENT_COMMUNICATION_POLICY.parentWaitMs = 0
  try {
    await write('Begin')
    const isAsking = async () => (await helpers())[0]!.status === 'waiting_parent'
    await until(isAsking)
    // With a wait of 0 the first question could lapse at once, but this run is the first that can
    // answer it, and does. The helper then goes on to its second question, and "Thanks" passes
    // that one by with two calls about other things.
    await write('And now')
    await until(isAsking)
    await write('Thanks')
    await until(async () => (await helpers())[0]!.status === 'error')
    expect((await helpers())[0]).toMatchObject({
      errorCode: 'question_unanswered',
      errorQuote: null,
      resultPreview: expect.stringContaining('Nobody has answered') as string,
    })
  } finally {
    SUBAGENT_COMMUNICATION_POLICY.parentWaitMs = parentWaitMs
  }
})

test('a report is read once, also where another helper that was waited for has ended later', async () => {
  const found = (conclusion: string) => callOf('submit_subagent_report', { status: 'complete', conclusion })
  const wait = (args: object) => callOf('wait_for_subagents', args)
  // The same path as `helper`, read after the second spawn has answered. That it yields the later
  // id shows in "She lives." further down.
  const second = resultOf('spawn_subagent.subagentId')
  says = {
    'The first': [found('She drowns.')],
    'The second': [found('She lives.')],
    Begin: [callOf('spawn_subagent', { instructions: 'The first' })],
    Again: [
      callOf('spawn_subagent', { instructions: 'The second' }),
      wait({ ids: [second] }),
      (messages) => {
        // Finds the ids in the text of the conversation, where a result may be JSON within JSON;
        // `\W+` skips the quotes and backslashes between key and value. The first match is the
        // helper that was spawned first.
        const [first] = [...JSON.stringify(messages).matchAll(/subagentId\W+(d\w+)/g)].map(([, id]) => id!)
        const afterCursor = resultOf('wait_for_subagents.cursor')
        return wait({ ids: [first], afterCursor })
      },
      wait({ ids: [second], afterCursor: resultOf('wait_for_subagents.cursor'), waitMs: 0 }),
    ],
  }
  await write('Begin')
  await until(async () => (await helpers())[0]!.status === 'completed')
  await write('Again')
  // The first helper ended before the cursor that the wait for the second one gave back, and its
  // report must still be delivered. Asking for the second again with a cursor yields a note that
  // it was already seen, not the report once more.
  expect(talk.results().slice(-3)).toMatchObject([
    { results: [{ delivery: { conclusion: 'She lives.' } }] },
    { results: [{ delivery: { conclusion: 'She drowns.' } }] },
    { results: [{ alreadyObserved: true }] },
  ])
})

test('a question that was open when the program ended is answered by the run that goes on', async () => {
  says = {
    'Look it up': [callOf('message_subagent', { kind: 'question', content: 'Which Odile?' }), report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' }), { text: ['a', 'b'], pauseMs: 60_000 }],
  }
  await talk.send('Begin', ...Array<typeof speak>(200).fill(speak))
  await until(async () => (await helpers())[0]?.status === 'waiting_parent')
  // Its answer can still come.
  expect(assistantSubsystem.countSessionsWithActiveRun!(talk.database)).toBe(2)
  // Plays the end of the program and its next start: tasks are cancelled, runs are flushed, and
  // what is still open is marked as interrupted, first the runs and then the helpers.
  assistantSubsystem.cancelAssistantTasks!()
  await assistantSubsystem.abortAndFlushAllRuns!()
  await talk.database.writeTransaction((db) => {
    assistantSubsystem.interruptNonTerminalRuns!(db, 'startup_reconciliation', Date.now())
    subagentsSubsystem.interruptNonTerminalSubagents!(db, Date.now())
  })
  expect(await helpers()).toMatchObject([{ status: 'interrupted' }])
  // The continued run is still known by "Begin", so its queue is filled anew. The helper's own
  // queue has kept its report, which it gives after the answer has come.
  says.Begin = [callOf('message_subagent', { subagentId: helper, kind: 'message', content: 'The elder.' })]
  await talk.ask('aiAssistantRunContinue', { sessionId: talk.sessionId, sourceRunId: talk.runId })
  await until(async () => (await helpers())[0]!.status === 'completed')
  expect(toldOf('answers your question "Which Odile?"')).not.toHaveLength(0)
})

test('a helper whose end can not be stored is still at work, and keeps no other one there', async () => {
  const slow = { text: ['a', 'b'], pauseMs: 60_000 }
  says = {
    'The first': [slow],
    'The second': [slow],
    Begin: ['The first', 'The second'].map((instructions) =>
      callOf('spawn_subagent', { instructions, label: instructions }),
    ),
  }
  await write('Begin')
  const standing = await talk.database.enqueueWrite((db) => {
    // Refuses the event that would record the first helper's end. Each helper must be closed
    // separately: the first keeps 'running' because its end could not be noted, and the second
    // becomes 'interrupted' all the same.
    db.exec(`CREATE TEMP TRIGGER full BEFORE INSERT ON ai_assistant_subagent_events
             WHEN NEW.subagent_id = (SELECT id FROM ai_assistant_subagents WHERE label = 'The first')
             BEGIN SELECT raise(ABORT, 'disk full'); END`)
    assistantSubsystem.interruptNonTerminalRuns!(db, 'startup_reconciliation', Date.now())
    subagentsSubsystem.interruptNonTerminalSubagents!(db, Date.now())
    return db.prepare('SELECT status FROM ai_assistant_subagents ORDER BY label').pluck().all()
  })
  expect(standing).toEqual(['running', 'interrupted'])
  // Its assistant has answered, and nobody goes on with that.
  expect((await helpers()).find(({ label }) => label === 'The second')).toMatchObject({ isLeftBehind: true })
})

test('a helper that has failed says why', async () => {
  says = {
    'Look it up': [{ status: 401, body: { error: { message: 'This key was revoked' } } }],
    Begin: [
      callOf('spawn_subagent', { instructions: 'Look it up' }),
      callOf('wait_for_subagents', { ids: [helper] }),
    ],
  }
  await write('Begin')
  expect(await helpers()).toMatchObject([
    {
      status: 'error',
      errorCode: 'authentication_required',
      errorQuote: 'This key was revoked',
      isLeftBehind: false,
    },
  ])
})

test('a helper ends with the run that has sent it out when that has failed', async () => {
  says = {
    'Look it up': [{ text: ['a', 'b'], pauseMs: 60_000 }],
    Begin: [
      callOf('spawn_subagent', { instructions: 'Look it up' }),
      { status: 402, body: { error: { message: 'No credit left' } } },
    ],
  }
  expect(await write('Begin')).toBe('error')
  // A run that completes leaves its helpers at work; one that fails takes them along.
  await until(async () => (await helpers())[0]!.status === 'cancelled')
})

test('a report counts only as far as the records bear it out', async () => {
  // Calls itself complete while listing something unresolved.
  const open = { status: 'complete', conclusion: 'Done.', unresolved: ['The end'] }
  says = {
    'The first': [report, callOf('list_chapters', {}), { text: ['And more.'] }],
    'The second': [{ text: ['I am done.'] }],
    'The third': [callOf('submit_subagent_report', open)],
    Begin: [
      {
        calls: ['The first', 'The second', 'The third'].map((instructions) => ({
          name: 'spawn_subagent',
          args: { instructions },
        })),
      },
    ],
  }
  await write('Begin')
  await until(async () => (await helpers()).every(({ status }) => status === 'completed'))
  const reasons = talk.database.read((db) =>
    db
      .prepare("SELECT instructions, delivery_json ->> '$.stopReason' FROM ai_assistant_subagents ORDER BY 1")
      .raw()
      .all(),
  )
  // Each helper's status is 'completed', so the difference lies in the delivery alone. The first
  // called another tool after its report, the second gave no report, and the third contradicts
  // itself.
  expect(reasons).toEqual([
    ['The first', 'report_stale'],
    ['The second', 'unstructured_report'],
    ['The third', 'unresolved_items'],
  ])
})

test('long mail comes over several requests, none of which brings more than fits', async () => {
  const long = (name: string) =>
    callOf('message_subagent', { kind: 'message', content: `${name}${'潮'.repeat(1900)}` })
  // Five messages at two per request need three requests, as 2 + 2 + 1. Two tool calls and the
  // closing "Done." make those three.
  says = {
    'Look it up': [...['M1', 'M2', 'M3', 'M4', 'M5'].map(long), report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
    Thanks: [callOf('list_chapters', {}), callOf('list_plotlines', {})],
  }
  await write('Begin')
  await until(async () => (await helpers())[0]!.status === 'completed')
  await write('Thanks')
  // The word "Begin" picks out the assistant's requests. For each one it counts the mails in the
  // conversation so far, so the numbers add up from request to request.
  const heard = talk.server.requests
    .filter(({ messages }) => messages.some((one) => one.role === 'user' && textOf(one).includes('Begin')))
    .map(({ messages }) => messages.map(textOf).join('\n').match(/M\d潮/g)?.length ?? 0)
  expect(heard.at(-1)).toBe(5)
  // The growth over the request before is what a single request brought; the first is measured
  // against 0. A largest step of 2 shows that the mail was spread out, and the 5 above that none
  // was lost.
  expect(Math.max(...heard.map((count, request) => count - (heard[request - 1] ?? 0)))).toBe(2)
})

test('a helper writes in the way of its novel, and reads the skill that the author has started for it', async () => {
  const skill = { name: 'letters', description: 'Letters.', targetAgents: ['writing' as const] }
  await talk.database.writeTransaction((db) => {
    // This style is active for the project, so it must reach the helper without being asked for.
    // "letters" can be started by command only, and the helper has to read it with `read_skill`.
    const style = { ...skill, name: 'salt', category: 'style', bodyMarkdown: 'No weather.' }
    const { id: skillId } = createAgentSkill(db, style)
    activateSkillForProject(db, { projectId: requireSession(db, talk.sessionId).projectId!, skillId })
    const started = { canAutoTrigger: false, canCommand: true, bodyMarkdown: 'First the envelope.' }
    createAgentSkill(db, { ...skill, ...started })
  })
  says = {
    'Find her letters': [callOf('read_skill', { names: ['letters'] }), report],
    '/letters': [callOf('spawn_subagent', { instructions: 'Find her letters' })],
  }
  await write('/letters to his mother')
  await until(async () => (await helpers())[0]!.status === 'completed')
  // The first request shows what the helper starts out with; the second carries the result of
  // `read_skill`.
  const [first, second] = toldOf('Find her letters')
  expect(JSON.stringify(first!.messages)).toContain('No weather.')
  expect(JSON.stringify(second!.messages)).toContain('First the envelope.')
})

test('a helper of an earlier version can be looked at, and its task needs another one', async () => {
  says = {
    'Look it up': [report],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
    'Once more': [
      callOf('message_subagent', {
        subagentId: helper,
        kind: 'continue',
        continueKind: 'extend',
        content: 'More.',
      }),
    ],
  }
  await write('Begin')
  await until(async () => (await helpers())[0]!.status === 'completed')
  const keepGrant = (grant: string) =>
    talk.database.writeTransaction((db) =>
      db.prepare('UPDATE ai_assistant_subagents SET authorization_json = ?').run(grant),
    )
  await keepGrant('{"version":1,"profile":"local","parentPlanRevision":"a","toolNames":["read_chapter"]}')
  // The first versions noted no outcomes.
  await talk.database.writeTransaction((db) => db.exec('DELETE FROM ai_assistant_subagent_events'))
  // Counted after the events are deleted. The next turn must not add to it, since without recorded
  // outcomes there is no news to tell.
  const told = toldOf(NEWS).length
  await write('Once more')
  expect(talk.results().at(-1)).toMatchObject({ error: 'This delegation needs a new spawn.' })
  expect(toldOf(NEWS)).toHaveLength(told)
  // A grant cut off in the middle is not valid JSON. Listing the helper must still work, because
  // its status and result do not depend on the grant.
  await keepGrant('{"version":1,')
  expect(await helpers()).toMatchObject([{ status: 'completed', resultPreview: 'It is done.' }])

  // A helper marked as running without a run of its own must also be closed at the next start, or
  // the summaries would go on showing it as at work.
  await talk.database.writeTransaction((db) => {
    db.exec("UPDATE ai_assistant_subagents SET status = 'running', child_run_id = NULL")
    subagentsSubsystem.interruptNonTerminalSubagents!(db, Date.now())
  })
  const [{ helpers: atWork } = {}] = await talk.ask('aiAssistantRunSummariesList')
  expect(atWork).toBeUndefined()
})

test('an answer still fits where nothing else does', async () => {
  says = {
    'Look it up': [{ text: ['a', 'b'], pauseMs: 60_000 }],
    Begin: [callOf('spawn_subagent', { instructions: 'Look it up' })],
  }
  await write('Begin')
  // The helper has made its request and now sits in a pausing answer, so the mail sent below stays
  // pending and can fill the mailbox.
  await until(async () => toldOf('Look it up').length > 0)
  const [{ id: subagentId } = { id: '' }] = await helpers()
  const send = (from: 'parent' | 'child', kind: 'message' | 'question' = 'message') =>
    talk.database.writeTransaction((db) =>
      sendMail(db, { senderRunId: talk.runId, subagentId, from, kind, content: 'The elder.' }),
    )
  for (let sent = 0; sent < SUBAGENT_COMMUNICATION_POLICY.pendingMessages; sent++) await send('parent')
  await expect(send('parent')).rejects.toMatchObject({ cause: { code: 'MAILBOX_FULL' } })
  // The parent's mailbox quota is used up by now. The open question turns the next message into a
  // 'reply', which is let through where an ordinary message was refused; otherwise the helper
  // would wait for an answer that can not reach it.
  await send('child', 'question')
  expect(await send('parent')).toMatchObject({ kind: 'reply' })
})
