import { type ReactNode, useCallback } from 'react'
import type { RunIdentity } from '../../../shared/assistant/index.ts'
import type { NotificationRecord } from '../../../shared/notifications/requests.ts'
import {
  NOTIFICATION_CHANGES,
  observeSeen,
  quillVane,
  useRead,
  useVisibleNotification,
} from '../../shell/index.ts'
import { useAgentRunRegistry } from '../runs/use-agent-run.ts'

interface AssistantNotificationVisibilityProps {
  runId: string
  /** The calls that wait for the author here; none when there is nothing to decide. */
  interactionIds: readonly string[]
  className?: string
  children: ReactNode
}

/** Around what asks the author something. Once they have seen it here, the bell is silent about it. */
export function AssistantNotificationVisibility({
  runId,
  interactionIds,
  className,
  children,
}: AssistantNotificationVisibilityProps) {
  const { value: detail } = useRead(
    `run-notification:${runId}`,
    () => quillVane.getNotificationDetail({ sourceKey: `assistant:${runId}` }),
    { refetchOn: NOTIFICATION_CHANGES, isEnabled: interactionIds.length > 0 },
  )
  const notification = detail?.notification
  const isAboutThese = notification && waitingIn(notification).some((id) => interactionIds.includes(id))
  const seen = useVisibleNotification(isAboutThese ? notification : undefined)
  return (
    <div ref={seen} className={className}>
      {children}
    </div>
  )
}

/** One notification names all calls that wait, a card perhaps one of them: that the author sees it is enough. */
const waitingIn = ({ outcome, eventKey }: NotificationRecord): string[] =>
  outcome === 'waiting_user' ? eventKey.slice(eventKey.lastIndexOf(':') + 1).split(',') : []

interface EndOfRunProps {
  run: RunIdentity
  isUnseen: boolean
  className?: string
  children: ReactNode
}

/** The end of an answer. Whoever sees it has seen the answer, for all windows and for the bell. */
export function EndOfRun({ run: { sessionId, runId }, isUnseen, className, children }: EndOfRunProps) {
  const registry = useAgentRunRegistry()
  const seen = useCallback(
    (element: HTMLElement | null) =>
      element && isUnseen ? observeSeen(element, () => registry.markSeen(sessionId, runId)) : undefined,
    [registry, sessionId, runId, isUnseen],
  )
  return (
    <div ref={seen} className={className}>
      {children}
    </div>
  )
}
