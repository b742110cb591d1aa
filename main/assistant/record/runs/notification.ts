import type { AssistantRunStatus } from '../../../../shared/assistant/index.ts'
import type {
  NotificationAttention,
  NotificationSourceKey,
} from '../../../../shared/notifications/requests.ts'
import { type Connection, statement } from '../../../runtime/index.ts'
import { projectTaskNotification } from '../../../shell/index.ts'
import { isOfHelper } from '../helpers.ts'

const ATTENTION: Partial<Record<AssistantRunStatus, NotificationAttention>> = {
  waiting_user: 'action',
  running: 'silent',
}

/** Keeps the notification of a run in step with it. Runs that another one sent out speak through that one. */
export function projectAssistantNotification(connection: Connection, runId: string, now: number): void {
  const run = statement(
    connection,
    `SELECT session_id AS sessionId, status, error_code AS errorCode FROM ai_assistant_runs
     WHERE id = ?
       AND NOT ${isOfHelper('session_id')}
       AND NOT EXISTS (SELECT 1 FROM hosted_batch_unit_attempts WHERE child_run_id = ai_assistant_runs.id)`,
  ).get(runId) as { sessionId: string; status: AssistantRunStatus; errorCode: string | null } | undefined
  if (!run) return
  const sourceKey: NotificationSourceKey = `assistant:${runId}`
  const before = statement(connection, 'SELECT event_key FROM notifications WHERE source_key = ?')
    .pluck()
    .get(sourceKey) as string | undefined
  // Nobody needs to hear that a run works, or that they have stopped it themselves.
  if (before === undefined && (run.status === 'running' || run.status === 'cancelled')) return

  const pending = run.status === 'waiting_user' ? pendingCards(connection, runId) : []
  const eventKey = [
    run.status,
    pending.map((card) => card.callId).join(','),
    pending.map((card) => card.id).join(','),
  ].join(':')
  // Ids of calls may hold colons, those of parts don't: they stand behind the last one.
  const known = before?.slice(before.lastIndexOf(':') + 1).split(',') ?? []
  const isStillWaiting =
    run.status === 'waiting_user' &&
    before?.startsWith('waiting_user:') === true &&
    pending.every(({ id }) => known.includes(id))
  projectTaskNotification(
    connection,
    {
      sourceKey,
      kind: 'assistant',
      outcome: run.status,
      eventKey,
      reasonCode: run.status === 'error' ? run.errorCode : null,
      attention: ATTENTION[run.status] ?? 'unread',
      count: 0,
      target: { kind: 'session', sessionId: run.sessionId, runId },
      notifyChange: !isStillWaiting,
    },
    now,
  )
}

/** Once runs are deleted, nobody needs to hear of them. */
export const forgetNotificationsOfGoneRuns = (connection: Connection): unknown =>
  connection
    .prepare(
      `DELETE FROM notifications
       WHERE kind = 'assistant' AND source_key NOT IN (SELECT 'assistant:' || id FROM ai_assistant_runs)`,
    )
    .run()

const pendingCards = (connection: Connection, runId: string) =>
  statement(
    connection,
    `SELECT id, provider_call_id AS callId FROM ai_assistant_message_parts
     WHERE run_id = ? AND kind = 'tool' AND lifecycle_status IN ('ask_pending', 'approval_required')
     ORDER BY provider_call_id`,
  ).all(runId) as { id: string; callId: string }[]
