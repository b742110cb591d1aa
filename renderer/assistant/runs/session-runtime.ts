import type { AssistantMessage, AssistantRunSummary, CreatedRun } from '../../../shared/assistant/index.ts'
import { type AssistantTurn, emptyTurn } from '../../../shared/assistant/turn/index.ts'
import { drawAside, type quillVane } from '../../shell/index.ts'
import { type FollowApi, followRun, type NewsListener, type RunFollower } from './follow-run.ts'
import { type AgentRunSnapshot, emptySnapshot, runState } from './snapshot.ts'

export type RuntimeApi = FollowApi & Pick<typeof quillVane, 'hydrateAiAssistantChat'>

/** One conversation of this page: its stored messages, and the run that lives. */
export interface SessionRuntime {
  readonly snapshot: AgentRunSnapshot
  /** When somebody last heard of it. */
  readonly touchedAt: number
  listeners: Set<() => void>
  /** Reads the stored messages, unless they are there. */
  load: () => Promise<void>
  /** Reads the latest messages anew. */
  refresh: () => Promise<void>
  /** Reads the messages before the first one that is there. */
  loadOlder: () => Promise<void>
  /** There is nothing to read of a conversation that is not stored yet. */
  beginDraft: () => void
  /** Shows what this run does from now on. */
  follow: (runId: string) => void
  /** The same for one that this page has asked for. */
  followOwn: (runId: string) => void
  /** For its author a run ends when they stop it, also while a full disk takes no word of that. */
  showStopped: (runId: string) => void
  applySummary: (summary: AssistantRunSummary) => void
  /** Shows a message before it is stored. */
  addMessage: (message: AssistantMessage) => void
  /** It is stored, as the beginning of this run, and perhaps understood as a command. */
  confirmMessage: (messageId: string, run: CreatedRun) => void
  removeMessage: (messageId: string) => void
  /** In the place of a message, and of all that followed, stands another one. */
  replaceFrom: (messageId: string, message: AssistantMessage) => void
  dispose: () => void
}

