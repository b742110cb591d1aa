import type {
  NotificationAttention,
  NotificationEvent,
  NotificationKind,
  NotificationSourceKey,
  NotificationTarget,
} from '../../../shared/notifications/requests.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { type NotificationRow, timelineOf } from './notification-row.ts'

/** What an owner says about its subject: how it stands, and whether the author should look. */
export interface TaskNotificationInput {
  sourceKey: NotificationSourceKey
  kind: NotificationKind
  outcome: string
  attention: NotificationAttention
  count: number
  target: NotificationTarget
  /** Tells changes apart that have the same outcome; the outcome when left out. */
  eventKey?: string
  /** A machine's word for why it failed; anything else is not kept. */
  reasonCode?: string | null
  /** False records a change without bringing it before the author again. */
  notifyChange?: boolean
}

/**
 * Writes a notification once: a second one of the same subject changes nothing, even after the first was
 * cleared. Belongs into the write that makes it true.
 */
export function publishNotification(
  connection: Connection,
  input: TaskNotificationInput,
  now: number = systemEnv.now(),
): void {
  const { sourceKey, kind, outcome, target, count, attention, eventKey = outcome } = input
  const event = eventOf(input, now)
  connection
    .prepare(
      `INSERT INTO notifications (
         id, source_key, kind, outcome, target_json, item_count, attention, occurred_at, event_key,
         reason_code, timeline_json
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (source_key) DO NOTHING`,
    )
    .run(
      systemEnv.uuid(),
      sourceKey,
      kind,
      outcome,
      JSON.stringify(target),
      count,
      attention,
      now,
      eventKey,
      event.reasonCode,
      JSON.stringify([event]),
    )
}

/**
 * Keeps the notification of a task in step with it. An important change makes it unread, uncleared and the
 * newest again; any other is only recorded.
 */
export function projectTaskNotification(
  connection: Connection,
  input: TaskNotificationInput,
  now: number = systemEnv.now(),
): void {
  const stored = connection
    .prepare('SELECT * FROM notifications WHERE source_key = ?')
    .get(input.sourceKey) as NotificationRow | undefined
  if (!stored) {
    publishNotification(connection, input, now)
    return
  }
  const { outcome, attention, count, target, eventKey = outcome, notifyChange = true } = input
  const hasChanged =
    eventKey !== stored.event_key ||
    outcome !== stored.outcome ||
    attention !== stored.attention ||
    count !== stored.item_count
  if (!hasChanged) return

  const isImportant = attention !== 'silent' && eventKey !== stored.event_key && notifyChange
  const event = eventOf(input, now)
  connection
    .prepare(
      `UPDATE notifications SET
         outcome = @outcome, attention = @attention, item_count = @count, target_json = @target,
         event_key = @eventKey, reason_code = @reasonCode, timeline_json = @timeline
         ${isImportant ? ', revision = revision + 1, read_at = NULL, cleared_at = NULL, occurred_at = @now' : ''}
       WHERE id = @id`,
    )
    .run({
      id: stored.id,
      outcome,
      attention,
      count,
      target: JSON.stringify(target),
      eventKey,
      reasonCode: event.reasonCode,
      timeline: isImportant ? JSON.stringify([...timelineOf(stored), event]) : stored.timeline_json,
      now,
    })
}

function eventOf({ outcome, reasonCode }: TaskNotificationInput, now: number): NotificationEvent {
  return { outcome, occurredAt: now, reasonCode: safeReason(reasonCode) }
}

/** Only a plain token: the words of a provider may quote what the author wrote. */
function safeReason(reason: string | null | undefined): string | null {
  return reason && /^[a-z][a-z0-9_-]{0,63}$/.test(reason) ? reason : null
}

/** Whoever has seen something so soon was there when it happened. */
const WATCHED_MS = 5000

/** The author has seen what it speaks of where that happened. To those who have watched it, it is no news at all. */
export function readNotificationOf(
  connection: Connection,
  sourceKey: NotificationSourceKey,
  now: number,
): void {
  connection
    .prepare(
      `UPDATE notifications SET read_at = @now, cleared_at = iif(occurred_at > @now - @watched, @now, cleared_at)
       WHERE source_key = @sourceKey AND read_at IS NULL`,
    )
    .run({ now, sourceKey, watched: WATCHED_MS })
}
