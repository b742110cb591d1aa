import { REJECTED } from './checks.ts'
import type { Connection } from './connection.ts'
import { TURN_FORK_EVENTS } from './payloads.ts'

type Handler = (event: StreamEvent) => void
export interface StreamEvent {
  type: string
  [field: string]: unknown
}

const ASSISTANT_HANDLERS = {
  delta: 'onDelta',
  text_snapshot: 'onTextSnapshot',
  chunk: 'onChunk',
  task: 'onTask',
  usage: 'onUsage',
  subagent_spawned: 'onSubagentSpawned',
  provider_retry: 'onProviderRetry',
  done: 'onDone',
  error: 'onError',
} as const
export type AssistantStreamHandlers = Partial<
  Record<(typeof ASSISTANT_HANDLERS)[keyof typeof ASSISTANT_HANDLERS], Handler>
>

const FORK_HANDLERS = { context: 'onContext', delta: 'onDelta', done: 'onDone', error: 'onError' } as const
export type CandidateStreamHandlers = Partial<
  Record<(typeof FORK_HANDLERS)[keyof typeof FORK_HANDLERS], Handler>
>

type Unsubscribe = () => void

/** The streamed members: each subscribes before its request is sent, so that no early event is missed. */
export function createStreams({ invokeIpc, listen }: Connection) {
  const subscribe = (subscriber: Handler): Unsubscribe =>
    listen('aiAssistantStream', (event) => subscriber(event as StreamEvent))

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
    onAiAssistantRunStream: (runId: string, handlers: AssistantStreamHandlers): Unsubscribe =>
      subscribe((event) => {
        if (event.runId === runId) dispatchAiAssistantStreamEvent(event, handlers)
      }),

    streamAiAssistantMessage(input: { taskId?: string }, handlers: AssistantStreamHandlers) {
      const taskId = input.taskId?.trim() || crypto.randomUUID()
      const unsubscribe = subscribe((event) => {
        if (event.taskId === taskId && dispatchAiAssistantStreamEvent(event, handlers)) unsubscribe()
      })
      return startStream('aiAssistantStart', { ...input, taskId }, unsubscribe)
    },

    rewriteSelection(input: { sessionId?: string }, handlers: CandidateStreamHandlers) {
      const sessionId = input.sessionId?.trim() || crypto.randomUUID()
      const stop = listen('agentRewriteStream', (payload) => {
        const event = payload as StreamEvent
        if (event.sessionId !== sessionId) return
        if (event.type === 'context') handlers.onContext?.(event)
        else if (event.type === 'delta') handlers.onDelta?.(event)
        else {
          stop()
          if (event.type === 'done') handlers.onDone?.(event)
          else handlers.onError?.(event)
        }
      })
      return startStream('agentRewriteSelection', { ...input, sessionId }, stop)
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

/** Calls the handler of the event's type; true when the event was the stream's last. */
export function dispatchAiAssistantStreamEvent(
  event: StreamEvent,
  handlers: AssistantStreamHandlers,
): boolean {
  if (!Object.hasOwn(ASSISTANT_HANDLERS, event.type)) return false
  handlers[ASSISTANT_HANDLERS[event.type as keyof typeof ASSISTANT_HANDLERS]]?.(event)
  return event.type === 'done' || event.type === 'error'
}