export function createSessionRuntime(
  api: RuntimeApi,
  sessionId: string,
  onNews: NewsListener,
): SessionRuntime {
  const listeners = new Set<() => void>()
  let snapshot = emptySnapshot(sessionId)
  let touchedAt = Date.now()
  let follower: RunFollower | undefined
  let summary: AssistantRunSummary | undefined
  /** Messages that are on their way to be stored. */
  const sending = new Set<string>()
  let loading: Promise<void> | undefined
  let loadingOlder: Promise<void> | undefined
  let stopDrawing: (() => void) | undefined

  function publish(change: Partial<AgentRunSnapshot> = {}): void {
    stopDrawing?.()
    stopDrawing = undefined
    touchedAt = Date.now()
    const next = { ...snapshot, ...change }
    const turn = next.runId === null ? undefined : next.turns.get(next.runId)
    const told = summary?.runId === next.runId ? summary : undefined
    snapshot = { ...next, ...runState(turn, told, sending.size > 0) }
    for (const listener of listeners) listener()
  }

  /** While a model speaks, the page draws once a frame. */
  function showTurn(turn: AssistantTurn): void {
    const turns = new Map(snapshot.turns).set(turn.runId, turn)
    snapshot = { ...snapshot, turns }
    if (!turn.end) {
      stopDrawing ??= drawAside(() => publish())
      return
    }
    follower?.leave()
    follower = undefined
    publish()
    // Only the record knows what a stopped turn has saved or left open, and where one stands that went on for another.
    const hasMessage = snapshot.messages.some(({ runId }) => runId === turn.runId)
    if (turn.end.status !== 'completed' || !hasMessage) void read().catch(() => {})
  }

  function follow(runId: string): void {
    if (follower?.runId === runId || snapshot.turns.get(runId)?.end) return
    follower?.leave()
    follower = followRun(api, { sessionId, runId }, { onTurn: showTurn, onNews })
    const turns = new Map(snapshot.turns)
    if (!turns.has(runId)) turns.set(runId, emptyTurn(runId))
    publish({ runId, turns })
  }

  /** The latest messages; what was read of older ones stays. */
  async function read(): Promise<void> {
    const stored = await api.hydrateAiAssistantChat({ threadId: sessionId })
    const { messages, turns, activeRun, latestRunId, hasOlder } = stored
    const known = new Map(snapshot.messages.map((message) => [message.id, message]))
    const older = snapshot.messages.slice(0, Math.max(0, indexOfMessage(messages[0]?.id)))
    const unsent = snapshot.messages.filter(
      ({ id }) => sending.has(id) && !messages.some((one) => one.id === id),
    )
    publish({
      reading: 'ready',
      messages: [...older, ...messages.map((message) => sameOr(known.get(message.id), message)), ...unsent],
      turns: withTurns(turns),
      hasOlder: older.length > 0 ? snapshot.hasOlder : hasOlder,
      runId: follower?.runId ?? latestRunId,
    })
    if (activeRun) follow(activeRun.runId)
  }

  async function readOlder(): Promise<void> {
    const [first] = snapshot.messages
    if (!first || !snapshot.hasOlder) return
    const before = await api.hydrateAiAssistantChat({ threadId: sessionId, before: first.id })
    // Another window may have taken it back, and then these are not what stands before the messages that are there now.
    if (snapshot.messages[0]?.id !== first.id) return
    publish({
      messages: [...before.messages, ...snapshot.messages],
      // In the order in which they were: the last one tells how full the conversation is.
      turns: new Map([...before.turns.map((turn) => [turn.runId, turn] as const), ...snapshot.turns]),
      hasOlder: before.hasOlder,
    })
  }

  function followOwn(ownRunId: string): void {
    publish({ ownRunId })
    follow(ownRunId)
  }

  const indexOfMessage = (id?: string) => snapshot.messages.findIndex((message) => message.id === id)

  function withTurns(turns: readonly AssistantTurn[]): ReadonlyMap<string, AssistantTurn> {
    const all = new Map(snapshot.turns)
    for (const turn of turns) all.set(turn.runId, sameOr(all.get(turn.runId), turn))
    return all
  }

  /** Another window, or a tool, may have begun it. */
  function readUnknownRun(): void {
    const isIdle = !follower && sending.size === 0 && snapshot.reading === 'ready'
    if (summary && isIdle && summary.runId !== snapshot.runId) void read().catch(() => {})
  }

  return {
    get snapshot() {
      return snapshot
    },
    get touchedAt() {
      return touchedAt
    },
    listeners,
    load: () =>
      (loading ??= read().catch((error: unknown) => {
        loading = undefined
        publish({ reading: 'failed' })
        throw error
      })),
    refresh: read,
    loadOlder: () =>
      (loadingOlder ??= readOlder().finally(() => {
        loadingOlder = undefined
      })),
    beginDraft() {
      loading = Promise.resolve()
      publish({ reading: 'ready' })
    },
    follow,
    followOwn,
    showStopped(runId) {
      const turn = snapshot.turns.get(runId)
      if (turn && !turn.end) showTurn({ ...turn, end: { status: 'cancelled', at: Date.now() } })
    },
    applySummary(next) {
      summary = next
      if (next.runId === follower?.runId) void follower.catchUp(next.lastEventSequence).catch(() => {})
      else readUnknownRun()
      publish()
    },
    addMessage(message) {
      sending.add(message.id)
      publish({ messages: [...snapshot.messages, message] })
    },
    confirmMessage(messageId, { runId, commandInvocation }) {
      sending.delete(messageId)
      publish({
        messages: snapshot.messages.map((message) =>
          message.id === messageId
            ? { ...message, runId, ...(commandInvocation && { commandInvocation }) }
            : message,
        ),
      })
      followOwn(runId)
    },
    removeMessage(messageId) {
      sending.delete(messageId)
      publish({ messages: snapshot.messages.filter(({ id }) => id !== messageId) })
      readUnknownRun()
    },
    replaceFrom(messageId, message) {
      // The stored messages may have been read anew meanwhile.
      const kept = snapshot.messages.filter(({ id }) => id !== message.id)
      const place = kept.findIndex(({ id }) => id === messageId)
      publish({ messages: [...(place < 0 ? kept : kept.slice(0, place)), message] })
    },
    dispose() {
      follower?.leave()
      stopDrawing?.()
      listeners.clear()
    },
  }
}

/** What is told again stays the same object, so that nobody has to draw it anew. */
const sameOr = <Value>(known: Value | undefined, told: Value): Value =>
  known !== undefined && JSON.stringify(known) === JSON.stringify(told) ? known : told
