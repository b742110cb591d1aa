/*
 * Checks which messages a recorded conversation becomes for a model. Most tests go the whole way:
 * ask opens a run, answer adds requests to it and end closes it, all in a database in memory;
 * request then loads the session, compiles its transcript and projects it for a target. The run's
 * id ties these steps together, so ask has to come first. The pictures are tested on transcript
 * items made by hand, without the database.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ToolEffectClass } from '../../../shared/assistant/index.ts'
import { type Connection, LocalDatabase } from '../../runtime/index.ts'
import { authorSays } from '../record/author-says.ts'
import {
  allocateRunStepSequence,
  closeRunRows,
  compileTranscript,
  createAiAssistantSession,
  keepSpokenTexts,
  loadTranscriptSnapshot,
  recordStepReasoning,
  recordToolInstance,
  type RunEnd,
  settleToolInstance,
  setToolLifecycle,
  type TranscriptItem,
  writeRunEvents,
} from '../record/index.ts'
import { compileProviderInput, type ProjectionTarget } from './provider-input.ts'

let database: LocalDatabase
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  database.read((db) => createAiAssistantSession(db, { scopeType: 'global' }, 's'))
})
afterEach(() => database.close())

/**
 * Resolves to the id of the run that it opens, which answer and end need.
 */
const ask = (userMessageId: string, content: string): Promise<string> =>
  database.writeTransaction((db) => authorSays(db, content, { userMessageId }))

/** One request of a run: what it said, and the calls it made. */
const answer = (runId: string, text: string, ...calls: Record<string, string>[]): Promise<void> =>
  writeRunEvents(database, (db, append) => {
    keepSpokenTexts(db, runId)
    const stepSequence = allocateRunStepSequence(db, runId)
    // The segment is named after its step, so a second request in a run adds a text instead of
    // replacing the first.
    const snapshot = { segmentId: `${stepSequence}`, text, phase: 'final' as const, stepSequence }
    append({ runId, eventType: 'text_snapshot', payload: snapshot })
    if (calls.length > 0) keepSpokenTexts(db, runId)
    for (const call of calls) insertCall(db, runId, stepSequence, call)
  })

/**
 * A call without a result stays running, as if the program had stopped in the middle of it. One
 * with a result is settled as a success.
 */
function insertCall(db: Connection, runId: string, stepSequence: number, call: Record<string, string>) {
  const { toolName = '', args = '{}', result, effect = 'read_only' } = call
  const effectClass = effect as ToolEffectClass
  // The call's id comes from the tool's name, so two calls of one tool in the same run would share
  // it.
  const instance = { runId, stepSequence, toolName, providerCallId: `call-${toolName}`, args, effectClass }
  const id = recordToolInstance(db, instance)!
  setToolLifecycle(db, id, 'running')
  if (result) settleToolInstance(db, id, { lifecycle: 'completed', outcome: 'succeeded', result })
  // A receipt is left even where no result was given: the write is done, but its answer got lost.
  // Other effects leave none.
  if (effect !== 'local_write') return
  db.prepare(
    `INSERT INTO tool_write_receipts (tool_instance_id, run_id, tool_name, receipt_json, created_at)
     VALUES (?, ?, ?, '{}', 0)`,
  ).run(id, runId, toolName)
}

const end = (runId: string, how: RunEnd) =>
  writeRunEvents(database, (db, append) => closeRunRows(db, runId, how, append))

/**
 * It has to match what authorSays records for a run by default, or the thoughts would count as
 * another model's and stay out.
 */
const model = { providerId: 'p', modelId: 'm', apiMode: 'chat_completions' } as const
/**
 * The widest mode with the narrower scope: a text's thought goes back only if its run made calls
 * or the text broke off.
 */
const reasoning = {
  chatReasoningReplay: 'all_assistant_required',
  chatReasoningReplayScope: 'tool_call_turn',
} as const
const request = (target: Partial<ProjectionTarget> = {}) =>
  compileProviderInput(compileTranscript(database.read((db) => loadTranscriptSnapshot(db, 's'))), {
    language: 'en-US',
    model,
    reasoning,
    ...target,
  })

