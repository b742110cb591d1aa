/*
 * Plays made-up run events through applyRunEvent and projectAssistantJournal and checks the turn
 * that comes out. `tell` numbers and times the events, so the sequences and times a test expects
 * follow from an event's place in its list. One long answer, ANSWER, serves two tests: that a turn
 * doesn't depend on when somebody joined, and that untouched items keep their identity. The table
 * at the end holds short runs and looks only at the last item of each.
 */
import { expect, test } from 'vitest'
import type { AssistantRunEvent } from '../records.ts'
import type { RunEventType } from '../run-events.ts'
import { applyRunEvent, emptyTurn, projectAssistantJournal } from './turn.ts'

type Told = [eventType: RunEventType, payload?: Record<string, unknown>]

/** Events as they are pushed, one second after the other. */
const tell = (...told: Told[]): AssistantRunEvent[] =>
  told.map(([eventType, payload = {}], index) => ({
    runId: 'r',
    sessionId: 's',
    sequence: index + 1,
    eventType,
    payload,
    createdAt: (index + 1) * 1000,
  }))

/**
 * The start is fixed at 2500, while the event that first uses it in ANSWER is made at 3000, so a
 * test can tell which of the two times was taken. Without a startedSequence, the event's own
 * sequence counts as the start.
 */
const said = (segmentId: string, text: string, phase: string, startedSequence?: number): Told => [
  'text_snapshot',
  { segmentId, text, phase, startedSequence, startedAt: 2500 },
]
const started = (toolCallId: string, toolName = 'read_chapters'): Told => [
  'tool_call_started',
  { toolCallId, toolName, orderIndex: 0 },
]

test('a card shows what a model has written badly as it was mended, and no stopped call as a failed one', () => {
  // The streamed JSON below holds \', an escape that JSON doesn't know, so it can't be parsed and
  // argsText is replaced by these args once the input is complete. Had it parsed to an object, the
  // streamed text would have stayed.
  const input = { toolCallId: 'c', args: { brief: 'It’s late' } }
  const events = tell(
    started('c'),
    ['tool_call_args', { toolCallId: 'c', delta: String.raw`{"brief":"It\'s late"}` }],
    ['tool_call_input_complete', input],
    ['tool_call_execution_started', { toolCallId: 'c' }],
    ['tool_call_error', { toolCallId: 'c', message: 'The call was interrupted.', wasStopped: true }],
  )
  const [item] = events.reduce(applyRunEvent, emptyTurn('r')).items
  expect(item).toMatchObject({
    argsText: JSON.stringify(input.args),
    state: 'interrupted',
    resultPreview: null,
  })
})

/**
 * Sequences run from 1 to 18. Text a starts at 3 and b at 16; their second snapshots, 4 and 17,
 * carry these starts along because the journal no longer holds the first ones by then. b is still
 * provisional when the run completes, so the ending itself has to make it final.
 */
const ANSWER = tell(
  ['reasoning_snapshot', { text: 'The ferry ' }],
  ['reasoning_snapshot', { text: 'is late.' }],
  said('a', 'I look', 'provisional'),
  said('a', 'I look it up.', 'final', 3),
  started('c1'),
  ['tool_call_args', { toolCallId: 'c1', delta: '{"chapter":' }],
  ['tool_call_args', { toolCallId: 'c1', delta: '4}' }],
  ['tool_call_input_complete', { toolCallId: 'c1', toolInstanceId: 'i1', args: { chapter: 4 } }],
  ['tool_call_execution_started', { toolCallId: 'c1', toolName: 'read_chapters', toolInstanceId: 'i1' }],
  ['tool_call_result', { toolCallId: 'c1', result: { ok: true } }],
  started('c2', 'edit_document'),
  [
    'approval_requested',
    { toolCallId: 'c2', interactionId: 'p', toolName: 'edit_document', input: { a: 1 } },
  ],
  ['approval_responded', { toolCallId: 'c2', interactionId: 'p', approved: true }],
  ['tool_call_error', { toolCallId: 'c2', message: 'The disk is full.' }],
  ['provider_retry', { attempt: 1, maxAttempts: 5, delayMs: 500, reason: 'rate_limited' }],
  said('b', 'Chapter four', 'provisional'),
  said('b', 'Chapter four says so.', 'provisional', 16),
  ['completed', { finalText: 'Chapter four says so.' }],
)

/** What the journal still holds after its newest event: of every text the latest snapshot alone. */
const stored = (events: readonly AssistantRunEvent[]) =>
  events.filter(
    ({ eventType, payload }, index) =>
      eventType !== 'text_snapshot' ||
      !events.slice(index + 1).some((later) => later.payload.segmentId === payload.segmentId),
  )

