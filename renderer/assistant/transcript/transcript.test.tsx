/*
 * Checks the transcript in two ways: pure functions such as the entry order, the reveal step and
 * the key handling are called directly, and the message list is rendered over a registry made up
 * here. Turns are built by feeding small events to `applyRunEvent`, so what is rendered is a state
 * that the shared reducer has produced. `show` fills the shared `snapshot` and sets `publish`,
 * which replaces the snapshot and wakes the subscribers; a test therefore has to call `show`
 * before `publish`. Mocks of the router and of `quillVane` keep the list away from navigation and
 * stored data.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantMessage } from '../../../shared/assistant/index.ts'
import { applyRunEvent, type AssistantTurn, emptyTurn } from '../../../shared/assistant/turn/index.ts'
import { RECEIVED_NOTICE, WITHHELD_NOTICE } from '../../../shared/research/index.ts'
import { loadAssistantTexts } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import {
  type AgentRunRegistry,
  AgentRunRegistryContext,
  type AgentRunSnapshot,
  NO_SESSION_SNAPSHOT,
} from '../runs/index.ts'
import { transcriptEntries } from './entries.ts'
import { AiAssistantMessageList } from './message-list.tsx'
import {
  chooseActiveAuthoredTurnIndex,
  nextFocusIndex,
  projectAuthoredTurnAnchors,
} from './navigator/authored-turns.ts'
import { nextStreamingTextFrame, shouldAnimateStreamingText } from './text/reveal.ts'

/**
 * Hoisted because `vi.mock` is moved above the imports: a plain constant would not be set yet when
 * the factory refers to it.
 */
const navigate = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('@tanstack/react-router', async (load) => ({
  ...(await load<object>()),
  useNavigate: () => navigate,
  // The one match names session 's', the same that `show` gives to the list and that the events
  // carry.
  useMatches: ({ select }: { select: (matches: object[]) => unknown }) =>
    select([{ pathname: '/ai-assistant', search: { session: 's' } }]),
}))
// Reads come back empty, and each subscription returns a function that does nothing, so that an
// effect has something to call when it cleans up.
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    listAiAssistantRunSummaries: async () => [],
    onAiAssistantRunSummariesChanged: () => () => {},
    onAiAssistantSessionUpdated: () => () => {},
    listAiAssistantSessionGroups: async () => [],
    getActivePlan: async () => null,
    onModelProvidersChanged: () => () => {},
    listWorkloadModelProfiles: async () => [],
    onActivePlanChanged: () => () => {},
  },
}))

/**
 * The text defaults to the id, so most tests can name a message once. `runId` is spread in only
 * when given: a message without a run lacks the key altogether.
 */
const asked = (id: string, runId?: string, text = id): AssistantMessage => ({
  id,
  role: 'user',
  parts: [{ type: 'text', content: text }],
  createdAt: 1,
  ...(runId && { runId }),
})
/**
 * It has no parts: the words of an answer come from the turn with the same `runId`, not from this
 * message.
 */
const answered = (runId: string): AssistantMessage => ({
  id: `answer ${runId}`,
  role: 'assistant',
  parts: [],
  createdAt: 1,
  runId,
})
/**
 * A snapshot carries the whole text so far, not what was added. All of them share segment 'a', so
 * a later one is about the same text.
 */
const say = (turn: AssistantTurn, text: string, sequence: number): AssistantTurn => {
  const payload = { segmentId: 'a', text, phase: 'provisional', startedAt: 1 }
  const event = {
    runId: turn.runId,
    sessionId: 's',
    sequence,
    eventType: 'text_snapshot',
    payload,
    createdAt: 1,
  }
  return applyRunEvent(turn, event)
}
/**
 * The status is itself the type of the closing event. It takes sequence 2, right after the text,
 * which took 1.
 */
const ended = (runId: string, text: string, status = 'completed') =>
  applyRunEvent(say(emptyTurn(runId), text, 1), {
    runId,
    sessionId: 's',
    sequence: 2,
    eventType: status,
    payload: {},
    createdAt: 2,
  })
/**
 * The map keeps the order of the arguments, which lets a test hand turns over in another order
 * than the messages.
 */
const turnsOf = (...turns: AssistantTurn[]) => new Map(turns.map((turn) => [turn.runId, turn]))

let snapshot: AgentRunSnapshot
let publish: (change: Partial<AgentRunSnapshot>) => void
// The tests look for the words on the screen, so the texts have to be loaded before anything is
// rendered. Idle work becomes a timer without delay; it is cancelled with `clearTimeout`, since
// its handle is a timer's.
beforeEach(async () => {
  await loadAssistantTexts()
  vi.stubGlobal('requestIdleCallback', (work: () => void) => setTimeout(work))
  vi.stubGlobal('cancelIdleCallback', clearTimeout)
})
// Unmounting comes first, while the stubs still stand: idle work that is cancelled on the way out
// then still has its timer cleared.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

