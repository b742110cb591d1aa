import type { CustomEventName } from '../shared/assistant/custom-events.ts'
import type { AssistantRunEvent, PushedEvent, RunIdentity } from '../shared/assistant/index.ts'
import type { RewriteRequest, RewriteStreamEvent } from '../shared/rewriting/index.ts'
import { REJECTED } from './checks.ts'
import type { Connection } from './connection.ts'
import { TURN_FORK_EVENTS } from './payloads.ts'

type Handler = (event: StreamEvent) => void
interface StreamEvent {
  type: string
  [field: string]: unknown
}

interface AssistantStreamHandlers {
  /** What was stored of the run, in the form in which it is read again later. */
  onJournal?: (event: AssistantRunEvent) => void
  /** News that a tool sends while it works, and that nobody stores. */
  onNews?: (name: CustomEventName, value: unknown) => void
}

const FORK_HANDLERS = { context: 'onContext', delta: 'onDelta', done: 'onDone', error: 'onError' } as const
type CandidateStreamHandlers = Partial<Record<(typeof FORK_HANDLERS)[keyof typeof FORK_HANDLERS], Handler>>

type Unsubscribe = () => void

/** The streamed members: each subscribes before its request is sent, so that no early event is missed. */
export function createStreams({ invokeIpc, listen }: Connection) {
  const followRun = (runId: string, { onJournal, onNews }: AssistantStreamHandlers): Unsubscribe =>
    listen('aiAssistantStream', (payload) => {
      const pushed = payload as PushedEvent
      if (pushed.runId !== runId) return
      if (pushed.type === 'journal') onJournal?.(pushed.event)
      else onNews?.(pushed.name, pushed.value)
    })

  /** Subscribes, asks, and hands back the answer with the way to end the subscription. */
  async function startStream(
    channel: 'aiAssistantStart' | 'agentRewriteSelection' | 'agentTurnForkStart',
    input: object,
    unsubscribe: Unsubscribe,
  ) {
    try {
      const answer = await invokeIpc(channel, input)
      return { ...(answer as object), unsubscribe }
    } catch (error) {
      unsubscribe()
      throw error
    }
  }

  return {
    onAiAssistantRunStream: followRun,

    /** Listens to a run and sees to it that it is driven. */
    streamAiAssistantMessage: (input: RunIdentity, handlers: AssistantStreamHandlers) =>
      startStream('aiAssistantStart', input, followRun(input.runId, handlers)),

    rewriteSelection(input: RewriteRequest, onEvent: (event: RewriteStreamEvent) => void) {
      const stop = listen('agentRewriteStream', (payload) => {
        const event = payload as RewriteStreamEvent
        if (event.sessionId !== input.sessionId) return
        if (event.type === 'done' || event.type === 'error') stop()
        onEvent(event)
      })
      return startStream('agentRewriteSelection', input, stop)
    },

    /** One batch streams several candidates, told apart by their own session ids, until the page has enough. */
    async turnForkStart(input: { batchId: string }, handlers: CandidateStreamHandlers) {
      const stop = listen('agentTurnForkStream', (payload) => {
        const type = (payload as Partial<StreamEvent> | null)?.type
        if (type === undefined || !isForkEvent(type)) return
        const event = TURN_FORK_EVENTS[type](payload)
        if (event !== REJECTED && event.batchId === input.batchId) handlers[FORK_HANDLERS[type]]?.(event)
      })
      const answer = await startStream('agentTurnForkStart', input, stop)
      // A refused batch has no candidates.
      if ('ok' in answer && !answer.ok) stop()
      return answer
    },
  }
}

const isForkEvent = (type: string): type is keyof typeof FORK_HANDLERS => Object.hasOwn(FORK_HANDLERS, type)