test('joined at any moment, an answer looks as it does to somebody who was there from the start', () => {
  const live = ANSWER.reduce(applyRunEvent, emptyTurn('r'))
  // Runs from 0, with nothing stored yet, to the full length, with nothing left to come. Joined at
  // 4, for example, the journal has lost snapshot 3, and the text gets its place from
  // startedSequence alone.
  for (let joined = 0; joined <= ANSWER.length; joined++) {
    const before = projectAssistantJournal('r', stored(ANSWER.slice(0, joined)))
    expect(before).toEqual(projectAssistantJournal('r', ANSWER.slice(0, joined)))
    expect(ANSWER.slice(joined).reduce(applyRunEvent, before)).toEqual(live)
  }
  // The reasoning ends at 2500, the startedAt of the text behind it, not at 3000. The retry adds
  // no item because a tool call stands last, and finalText adds none because the run already has
  // texts.
  expect(live.items).toMatchObject([
    { kind: 'reasoning', text: 'The ferry is late.', startedAt: 1000, endedAt: 2500 },
    { kind: 'text', text: 'I look it up.', phase: 'final', sequence: 3 },
    {
      toolName: 'read_chapters',
      state: 'completed',
      argsText: '{"chapter":4}',
      resultPreview: '{"ok":true}',
    },
    {
      toolName: 'edit_document',
      state: 'error',
      resultPreview: 'The disk is full.',
      interaction: { kind: 'approval', status: 'answered', approved: true, inputPreview: '{"a":1}' },
    },
    { kind: 'text', text: 'Chapter four says so.', phase: 'final' },
  ])
})

test('what an event does not touch stays the same object', () => {
  // These sixteen events end with the first snapshot of b, and ANSWER[16] is its second: b alone
  // may become a new object.
  const before = projectAssistantJournal('r', ANSWER.slice(0, 16))
  const after = applyRunEvent(before, ANSWER[16]!)
  expect(after.items.filter((item, index) => item !== before.items[index])).toHaveLength(1)
})

/**
 * Without its first event, the request has to make the call's item itself, and names it 'ask'
 * because the payload gives no name.
 */
const ASKED: Told[] = [
  started('q', 'ask'),
  ['ask_requested', { toolCallId: 'q', interactionId: 'p', input: { questions: [{ question: 'Who?' }] } }],
]
// Each row holds a name, the events and what the last item must at least contain. A call awaiting
// execution ends as unexecuted after 'cancelled' but as interrupted after 'error'. Of two retries
// in a row only the first adds a status item; the text behind them removes it and joins on, 'The
// fer' + 'ry left.'. After load_tools the earlier text counts as whole, so the next one stands
// alone.
test.each<[string, Told[], object]>([
  [
    'stopped while the tool is at work',
    [started('c'), ['tool_call_execution_started', { toolCallId: 'c' }], ['cancelled']],
    { state: 'interrupted' },
  ],
  [
    'stopped before the tool began',
    [started('c'), ['tool_call_input_complete', { toolCallId: 'c' }], ['cancelled']],
    { state: 'unexecuted' },
  ],
  [
    'failed before the tool began',
    [started('c'), ['tool_call_input_complete', { toolCallId: 'c' }], ['error', { message: 'x' }]],
    { state: 'interrupted' },
  ],
  [
    'stopped while a question is open',
    [...ASKED, ['cancelled']],
    { state: 'unexecuted', interaction: { status: 'interrupted' } },
  ],
  [
    'a question with its answer',
    [...ASKED, ['ask_answered', { toolCallId: 'q', answer: '[{"question":"Who?","answers":["Shen"]}]' }]],
    { state: 'completed', interaction: { answers: [{ answers: ['Shen'] }] } },
  ],
  [
    'a call that its author has refused',
    [
      started('c'),
      ['approval_requested', { toolCallId: 'c', interactionId: 'p' }],
      ['approval_responded', { toolCallId: 'c', interactionId: 'p', approved: false, reason: 'No.' }],
      ['completed'],
    ],
    { state: 'unexecuted', interaction: { approved: false, reason: 'No.' } },
  ],
  [
    'a question that is asked again after a restart',
    ASKED.slice(1),
    { toolName: 'ask', interaction: { status: 'pending' } },
  ],
  [
    'a result that tells of a failure',
    [started('c'), ['tool_call_result', { toolCallId: 'c', result: { error: 'gone' } }]],
    { state: 'error' },
  ],
  [
    'a call whose id came before, in an answer that broke off',
    [started('c'), ['tool_call_error', { toolCallId: 'c', message: 'x' }], started('c')],
    { state: 'receiving_input' },
  ],
  ['a server that is away', [['provider_retry', { attempt: 1 }]], { kind: 'status' }],
  [
    'an answer that goes on behind a break',
    [
      ['text_snapshot', { segmentId: 'a', text: 'The fer', phase: 'final' }],
      ['provider_retry', { attempt: 1 }],
      ['provider_retry', { attempt: 2 }],
      ['text_snapshot', { segmentId: 'b', text: 'ry', phase: 'provisional' }],
      ['text_snapshot', { segmentId: 'b', text: 'ry left.', phase: 'final' }],
    ],
    { text: 'The ferry left.', phase: 'final' },
  ],
  [
    'an answer behind tools that had to be loaded first',
    [
      ['text_snapshot', { segmentId: 'a', text: 'Let me look.', phase: 'final' }],
      started('l', 'load_tools'),
      ['provider_retry', { attempt: 1 }],
      ['text_snapshot', { segmentId: 'b', text: 'The ferry left.', phase: 'final' }],
    ],
    { text: 'The ferry left.' },
  ],
  [
    'a run that says everything at its end',
    [['completed', { finalText: 'Yes.' }]],
    { kind: 'text', text: 'Yes.' },
  ],
])('%s', (_name, told, last) => {
  expect(projectAssistantJournal('r', tell(...told)).items.at(-1)).toMatchObject(last)
})
