import type { CustomEventName } from '../shared/assistant/custom-events.ts'
import type { AssistantRunEvent, PushedEvent, RunIdentity } from '../shared/assistant/index.ts'
import type {
  ForkRefused,
  ForkStart,
  RewriteRequest,
  RewriteStreamEvent,
  StartedFork,
  TurnForkStreamEvent,
} from '../shared/rewriting/index.ts'
import type { Connection } from './connection.ts'

interface AssistantStreamHandlers {
  /** What was stored of the run, in the form in which it is read again later. */
  onJournal?: (event: AssistantRunEvent) => void
  /** News that a tool sends while it works, and that nobody stores. */
  onNews?: (name: CustomEventName, value: unknown) => void
}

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

    /** One batch streams several versions, told apart by ids of their own, until the page has enough. */
    async turnForkStart(input: ForkStart, onEvent: (event: TurnForkStreamEvent) => void) {
      const stop = listen('agentTurnForkStream', (payload) => {
        const event = payload as TurnForkStreamEvent
        if (event.batchId === input.batchId) onEvent(event)
      })
      const answer = (await startStream('agentTurnForkStart', input, stop)) as (StartedFork | ForkRefused) & {
        unsubscribe: Unsubscribe
      }
      // A refused batch has no versions.
      if (!answer.ok) stop()
      return answer
    },
  }
}
