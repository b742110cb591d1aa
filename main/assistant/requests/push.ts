import type { CustomEventName, CustomEvents } from '../../../shared/assistant/custom-events.ts'
import type { AssistantRunEvent, PushedEvent, RunIdentity } from '../../../shared/assistant/index.ts'
import { RUN_EVENTS } from '../../../shared/assistant/run-events.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'

let runStateChanged: () => void = () => {}

export function setAssistantRunStateChangeListener(listener: () => void): void {
  runStateChanged = listener
}

/** Tells every window what was stored of a run, in the form in which it is read again later. */
export function publishRunEvent(event: AssistantRunEvent): void {
  const { runId, sessionId, sequence, eventType } = event
  const pushed: PushedEvent = { type: 'journal', event, runId, sessionId, sequence }
  broadcastToAllWindows('aiAssistantStream', pushed)
  // Lists and badges show how a run stands, not what it says.
  const row = Object.hasOwn(RUN_EVENTS, eventType)
    ? RUN_EVENTS[eventType as keyof typeof RUN_EVENTS]
    : undefined
  if (row && 'attention' in row) announceRunStates()
}

/** Tells every window what a tool of this run has just done. */
export function publishNews<Name extends CustomEventName>(
  { runId, sessionId }: RunIdentity,
  name: Name,
  value: CustomEvents[Name],
): void {
  const pushed: PushedEvent = { type: 'news', name, value, runId, sessionId }
  broadcastToAllWindows('aiAssistantStream', pushed)
}

export function announceRunStates(): void {
  broadcastToAllWindows('aiAssistantRunSummariesChanged')
  runStateChanged()
}
