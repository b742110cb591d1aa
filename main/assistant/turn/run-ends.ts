import {
  type AssistantRunEvent,
  isTerminalRunStatus,
  type TerminalRunStatus,
} from '../../../shared/assistant/index.ts'
import { logErrorMetadata } from '../../runtime/index.ts'

interface EndedRun {
  runId: string
  sessionId: string
  status: TerminalRunStatus
}
type Listener = (run: EndedRun) => void

/** Replaced, never changed in place: a listener may leave while it is told. */
let listeners: readonly Listener[] = []

/**
 * Tells of every run that ends, whatever has ended it, once its end is stored: also of one that a start finds open, or that
 * is still open when the program goes down. Answers how to stop listening.
 */
export function onRunEnd(listener: Listener): () => void {
  listeners = [...listeners, listener]
  return () => {
    listeners = listeners.filter((known) => known !== listener)
  }
}

export function tellRunEnd({ runId, sessionId, eventType: status }: AssistantRunEvent): void {
  if (!isTerminalRunStatus(status)) return
  for (const listener of listeners)
    try {
      listener({ runId, sessionId, status })
    } catch (error) {
      logErrorMetadata('[assistant] Somebody could not take in the end of a run', error, { ids: { runId } })
    }
}
