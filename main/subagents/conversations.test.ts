/*
 * Plays whole conversations against a scripted model server and checks after each step that the
 * views of them agree. A seed makes one `Dice`, which both picks the author's next move from
 * `moves` and shapes the answers of `randomModel`. `pushed` gathers what a page would hear and
 * `known` the messages that should still stand; `compare` holds both against the hydrated chat,
 * the journal and the transcript. At the end the author's conversation and those of its helpers
 * are stopped, and no run or helper may be left open.
 */
import { expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import {
  type AssistantRunEvent,
  isTerminalRunStatus,
  type ModelChoice,
  type PushedEvent,
} from '../../shared/assistant/index.ts'
import { applyRunEvent, emptyTurn, projectAssistantJournal } from '../../shared/assistant/turn/index.ts'
import { assistantSubsystem } from '../assistant/index.ts'
import {
  compileTranscript,
  createTranscriptReader,
  interruptNonTerminalRuns,
  listRunEvents,
  loadTranscriptSnapshot,
} from '../assistant/record/index.ts'
import { setPushTargets } from '../ipc/index.ts'
import { createProject, upsertProjectInstructions } from '../novel/index.ts'
import { runtimeShutdownRegistry } from '../runtime/index.ts'
import { toolsSubsystem } from '../tools/index.ts'
import { ScriptedConversation } from '../tools/scripted-conversation.ts'
import { subagentsSubsystem } from './index.ts'

// An author who sends, stops, takes back and decides at random, while a model speaks, calls, breaks off and sends out helpers.
// Whatever happens, pages, record and model know the same, and nothing stays at work. To look for more:
// SEED=1 CONVERSATIONS=200 STEPS=40 npx vitest run main/subagents/conversations.test.ts

const { SEED = '1', CONVERSATIONS = '3', STEPS = '20' } = process.env
/**
 * One test for each seed, counted up from SEED: SEED=5 with CONVERSATIONS=3 gives 5, 6 and 7, so a
 * failing seed can be run alone.
 */
const seeds = Array.from({ length: Number(CONVERSATIONS) }, (_, index) => Number(SEED) + index)

class Dice {
  #state: number
  #words = 0

  constructor(seed: number) {
    this.#state = Math.imul(seed, 2_654_435_761)
  }

  #roll(): number {
    // `| 0` keeps the state a 32-bit integer, whatever the number of rolls.
    this.#state = (this.#state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), 1 | this.#state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the mixed bits unsigned, so the result is at least 0 and below 1.
    // `below(limit)` therefore never reaches its limit.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  below = (limit: number): number => Math.floor(this.#roll() * limit)
  chance = (share: number): boolean => this.#roll() < share
  /**
   * The list must not be empty: the `!` only quiets the type, and the result would be undefined.
   */
  pick = <One>(list: readonly One[]): One => list[this.below(list.length)]!
  /** No two are the same. */
  word = (): string => `w${++this.#words}`
  words = (): string[] => Array.from({ length: 1 + this.below(6) }, () => `${this.word()} `)

  /** Of what may happen, each as likely as its weight. */
  among = <One>(weighted: readonly (readonly [weight: number, one: One])[]): One => {
    // Walks through the weights until the place falls below zero. With weights 7, 3 and 10 the
    // place is 0 to 19; an 8 becomes 1 after the first and -2 after the second, so the second is
    // taken.
    let place = this.below(weighted.reduce((sum, [weight]) => sum + weight, 0))
    return weighted.find(([weight]) => (place -= weight) < 0)![1]
  }
}

/**
 * These two openings are how `ofHelpers` tells whose conversation a request belongs to, so a
 * helper's instructions and the author's messages must keep them.
 */
const BRIEF = 'A task for a helper:'
const AUTHOR = 'The author says'

/** Says anything that a model can say, to the author and as a helper, whole or broken off. */
function randomModel({ below, chance, pick, word, words, among }: Dice) {
  const anyCall = () => {
    // The old text stands in the project rules that the test creates, and the new text begins with
    // it again, so a later edit still finds its place.
    const edits = [{ oldText: 'No dreams.', newText: `No dreams.${' x'.repeat(below(3))}` }]
    const questions = [{ question: `${word()}?`, options: [{ label: 'A' }, { label: 'B' }] }]
    // Good calls stand beside bad ones: a tool that doesn't exist and arguments whose JSON breaks
    // off.
    return pick<NonNullable<Answer['calls']>[number]>([
      { name: 'read_document', args: { kind: 'project-rules' } },
      { name: 'edit_document', args: { kind: 'project-rules', edits } },
      { name: 'ask', args: { questions } },
      { name: 'list_chapters', args: {} },
      { name: 'nonsense', args: {} },
      { name: 'read_document', args: '{"kind":"proj' },
      { name: 'load_tools', args: { groups: ['planning'] } },
      { name: 'find_documents', args: { query: 'dreams' } },
    ])
  }
  const ofHelpers = (messages: readonly ChatMessage[]): Answer['calls'] => {
    const told = messages.flatMap(({ role, content }) => (role === 'user' ? JSON.stringify(content) : []))
    const isHelper = told.some((text) => text.includes(BRIEF)) && !told.some((text) => text.includes(AUTHOR))
    // Finds helper ids inside JSON that was put into a string and then serialized again, hence the
    // backslashes before the quotes. An id that is mentioned more often is also picked more often.
    const sentOut = [...JSON.stringify(messages).matchAll(/subagentId\\+":\\+"([^"\\]+)/g)]
    const subagentId = sentOut.length > 0 ? pick(sentOut)[1] : undefined
    const talk = (args: object) => [{ name: 'message_subagent', args }]
    if (isHelper)
      return among([
        [7, [{ name: 'submit_subagent_report', args: { status: 'complete', conclusion: word() } }]],
        [3, talk({ kind: pick(['question', 'message']), content: word() })],
        [10, undefined],
      ])
    const sendOut = [{ name: 'spawn_subagent', args: { instructions: `${BRIEF} ${word()}` } }]
    // Without a known helper there is nobody to wait for, write to or cancel, so the only choice
    // is whether to send one out.
    if (!subagentId) return chance(0.25) ? sendOut : undefined
    return among([
      [5, sendOut],
      [2, [{ name: 'wait_for_subagents', args: { ids: [subagentId], timeoutMs: 50 } }]],
      [1, talk({ subagentId, kind: 'message', content: word() })],
      [1, talk({ subagentId, kind: 'cancel' })],
      [1, talk({ subagentId, kind: 'continue', continueKind: 'finish' })],
      [10, undefined],
    ])
  }
  return (messages: readonly ChatMessage[]): Answer => {
    const calls = [
      ...(chance(0.45) ? Array.from({ length: 1 + below(3) }, anyCall) : []),
      ...(ofHelpers(messages) ?? []),
    ]
    // An answer without calls gets text in any case, so a whole answer always has something to say
    // or to do.
    const whole: Answer = {
      ...(chance(0.4) && { reasoning: words() }),
      ...((chance(0.8) || calls.length === 0) && { text: words() }),
      ...(calls.length > 0 && { calls }),
      ...(chance(0.5) && { usage: { input: 10 + below(50), output: below(9) } }),
      ...(chance(0.3) && { pauseMs: 1 + below(8) }),
    }
    // The weights add up to 100 and read as percentages: 73 of 100 answers come whole, the others
    // break off, fail, run out of length or are empty.
    return among<Answer>([
      [73, whole],
      [12, { ...whole, cutAfter: below(4) }],
      [4, { ...whole, cutAfter: below(4), endsQuietly: true }],
      [4, { status: pick([500, 503, 429]), headers: { 'retry-after': '0' } }],
      [3, { ...whole, finish: 'length' }],
      [2, { text: [] }],
      [2, { ...whole, failure: { message: 'overloaded' } }],
    ])
  }
}

/** What of the author's wishes may be refused, since something else has happened meanwhile. */
const refused = async (wish: Promise<unknown>): Promise<boolean> => {
  try {
    await wish
    return false
  } catch (error) {
    // Only these refusals count as ordinary. Any other error is thrown on and fails the
    // conversation.
    if (/CONFLICT|NOT_FOUND|MODEL_FAILED/.test((error as Error).message)) return true
    throw error
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test.each(seeds)('in conversation %i everybody knows the same, and nothing stays at work', async (seed) => {
  // Author and model share these dice, so a roll goes to whoever asks first. The same seed gives
  // the same rolls, but timing can still deal them out differently.
  const dice = new Dice(seed)
  const pushed: AssistantRunEvent[] = []
  setPushTargets(() => [
    {
      push(channel, news) {
        const event = news as PushedEvent
        if (channel === 'aiAssistantStream' && event.type === 'journal') pushed.push(event.event)
      },
    },
  ])
  const talk = await ScriptedConversation.start((database) =>
    database.writeTransaction((db) => {
      const { id: projectId } = createProject(db, { title: 'Tides' })
      upsertProjectInstructions(db, { projectId, content: 'No dreams.\nNo prologue.' })
      return { scopeType: 'project', projectId }
    }),
  )
  const { sessionId, database, server } = talk
  toolsSubsystem.registerAiAssistantHandlers!(() => database)
  subagentsSubsystem.registerAiAssistantHandlers!(() => database)
  await talk.ask('agentSetSettings', { sessionId, approvalMode: 'auto' })
  // A second provider on the same server, used through `responses`. `send` picks one of the two
  // models for each message, so the model can change in the middle of a conversation.
  const { id: providerId } = await talk.ask('modelProviderCreate', {
    name: 'With items',
    type: 'custom',
    baseUrl: server.url,
    apiKey: 'k',
    defaultModel: 'r',
    apiMode: 'responses',
  })
  const models: ModelChoice[] = [talk.model, { providerId, modelId: 'r' }]
  const speak = randomModel(dice)
  const endless = (messages: readonly ChatMessage[]): Answer => {
    // Puts itself back before it speaks, so there is an answer for the next request, however many
    // the runs and helpers make.
    talk.answers.push(endless)
    return speak(messages)
  }
  talk.answers = [endless]

  /** What has happened, for whoever looks for the reason of a fault. */
  const history: string[] = []
  // The ids of the author's messages that should still stand, oldest first. It changes only once a
  // message has been accepted.
  const known: string[] = []
  const latest = async () => (await talk.ask('aiAssistantRunSummariesList'))[0]
  /** A busy server lets a run wait for longer than an author does. */
  const settled = async () => {
    // Gives up after about two seconds (200 times 10 ms) without failing. A run that waits for the
    // user ends the wait at once.
    for (let wait = 0; wait < 200 && (await latest())?.status === 'running'; wait++) await pause(10)
  }
  const send = async (replaceMessageId?: string) => {
    const userMessageId = dice.word()
    const content = `${AUTHOR} ${userMessageId}`
    const message = { sessionId, userMessageId, replaceMessageId, content, language: 'en-US' }
    if (await refused(talk.ask('aiAssistantRunCreate', { ...message, model: dice.pick(models) })))
      return false
    // Taking a message back also removes all that came after it: with w1, w5 and w9, replacing w5
    // leaves w1, and the new id is added behind it.
    if (replaceMessageId) known.splice(known.indexOf(replaceMessageId))
    known.push(userMessageId)
    return true
  }
  const endProgram = () =>
    database.writeTransaction((db) => {
      interruptNonTerminalRuns(db, 'startup_reconciliation')
      subagentsSubsystem.interruptNonTerminalSubagents!(db, Date.now())
    })

  const moves: Record<string, () => Promise<unknown>> = {
    async send() {
      // Read before sending: a refusal is a fault only if no run was open at that time.
      const run = await latest()
      const isFree = !run || isTerminalRunStatus(run.status)
      expect((await send()) || !isFree, 'a message is refused though nothing is at work').toBe(true)
    },
    stop: () => talk.ask('aiAssistantRunStop', { sessionId }),
    // Unlike `crash`, this lets the runs stop and write down what they have before the records are
    // closed.
    async quit() {
      assistantSubsystem.cancelAssistantTasks!()
      await assistantSubsystem.abortAndFlushAllRuns!()
      await endProgram()
    },
    crash: endProgram,
    async goOn() {
      const run = await latest()
      if (run?.status !== 'interrupted') return
      const isRefused = await refused(
        talk.ask('aiAssistantRunContinue', { sessionId, sourceRunId: run.runId }),
      )
      // Being refused is a fault only when the summary had offered to go on.
      expect(isRefused && run.canContinue, 'what can go on does not').toBe(false)
    },
    async takeBack() {
      // Must succeed even while a run is at work, where a plain message may be refused.
      if (known.length) expect(await send(dice.pick(known)), 'no message can be taken back').toBe(true)
    },
    sumUp: () => refused(talk.ask('aiAssistantSessionCompact', { sessionId, language: 'en-US' })),
    trust: () =>
      talk.ask('agentSetSettings', { sessionId, approvalMode: dice.pick(['auto', 'manual'] as const) }),
    async decide() {
      const run = await latest()
      if (run?.status !== 'waiting_user') return
      talk.runId = run.runId
      for (const card of await talk.cards()) {
        const which = { ...talk.run, interactionId: card.interactionId }
        // One card in five stays undecided, so a run can go on waiting while the author does
        // something else.
        if (dice.chance(0.2)) continue
        if (card.kind === 'ask') {
          const answers = [{ question: card.questions[0]!.question, answers: ['A'] }]
          await talk.ask('aiAssistantAskRespond', { ...which, answers })
        } else await talk.ask('aiAssistantApprovalRespond', { ...which, approved: dice.chance(0.6) })
      }
    },
  }
  const LIKELY = [
    [30, 'send'],
    [15, 'stop'],
    [10, 'quit'],
    [5, 'crash'],
    [12, 'goOn'],
    [8, 'takeBack'],
    [4, 'sumUp'],
    [4, 'trust'],
    [12, 'decide'],
  ] as const

  const letters = (text: string) => text.replaceAll(/\s+/g, '')
  async function compare() {
    expect(server.requests.flatMap(({ refusal }) => refusal ?? [])).toEqual([])
    const run = await latest()
    const { messages, turns } = await talk.ask('aiAssistantChatHydrate', { threadId: sessionId })
    const shown = messages.flatMap(({ id, role }) => (role === 'user' ? id : []))
    // The page may show only the latest messages, so they are compared with the end of `known`.
    // With none shown, `slice(-0)` would return the whole list, so `known` itself is compared and
    // must be empty.
    expect(shown).toEqual(shown.length > 0 ? known.slice(-shown.length) : known)
    // An open run is still being written, so its record and its events need not agree yet.
    if (run && !isTerminalRunStatus(run.status)) return
    for (const { runId, items } of turns) {
      const [journal, heard] = database.read((db) => [
        projectAssistantJournal(runId, listRunEvents(db, runId)),
        compileTranscript(loadTranscriptSnapshot(db, sessionId, { runId })),
      ])
      // Rebuilds the turn from pushed events alone, put in order by sequence. `filter` makes a new
      // array, so sorting leaves `pushed` as it is.
      const live = pushed
        .filter((event) => event.runId === runId)
        .sort((one, other) => one.sequence - other.sequence)
        .reduce(applyRunEvent, emptyTurn(runId))
      // The round trip through JSON drops keys that are undefined, so a missing key and an
      // undefined one count as equal.
      expect(JSON.parse(JSON.stringify(live.items))).toEqual(JSON.parse(JSON.stringify(journal.items)))
      const told = heard.map((item) =>
        item.kind === 'tool_step'
          ? item.assistantText
          : item.kind === 'text' && item.role === 'assistant'
            ? item.text
            : '',
      )
      const said = items.map((item) => (item.kind === 'text' ? item.text : ''))
      // What the model will be told must be what the page shows, in the same order; spacing
      // doesn't count.
      expect(letters(told.join(''))).toBe(letters(said.join('')))
      expect(items.filter((item) => item.kind === 'tool' && item.endedAt === undefined)).toEqual([])
    }
    const [cached, stored, open] = database.read((db) => [
      createTranscriptReader(sessionId)(db).parts,
      loadTranscriptSnapshot(db, sessionId).parts,
      db
        .prepare(
          `SELECT id FROM ai_assistant_messages WHERE session_id = @sessionId AND status = 'streaming'
           UNION SELECT id FROM ai_assistant_message_parts WHERE session_id = @sessionId AND kind = 'tool'
             AND lifecycle_status NOT IN ('completed', 'rejected', 'cancelled', 'interrupted', 'error')`,
        )
        .all({ sessionId }),
    ])
    // The transcript reader must give the same parts as a fresh load from the database.
    expect(cached).toEqual(stored)
    expect(open).toEqual([])
  }

  try {
    for (let step = 0; step < Number(STEPS); step++) {
      const move = dice.among(LIKELY)
      // Noted before the move is made, so the error also names a move that fails.
      history.push(move)
      await moves[move]!()
      // Half of the time the next move waits for the run; otherwise it comes after 0 to 29 ms and
      // can hit a run in full swing.
      await (dice.chance(0.5) ? settled() : pause(dice.below(30)))
      await compare()
    }
    await expect.poll(async () => (await latest())?.status).not.toBe('running')
    await compare()
    const helpers = await talk.ask('aiAssistantSubagentsList', { parentSessionId: sessionId })
    for (const id of [sessionId, ...helpers.map(({ childSessionId }) => childSessionId)])
      await talk.ask('aiAssistantRunStop', { sessionId: id })
    // Polled, since the end of a helper's run is taken in by a listener that nobody waits for.
    await expect
      .poll(() =>
        database.read((db) =>
          db
            .prepare(
              `SELECT id FROM ai_assistant_runs WHERE status IN ('running', 'waiting_user')
               UNION SELECT id FROM ai_assistant_subagents WHERE status IN ('running', 'waiting_parent')`,
            )
            .all(),
        ),
      )
      .toEqual([])
  } catch (error) {
    throw new Error(`After ${history.join(', ')}`, { cause: error })
  } finally {
    // The push targets outlive a single test, so they are cleared before the next seed sets its
    // own.
    setPushTargets(() => [])
    await talk.end()
    runtimeShutdownRegistry.disposeSessions()
  }
})