function show(first: Partial<AgentRunSnapshot>, asks: Partial<AgentRunRegistry> = {}) {
  const listeners = new Set<() => void>()
  // `first` is spread last, so a test can override `reading` as well, as the one with 'failed'
  // does.
  snapshot = { ...NO_SESSION_SNAPSHOT, reading: 'ready', ...first }
  // `act` lets React finish rendering before the test goes on. The snapshot is replaced, not
  // changed in place, because a store compared by identity would not notice the latter.
  publish = (change) =>
    act(() => {
      snapshot = { ...snapshot, ...change }
      for (const listener of listeners) listener()
    })
  // The cast covers for the methods that are left out. A test that leads to `start` or `loadOlder`
  // has to bring it in `asks`.
  const registry = {
    subscribe: (_id: string, listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    // It hands out the same object until `publish` replaces it; a fresh copy on each read would
    // look like a change each time.
    getSnapshot: () => snapshot,
    ensureSession: async () => {},
    ...asks,
  } as AgentRunRegistry
  render(
    <AgentRunRegistryContext value={registry}>
      <AiAssistantMessageList sessionId="s" centered={false} />
    </AgentRunRegistryContext>,
  )
}

test('each run is one block below what began it, live or ended, and one that goes on stands below the other', () => {
  const messages = [asked('m1', 'r1'), answered('r1'), answered('r2'), asked('m2', 'r3'), asked('m3')]
  // The turns are in no useful order on purpose: the result has to follow the messages. r1 has a
  // question and an answer but gives one block, r2 has only an answer, and r4 has no message at
  // all and comes last as the current run.
  const turns = turnsOf(emptyTurn('r3'), emptyTurn('r2'), emptyTurn('r1'), emptyTurn('r4'))
  const entries = transcriptEntries({ messages, turns, runId: 'r4' })
  expect(entries.map(({ key }) => key)).toEqual(['m1', 'run:r1', 'run:r2', 'm2', 'run:r3', 'm3', 'run:r4'])
})

test('a summary stands behind the last that it stands for, also between a question and its answer', () => {
  const messages = [asked('m1', 'r1'), answered('r1'), asked('m2', 'r2')]
  const turns = turnsOf(emptyTurn('r1'), emptyTurn('r2'))
  // Cuts each key at its first colon, so that 'run:r1' becomes 'run' and only the order of the
  // kinds is compared.
  const keys = (summaryCoversUntilMessageId: string) =>
    transcriptEntries(
      { messages, turns, runId: 'r2' },
      { latestSummary: 'They met.', summaryCoversUntilMessageId },
    ).map(({ key }) => key.replace(/:.*/, ''))
  expect(keys(messages[1]!.id)).toEqual(['m1', 'run', 'summary', 'm2', 'run'])
  // m2 is covered but the answer of r2 is not, so the summary comes between the two.
  expect(keys('m2')).toEqual(['m1', 'run', 'm2', 'summary', 'run'])
})

test('while one answer comes, nobody looks at the earlier ones', () => {
  let looks = 0
  const old = ended('r1', 'Earlier.')
  const { items } = old
  // Counts each read of the earlier turn's items. The getter returns the same array every time, so
  // whatever compares by identity sees no change.
  Object.defineProperty(old, 'items', { get: () => (looks++, items) })
  let live = say(emptyTurn('r2'), 'It', 1)
  show({
    messages: [asked('m1', 'r1'), asked('m2', 'r2')],
    turns: turnsOf(old, live),
    runId: 'r2',
    isLoading: true,
  })
  // Without a first look the comparison at the end would hold even if the getter were never
  // reached.
  const before = looks
  expect(before).toBeGreaterThan(0)
  for (const text of ['It rained', 'It rained. She']) {
    live = say(live, text, 2)
    // A new map with the very same `old` in it, as when only the live turn has changed.
    publish({ turns: turnsOf(old, live) })
  }
  expect(looks).toBe(before)
  expect(screen.getByRole('log').getAttribute('aria-busy')).toBe('true')
})

test('a stopped answer keeps its words and says what became of its tools', () => {
  // Two changes saved and one step unknown both appear in the line below; the count of zero is
  // left out of it.
  const turn = {
    ...ended('r1', 'Half a', 'cancelled'),
    leftBehind: { committed: 2, notStarted: 0, unknown: 1 },
  }
  // The asterisks have to come out as typed: the author's own message is not read as Markdown.
  show({ messages: [asked('m1', 'r1', 'a *b*')], turns: turnsOf(turn), runId: 'r1' })
  screen.getByText('a *b*')
  screen.getByText('Half a')
  screen.getByText('Stopped · 2 changes saved · 1 step that may or may not have worked')
})

test('of words that are kept nowhere nothing is offered again', () => {
  show({ messages: [asked('m1', 'r1', RECEIVED_NOTICE)], turns: turnsOf(ended('r1', 'Yes.')), runId: 'r1' })
  expect(screen.getAllByText(/It is stored nowhere/).length).toBeGreaterThan(0)
  expect(document.body.innerHTML).not.toContain(RECEIVED_NOTICE)
  fireEvent.click(screen.getByRole('button', { name: 'Edit this message' }))
  // The field starts empty, so that the notice can't be sent off as if the author had written it.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('')
})

test('a message of any length can be corrected', async () => {
  // 13 characters a thousand times make 13,000.
  const long = 'Tighten this.'.repeat(1000)
  show({ messages: [asked('long', 'r1', long)], turns: turnsOf(ended('r1', 'Yes.')), runId: 'r1' })
  fireEvent.click(screen.getByRole('button', { name: 'Edit this message' }))
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  // Typing respects a `maxlength`, which setting the value would not: with a limit on the field,
  // 'Now' would be missing.
  await userEvent.type(field, 'Now')
  expect(field.value).toBe(`${long}Now`)
})

test('where only the model may still have the words, "Retry" leaves their message where it is', async () => {
  const start = vi.fn<AgentRunRegistry['start']>()
  const failed = ended('r1', '', 'error')
  const messages = [asked('m1', 'r1', RECEIVED_NOTICE)]
  // The items are emptied by hand, because `ended` sends a text snapshot first, even for an empty
  // text.
  show({ messages, turns: turnsOf({ ...failed, items: [] }), runId: 'r1' }, { start })
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(start).toHaveBeenCalled())
  expect(start.mock.calls[0]![0]).toMatchObject({ content: 'Continue' })
  // With this property the new message would take the place of m1, whose words are not in the
  // transcript any more.
  expect(start.mock.calls[0]![0]).not.toHaveProperty('replaceMessageId')
})