test('a conversation with every kind of break reads as it happened, and each request begins with the last one', async () => {
  const requests: unknown[][] = []
  // Called at each point where a request would go out, so that neighbours can be compared below.
  const heard = () => requests.push(request())

  const first = await ask('q1', 'Who took the letter?')
  heard()
  await answer(first, 'Let me look.', { toolName: 'search', args: '{"query":"letter"}', result: '2 found' })
  heard()
  await answer(first, 'The book does')
  heard() // the line broke; the same run goes on
  // The request before ended with "The book does" and a notice to go on. That notice now stands
  // between the two halves, so the beginning stays the same.
  await answer(first, 'n’t say.')
  await end(first, { terminalKind: 'completed', finalText: 'n’t say.' })

  const stopped = await ask('q2', 'Write a scene.')
  heard()
  await answer(stopped, 'Rain fell on')
  await end(stopped, { terminalKind: 'cancelled' })

  const killed = await ask('q3', 'Rename the ferry.')
  heard()
  // Both calls are still running when the run is killed, but only the rename has left a receipt.
  const write = { toolName: 'rename', effect: 'local_write' }
  await answer(killed, 'At once.', write, { toolName: 'fetch', effect: 'external' })
  await end(killed, { terminalKind: 'interrupted' })
  await ask('q4', 'Is it done?')
  heard()

  // The last request has no successor and is compared with itself.
  for (const [index, messages] of requests.entries())
    expect(requests[index + 1]?.slice(0, messages.length) ?? messages).toEqual(messages)
  // Since each request begins with the one before, the last holds the whole conversation and one
  // snapshot is enough. New wording in a notice changes the file, too.
  const golden = `${JSON.stringify(requests.at(-1), null, 2)}\n`
  await expect(golden).toMatchFileSnapshot('golden-conversation.json')
})

// The changed snapshots share their part objects with the first one, so anything kept by object in
// one round is still there in the next. A stale answer would differ from that of the clone.
test('what is kept of a call never stands for it in other circumstances', async () => {
  const runId = await ask('q', 'Who took the letter?')
  const write = { toolName: 'rename', effect: 'local_write' }
  // The result has 20,000 characters, so that cutting it down makes a difference.
  await answer(runId, '', { toolName: 'search', result: 'A letter. '.repeat(2000) }, write)
  const snapshot = database.read((db) => loadTranscriptSnapshot(db, 's'))
  // Parts come in the order of the calls, so the first is the search.
  const [searched] = snapshot.parts.filter(({ kind }) => kind === 'tool')
  const shortened = new Map([[searched!.id, 1024]])
  const payload = { instanceId: searched!.id, result: 'Nothing.', note: 'Too late.' }
  // It brings a later result for the search, whose own part stays the same object.
  const correction = { ...searched!, id: 'c', kind: 'late_correction', payload }
  const ended = snapshot.runs.map((run) => ({ ...run, status: 'interrupted' as const }))
  // The same parts in a run that goes on, in one that has ended, and in one that has ended without
  // a receipt for the rename.
  const changes = [{}, { runs: ended }, { runs: ended, receiptInstanceIds: new Set<string>() }]
  // The plain form comes first and last, and the unchanged snapshot returns at the end, so that
  // going back is tested as well: 25 comparisons in all.
  const forms = [{}, { language: 'zh-CN' as const }, { canReadResults: true }, { shortened }, {}]
  for (const change of [...changes, { parts: [...snapshot.parts, correction] }, {}])
    for (const form of forms) {
      const past = { ...snapshot, ...change }
      const target = { language: 'en-US' as const, model, reasoning, ...form }
      const said = (of: typeof snapshot) => compileProviderInput(compileTranscript(of), target)
      // Of a copy nothing is kept.
      expect(said(past)).toEqual(said(structuredClone(past)))
    }
})

test('what an earlier version left open ends with its run, and a write that left no receipt may have happened', async () => {
  const runId = await ask('q', 'Go on.')
  // This effect gets no receipt from insertCall.
  const write = { toolName: 'write', effect: 'pipeline_write' }
  await answer(runId, '', write, { toolName: 'search' })
  // Set by hand, because insertCall takes every call as far as running.
  database.read((db) =>
    db.exec(
      `UPDATE ai_assistant_message_parts SET lifecycle_status = 'streaming_args' WHERE tool_name = 'search'`,
    ),
  )
  await end(runId, { terminalKind: 'interrupted' })
  const { parts, ...others } = database.read((db) => loadTranscriptSnapshot(db, 's'))
  const calls = parts.filter(({ kind }) => kind === 'tool')
  expect(calls.map(({ lifecycleStatus }) => lifecycleStatus)).toEqual(['interrupted', 'interrupted'])
  // Both calls now have the same lifecycle, so their verdicts must rest on something else. Only
  // tool parts are passed in, so no texts appear beside the step and the marker.
  expect(compileTranscript({ ...others, parts: calls })).toMatchObject([
    {
      calls: [
        { verdict: { category: 'unknown', safeToRetry: false } },
        { verdict: { category: 'not_started' } },
      ],
    },
    { kind: 'turn_marker' },
  ])
})

