/*
 * Drives the run registry from outside and looks only at its snapshots, its promises and what it
 * asks of an in-memory main process. A test begins runs and tells events on that fake, which calls
 * straight back into the callbacks the registry gave it. Failures and delays come from the flags,
 * from a held `creating` promise or from a replaced api method. Pushes arrive synchronously but
 * reads resolve later, so a test waits for `settled` before it looks at something that had to be
 * read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CustomEventName } from '../../../shared/assistant/custom-events.ts'
import type {
  AssistantMessage,
  AssistantRunEvent,
  AssistantRunStatus,
  AssistantRunSummary,
} from '../../../shared/assistant/index.ts'
import { emptyTurn } from '../../../shared/assistant/turn/index.ts'
import { createAgentRunRegistry, type RegistryApi } from './agent-run-registry.ts'

/** A main process with one conversation, whose runs say what the test lets them say. */
class MainProcess {
  messages: AssistantMessage[] = []
  /**
   * Insertion order counts here: the last key is the latest run, for the stored conversation and
   * for the summaries alike.
   */
  runs = new Map<string, { status: AssistantRunStatus; events: AssistantRunEvent[] }>()
  stopped: string[] = []
  /**
   * Fails reading the conversation and sending a message; the journal has its own flag, so a
   * conversation can load while the events of its run can not.
   */
  isAway = false
  isJournalAway = false
  #followers = new Map<string, Set<(event: AssistantRunEvent) => void>>()
  /**
   * One hearer for each run: a later subscription takes the place of the earlier one, and leaving
   * the stream does not remove it.
   */
  #hearers = new Map<string, (name: CustomEventName, value: unknown) => void>()
  #summaryListeners = new Set<() => void>()
  /** Holds the answer to a new message back. */
  creating = Promise.resolve()