test('where a run that went on for another one has failed, what that one has said stays', async () => {
  const start = vi.fn<AgentRunRegistry['start']>()
  // r2 has no message of its own: it goes on from r1, fails and leaves nothing behind.
  const turns = turnsOf(ended('r1', 'Half a', 'interrupted'), { ...ended('r2', '', 'error'), items: [] })
  show({ messages: [asked('m1', 'r1'), answered('r1')], turns, runId: 'r2' }, { start })
  fireEvent.click(screen.getByRole('button', { name: 'Continue' }))
  await waitFor(() => expect(start).toHaveBeenCalled())
  expect(start.mock.calls[0]![0]).toMatchObject({ content: 'Continue' })
  // Replacing m1 would cost the author 'Half a', which r1 had said in answer to it.
  expect(start.mock.calls[0]![0]).not.toHaveProperty('replaceMessageId')
})

test('after each failure "Continue" still means what the author has pointed at', async () => {
  const start = vi.fn<AgentRunRegistry['start']>()
  const ref = { type: 'chapter', projectId: 'p', chapterId: 'c', label: 'Mei' }
  const segments = [{ kind: 'tag', ref }]
  // Only the first question points at the chapter. The second one is a bare 'Continue', so the
  // reference has to be found further back than the last message.
  const question = { ...asked('m1', 'r1'), parts: [{ type: 'data-composer-segments', segments }] }
  const messages = [question as AssistantMessage, answered('r1'), asked('m2', 'r2', 'Continue')]
  const turns = turnsOf(ended('r1', 'Half a', 'error'), { ...ended('r2', '', 'error'), items: [] })
  show({ messages, turns, runId: 'r2' }, { start })
  fireEvent.click(screen.getByRole('button', { name: 'Continue' }))
  await waitFor(() => expect(start).toHaveBeenCalled())
  expect(start.mock.calls[0]![0]).toMatchObject({ content: 'Continue', references: [ref] })
})

test('a conversation that has become too long for its model leads to a new one', async () => {
  const failed = ended('r1', '', 'error')
  // Only the code sets this failure apart from one that offers "Retry"; the status is 'error' in
  // both.
  const turn = { ...failed, end: { ...failed.end!, code: 'context_budget_exceeded' as const } }
  show({ messages: [asked('m1', 'r1')], turns: turnsOf(turn), runId: 'r1' })
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'New conversation' }))
  const wanted = { kind: 'draft', scope: { scopeType: 'global' } }
  await waitFor(() => expect(useAiAssistantStore.getState().paneRequest).toEqual(wanted))
  // The empty search drops the session 's' that the mocked route holds.
  expect(navigate).toHaveBeenCalledWith(expect.objectContaining({ search: {} }))
})