test('what a model has thought goes back to it alone', async () => {
  const runId = await ask('q', 'Who took the letter?')
  await answer(runId, '', { toolName: 'search', result: '2 found' })
  // The step numbers must be those that the answers were given: 1 for the search, 2 for the text.
  await database.writeTransaction((db) =>
    recordStepReasoning(db, { runId, stepSequence: 1, text: 'Look it up.' }),
  )
  await answer(runId, 'Nobody.')
  await database.writeTransaction((db) =>
    recordStepReasoning(db, { runId, stepSequence: 2, text: 'Not in the book.', trailing: true }),
  )
  await end(runId, { terminalKind: 'completed' })
  await ask('q2', 'Sure?')
  // An empty thought that stands in for a missing one would show up here as an empty string.
  const thoughts = (target: Partial<ProjectionTarget> = {}) =>
    request(target).flatMap(({ thinking }) => thinking?.map(({ content }) => content) ?? [])
  expect(thoughts()).toEqual(['Look it up.', 'Not in the book.'])
  // In this mode only steps with calls take their thoughts along, so that of the closing text is
  // left out.
  expect(thoughts({ reasoning: { ...reasoning, chatReasoningReplay: 'tool_call_required' } })).toEqual([
    'Look it up.',
  ])
  expect(thoughts({ reasoning: { ...reasoning, chatReasoningReplay: 'forbidden' } })).toEqual([])
  // With no thought of its own among the steps, the other model doesn't get empty ones either.
  expect(thoughts({ model: { ...model, modelId: 'other' } })).toEqual([])
})

test.each(['chat_completions', 'responses'] as const)(
  'a thought that nothing came of goes back only where it can: %s',
  async (apiMode) => {
    await database.writeTransaction((db) => {
      // The run's mode has to match the target's, or the thought would be withheld as another
      // model's and the chat case would find no answer.
      const runId = authorSays(db, 'Who took the letter?', { apiMode })
      recordStepReasoning(db, { runId, stepSequence: 1, text: 'Look it up.', trailing: true })
    })
    const answers = request({ model: { ...model, apiMode } }).filter(({ role }) => role === 'assistant')
    // The run has no calls, so its thought is in scope only because it broke off. Chat gets it on
    // a message that holds just "…".
    expect(answers).toHaveLength(apiMode === 'responses' ? 0 : 1)
  },
)

test('of more pictures than a request can hold the oldest are only named', () => {
  const asked = (index: number, byteLength: number): TranscriptItem => {
    const name = `${index}.webp`
    const image = {
      id: name,
      name,
      url: name,
      mimeType: 'image/webp' as const,
      width: 1,
      height: 1,
      byteLength,
    }
    const said = { text: 'Look', origin: 'author' as const, messageId: null, runId: null, ordinal: index }
    return { kind: 'text', role: 'user', ...said, images: [image] }
  }
  // A message with a picture has a list of parts, so string content means that its picture was
  // left out. All items are the author's, so no notices are added that would count as well.
  const named = (count: number, byteLength: number) =>
    compileProviderInput(
      Array.from({ length: count }, (_, index) => asked(index, byteLength)),
      { language: 'en-US', model, reasoning },
    ).filter(({ content }) => typeof content === 'string')
  expect(named(32, 1)).toEqual([])
  // Room is given from the newest back, so of 34 the first two lose theirs.
  expect(named(34, 1)).toMatchObject([
    { content: expect.stringContaining('Picture "0.webp"') },
    { content: expect.stringContaining('Picture "1.webp"') },
  ])
  // Here the bytes decide: four pictures of 2 MiB fit, the fifth and oldest doesn't.
  expect(named(5, 2 ** 21)).toHaveLength(1)
})