  /**
   * Without a message the run stands alone, as a continued one does, and the stored messages then
   * hold nothing with its id.
   */
  begin(runId: string, message?: { id: string; text: string }): void {
    this.runs.set(runId, { status: 'running', events: [] })
    if (message) {
      const parts = [{ type: 'text' as const, content: message.text }]
      this.messages.push({ id: message.id, role: 'user', parts, runId, createdAt: 1 })
    }
  }
  /**
   * The text is the whole segment so far, under the same segment id each time, so "Hello" and then
   * "Hello, Mei" leave one item and not two.
   */
  say(runId: string, text: string, { pushed = true } = {}): void {
    this.tell(runId, 'text_snapshot', { segmentId: 'a', text, phase: 'provisional', startedAt: 1 }, pushed)
  }
  end(runId: string, status: 'completed' | 'cancelled'): void {
    // Has to come before the event: the listener may read the conversation again within the same
    // call, and would still be told that this run is live.
    this.runs.get(runId)!.status = status
    this.tell(runId, status, {}, true)
  }
  tell(runId: string, eventType: string, payload: Record<string, unknown>, isPushed: boolean): void {
    const { events } = this.runs.get(runId)!
    // Sequences begin at 1 and have no gaps, which fits a follower that starts from 0 and skips
    // what is not above its last one.
    const event = { runId, sessionId: 's', sequence: events.length + 1, eventType, payload, createdAt: 1 }
    events.push(event)
    // An event that is not pushed is in the journal all the same, so only a follower that reads
    // again gets to know it.
    if (isPushed) for (const listener of this.#followers.get(runId) ?? []) listener(event)
  }
  news(runId: string, name: CustomEventName, value: unknown): void {
    this.#hearers.get(runId)?.(name, value)
  }
  announce(): void {
    for (const listener of this.#summaryListeners) listener()
  }

  api: RegistryApi = {
    onAiAssistantRunStream: (runId, { onJournal, onNews }) => {
      this.#hearers.set(runId, onNews!)
      const listeners = this.#followers.get(runId) ?? new Set()
      this.#followers.set(runId, listeners.add(onJournal!))
      return () => void listeners.delete(onJournal!)
    },
    joinAiAssistantRun: async ({ runId, afterSequence = 0 }) => {
      if (this.isJournalAway) throw new Error('away')
      // Strictly later: with events 1 and 2 stored, asking after 1 gives only 2.
      return this.runs.get(runId)!.events.filter(({ sequence }) => sequence > afterSequence)
    },
    hydrateAiAssistantChat: async () => {
      if (this.isAway) throw new Error('away')
      const live = [...this.runs].find(([, { status }]) => status === 'running')
      return {
        messages: this.messages,
        hasOlder: false,
        turns: [],
        activeRun: live ? { runId: live[0] } : null,
        latestRunId: [...this.runs.keys()].at(-1) ?? null,
      }
    },
    // Only the latest run is summed up. As sequences count from 1, the number of events is also
    // the last sequence, and a follower that has seen fewer knows that it must catch up.
    listAiAssistantRunSummaries: async () =>
      [...this.runs]
        .slice(-1)
        .map(
          ([runId, { status, events }]) =>
            ({ runId, sessionId: 's', status, lastEventSequence: events.length }) as AssistantRunSummary,
        ),
    onAiAssistantRunSummariesChanged: (listener) => {
      this.#summaryListeners.add(listener)
      return () => void this.#summaryListeners.delete(listener)
    },
    createAiAssistantRun: async ({ userMessageId, content }) => {
      // Waits before anything is checked or begun, so while the answer is held back there is no
      // run that could be stopped.
      await this.creating
      if (this.isAway) throw new Error('away')
      // Counts runs of every kind: after "first" and "next" the new one is "run-3".
      const runId = `run-${this.runs.size + 1}`
      this.begin(runId, { id: userMessageId, text: content })
      return { runId, commandInvocation: null }
    },
    stopAiAssistantRun: async ({ runId }) => {
      this.stopped.push(runId!)
      // Pushes the cancelled event before the caller has its answer.
      this.end(runId!, 'cancelled')
      return { stopped: true }
    },
    continueAiAssistantRun: async () => {
      this.begin('next')
      return { runId: 'next' }
    },
    markAiAssistantSessionSeen: async () => ({ ok: true }),
  }
}

let main: MainProcess
let registry: ReturnType<typeof createAgentRunRegistry>
beforeEach(() => {
  // The callback runs inside the call that asks for the frame, so no test depends on a real one.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => (draw(), 0))
  main = new MainProcess()
  registry = createAgentRunRegistry(main.api)
})
afterEach(() => vi.unstubAllGlobals())

const shown = () => registry.getSnapshot('s')
const texts = (runId: string) =>
  shown()
    .turns.get(runId)
    ?.items.map((item) => (item.kind === 'text' ? item.text : item.kind))
/**
 * A timer fires after the promise callbacks that are already waiting, and after zero-delay timers
 * set before it, such as the one that shows a new message.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

test('a message shows at once, and its answer under it', async () => {
  registry.beginDraft('s')
  const sent = registry.start({ sessionId: 's', content: 'Hi' })
  // Refused because the first submission is still open, although its message may not show yet.
  await expect(registry.start({ sessionId: 's', content: 'Hi' })).rejects.toThrow('already being submitted')
  await settled()
  expect(shown()).toMatchObject({ isLoading: true, messages: [{ role: 'user' }] })
  await sent
  // The submission is closed by now; this time it is the live run that refuses, hence the other
  // error.
  await expect(registry.start({ sessionId: 's', content: 'Hi' })).rejects.toThrow('non-terminal run')
  main.say('run-1', 'Hello')
  await settled()
  main.say('run-1', 'Hello, Mei')
  // No wait is needed here: the journal was read during the one above, and from then on a pushed
  // event is applied at once.
  expect(texts('run-1')).toEqual(['Hello, Mei'])
  main.end('run-1', 'completed')
  expect(shown()).toMatchObject({ isLoading: false, status: 'completed', messages: [{ runId: 'run-1' }] })
})

test('a message that could not be sent is gone, and another one may be', async () => {
  registry.beginDraft('s')
  main.isAway = true
  await expect(registry.start({ sessionId: 's', content: 'Hi' })).rejects.toThrow('away')
  expect(shown()).toMatchObject({ isLoading: false, messages: [] })
  main.isAway = false
  await registry.start({ sessionId: 's', content: 'Hi' })
  expect(shown().messages).toHaveLength(1)
})

test('stopped before its run has a name, a message stays and its run ends', async () => {
  registry.beginDraft('s')
  let answer = () => {}
  main.creating = new Promise((resolve) => (answer = resolve))
  const sent = registry.start({ sessionId: 's', content: 'Hi' })
  await registry.stop('s')
  // There is no run id to stop yet. The stop is only noted, and the starter carries it out once
  // the run is created and its message confirmed.
  expect(main.stopped).toEqual([])
  answer()
  await sent
  await settled()
  expect(main.stopped).toEqual(['run-1'])
  expect(shown()).toMatchObject({ status: 'cancelled', messages: [{ runId: 'run-1' }] })
})

test('a message whose answer can not be stopped has arrived all the same', async () => {
  registry.beginDraft('s')
  const { stopAiAssistantRun } = main.api
  main.api.stopAiAssistantRun = async () => {
    throw new Error('The disk is full')
  }
  const sent = registry.start({ sessionId: 's', content: 'Hi' })
  await registry.stop('s')
  await sent
  // The failed stop is swallowed after the message was confirmed. Were it thrown, the starter
  // would remove a message that is already stored.
  expect(shown()).toMatchObject({ isLoading: true, messages: [{ runId: 'run-1' }] })
  main.api.stopAiAssistantRun = stopAiAssistantRun
  await registry.stop('s')
  await settled()
  expect(shown()).toMatchObject({ status: 'cancelled' })
})

test('an answer that was stopped is at an end, also while nothing of that can be stored', async () => {
  registry.beginDraft('s')
  await registry.start({ sessionId: 's', content: 'Hi' })
  main.say('run-1', 'Hello')
  // Agrees to stop but tells no event, so the page has to show the end itself. The main process
  // still calls the run live when it is read again, and following it anew is refused because its
  // turn has an end.
  main.api.stopAiAssistantRun = async () => ({ stopped: true })
  await registry.stop('s')
  await settled()
  expect(shown()).toMatchObject({ status: 'cancelled', isLoading: false })
})

test('a run that another window began is followed, and what was never pushed is read', async () => {
  await registry.ensureSession('s')
  main.begin('other', { id: 'm', text: 'From there' })
  main.say('other', 'One')
  main.announce()
  await settled()
  expect([shown().messages[0]?.id, texts('other')]).toEqual(['m', ['One']])
  // The follower has seen sequence 1, the summary now says 2, and that gap makes it read the
  // journal.
  main.say('other', 'One two', { pushed: false })
  main.announce()
  await settled()
  expect(texts('other')).toEqual(['One two'])
})

test('where another window was faster, its message and answer take the place of the one that was refused', async () => {
  await registry.ensureSession('s')
  let refuse = () => {}
  main.creating = new Promise((_resolve, reject) => (refuse = () => reject(new Error('busy'))))
  const sent = registry.start({ sessionId: 's', content: 'From here' })
  await settled()
  main.begin('other', { id: 'm', text: 'From there' })
  main.say('other', 'One')
  main.announce()
  await settled()
  // While the own message is on its way, the other run is known only from its summary and is not
  // read. Removing the refused message is what sets off that read.
  refuse()
  await expect(sent).rejects.toThrow('busy')
  await settled()
  expect([shown().messages.map(({ id }) => id), texts('other')]).toEqual([['m'], ['One']])
})

test('a run that went on for another and was stopped before its first word is the latest', async () => {
  main.begin('first', { id: 'm', text: 'Hi' })
  main.end('first', 'completed')
  await registry.ensureSession('s')
  await registry.continueRun('s', 'first')
  await registry.stop('s')
  await settled()
  expect(shown()).toMatchObject({ runId: 'next', status: 'cancelled' })
})

test('what a run has said that went on for another stays when the author says something else', async () => {
  main.begin('first', { id: 'm', text: 'Hi' })
  main.end('first', 'cancelled')
  await registry.ensureSession('s')
  await registry.continueRun('s', 'first')
  // Stored before the run ends, because the read that follows the end has to find it. Otherwise
  // the snapshot would have no message of "next" to keep.
  main.messages.push({ id: 'a', role: 'assistant', parts: [], runId: 'next', createdAt: 1 })
  main.end('next', 'completed')
  await settled()
  await registry.start({ sessionId: 's', content: 'Go on' })
  expect(shown().messages.map(({ runId }) => runId)).toEqual(['first', 'next', 'run-3'])
})

test('what is pushed while the journal can not be read waits for it', async () => {
  main.begin('r', { id: 'm', text: 'Hi' })
  main.tell('r', 'tool_call_started', { toolCallId: 'c', toolName: 'read_plan' }, true)
  main.isJournalAway = true
  await registry.ensureSession('s')
  main.say('r', 'Do')
  await settled()
  expect(texts('r')).toEqual([])
  main.isJournalAway = false
  // This event, sequence 3, sets off another read, which brings 1 to 3. The early copies of 2 and
  // 3 are then dropped as already seen.
  main.say('r', 'Done')
  await settled()
  expect(texts('r')).toEqual(['tool', 'Done'])
})

test('a conversation that could not be read says so, and is read when somebody asks again', async () => {
  main.isAway = true
  await expect(registry.ensureSession('s')).rejects.toThrow('away')
  expect(shown().reading).toBe('failed')
  main.isAway = false
  // Works only because a failed load is not kept; a successful one is, and is not repeated.
  await registry.ensureSession('s')
  expect(shown().reading).toBe('ready')
})

test('older messages that come late, when another window has taken back what stood below them, are not shown twice', async () => {
  const say = (id: string): AssistantMessage => ({ id, role: 'user', parts: [], createdAt: 1 })
  const { hydrateAiAssistantChat } = main.api
  let answer = () => {}
  const asked = new Promise<void>((resolve) => (answer = resolve))
  main.api.hydrateAiAssistantChat = async (which) => {
    if (which.before !== undefined) await asked
    return { ...(await hydrateAiAssistantChat(which)), hasOlder: which.before === undefined }
  }
  main.messages = [say('later')]
  await registry.ensureSession('s')
  const older = registry.loadOlder('s')
  main.messages = [say('first'), say('instead')]
  await registry.refresh('s')
  // The older page was asked for before "later", but "first" now heads the list, so the answer is
  // dropped. Put in front regardless, it would give "first" and "instead" twice.
  answer()
  await older
  expect(registry.getSnapshot('s').messages.map(({ id }) => id)).toEqual(['first', 'instead'])
})

test('what is read later of the past stands before what came after it', async () => {
  const { hydrateAiAssistantChat } = main.api
  main.api.hydrateAiAssistantChat = async (which) => ({
    ...(await hydrateAiAssistantChat(which)),
    turns: [emptyTurn(which.before === undefined ? 'late' : 'early')],
    hasOlder: which.before === undefined,
  })
  main.messages = [{ id: 'm', role: 'user', parts: [], createdAt: 1 }]
  await registry.ensureSession('s')
  await registry.loadOlder('s')
  // A map keeps the order of insertion, so older turns must be put in ahead of the known ones and
  // not added to them.
  expect([...registry.getSnapshot('s').turns.keys()]).toEqual(['early', 'late'])
})

test('a run that nobody watches still tells of the chapters that it writes', async () => {
  const news = vi.fn()
  registry = createAgentRunRegistry(main.api, news)
  main.begin('r', { id: 'm', text: 'Write' })
  // Nobody subscribes to the conversation or asks for it here; this call alone has to connect the
  // registry to the live run.
  await registry.hydrate()
  main.news('r', 'chapter-content-written', { chapterId: 'c' })
  expect(news).toHaveBeenCalledWith('chapter-content-written', { chapterId: 'c' })
})

test('of many conversations the idle ones are forgotten, never one that is watched', async () => {
  const stop = registry.subscribe('s', () => {})
  main.messages = [{ id: 'm', role: 'user', parts: [], createdAt: 1 }]
  await registry.ensureSession('s')
  for (let count = 0; count < 20; count++) registry.beginDraft(`draft ${count}`)
  expect(shown().messages).toHaveLength(1)
  stop()
  // With its only listener gone, one further conversation is enough for "s" to go, and its
  // snapshot is empty again.
  registry.beginDraft('one more')
  expect(shown().messages).toHaveLength(0)
})