test('"Copy" takes along what the author reads', async () => {
  const writeText = vi.fn(async () => {})
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  const said = `See app://projects/x/chapters/y/body.md. ${WITHHELD_NOTICE}`
  show({ messages: [asked('m1', 'r1')], turns: turnsOf(ended('r1', said)), runId: 'r1' })
  // The question has a "Copy" as well; the one of the answer comes last in the document.
  fireEvent.click(screen.getAllByRole('button', { name: 'Copy' }).at(-1)!)
  await waitFor(() => expect(writeText).toHaveBeenCalled())
  // The address has to give way to words, with the full stop after it kept, and the lookahead
  // makes sure that no address follows later.
  expect(writeText.mock.calls.join()).toMatch(/^See something in your novel\. (?!.*app:)/)
  expect(writeText.mock.calls.join()).not.toContain(WITHHELD_NOTICE)
})

test('a conversation that could not be read can be asked for again', () => {
  const ensureSession = vi.fn(async () => {})
  show({ reading: 'failed' }, { ensureSession })
  // Showing the list may have asked for the session already; only the call from the click is to
  // count.
  ensureSession.mockClear()
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  expect(ensureSession).toHaveBeenCalledWith('s')
})

/** The way back names it, too. */
const said = (text: string) => screen.getByText(text, { selector: 'p' })

test('the end of a long conversation is there at once, the rest when there is time', async () => {
  const messages = Array.from({ length: 30 }, (_, index) =>
    asked(`m${index}`, `r${index}`, `Question ${index}`),
  )
  // The first call fails and later ones succeed, so a second call shows that a failure doesn't end
  // the loading.
  const loadOlder = vi.fn(async () => {}).mockRejectedValueOnce(new Error('busy'))
  show({ messages, turns: new Map(), hasOlder: true }, { loadOlder })
  // Looked up without waiting: the last question has to be there after the first render, while
  // 'Question 3' is not yet.
  said('Question 29')
  expect(screen.queryByText('Question 3', { selector: 'p' })).toBeNull()
  await waitFor(() => said('Question 0'), { timeout: 30_000 })
  await waitFor(() => expect(loadOlder).toHaveBeenCalledTimes(2), { timeout: 30_000 })
})

// Of 30 missing characters half is 15. Of 7 it would be 4, so the minimum of 6 applies. From 1 the
// minimum would lead to 7, but the target ends at 6. 'other' does not begin the target, which
// therefore appears whole.
test.each([
  ['', 'x'.repeat(30), 15],
  ['', 'x'.repeat(7), 6],
  ['x', 'x'.repeat(6), 6],
  ['other', 'x'.repeat(30), 30],
])('from "%s" towards "%s" the text grows to %i characters', (displayed, target, length) => {
  expect(nextStreamingTextFrame(displayed, target)).toHaveLength(length)
})

// 'a' is on display in each case. 'b' does not continue it, and 2000 characters leave 1999
// missing, more than the leap of 1000.
test.each([
  ['a text that grows', { targetText: 'ab' }, true],
  ['a final one', { targetText: 'ab', isProvisional: false }, false],
  ['one that took another place', { targetText: 'b' }, false],
  ['one that grew while the page was away', { targetText: 'a'.repeat(2000) }, false],
])('%s is revealed bit by bit: %j %s', (_name, state, expected) => {
  expect(shouldAnimateStreamingText({ displayedText: 'a', isProvisional: true, ...state })).toBe(expected)
})

test('the way back leads to every message that a run has answered, in few words', () => {
  // m2 has no run and m3 shares r1 with m1, so two anchors remain. The cloud takes two UTF-16
  // units: cutting by units instead of characters would leave 40 of them, not 80.
  const messages = [
    asked('m1', 'r1', ' a\n b '),
    asked('m2'),
    asked('m3', 'r1'),
    asked('m4', 'r2', '🌧'.repeat(81)),
  ]
  expect(projectAuthoredTurnAnchors(messages).map(({ ordinal, preview }) => [ordinal, preview])).toEqual([
    [1, 'a b'],
    [2, `${'🌧'.repeat(80)}…`],
  ])
})

// The last turn that begins at or above 40 counts: of -90, -10 and 60 that is number 1. Above the
// first turn it is still number 0, and without turns -1.
test.each([
  [[], -1],
  [[50, 60], 0],
  [[-90, -10, 60], 1],
  [[-90, -10], 1],
])('of turns that begin at %j, somebody who reads at 40 reads number %i', (tops, index) => {
  expect(chooseActiveAuthoredTurnIndex(tops, 40)).toBe(index)
})

// There are three turns. Null means that the focus stays: at either end nothing wraps around, and
// 'a' is no key for moving.
test.each([
  [0, 'ArrowDown', 1],
  [2, 'ArrowDown', null],
  [0, 'Home', null],
  [0, 'End', 2],
  [1, 'a', null],
])('from turn %i the key %s leads to %s', (index, key, next) => {
  expect(nextFocusIndex(index, key, 3)).toBe(next)
})
