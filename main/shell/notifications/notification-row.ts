/*
 * Turns a stored row into the record that the rest of the program uses, parsing its two JSON
 * columns on the way. The target is checked against the known shapes, while the timeline is taken
 * as it was stored.
 */
import { z } from 'zod'
import type {
  NotificationAttention,
  NotificationEvent,
  NotificationKind,
  NotificationRecord,
  NotificationSourceKey,
  NotificationTarget,
} from '../../../shared/notifications/requests.ts'

export interface NotificationRow {
  id: string
  source_key: NotificationSourceKey
  kind: NotificationKind
  outcome: string
  target_json: string
  item_count: number
  attention: NotificationAttention
  occurred_at: number
  /**
   * Null while the notification is unread.
   */
  read_at: number | null
  event_key: string
  reason_code: string | null
  timeline_json: string
  /**
   * Read receipts name this number, so a receipt for 1 does not mark a row that has moved on to 2.
   */
  revision: number
}

/**
 * Extra keys are dropped, not refused; an unknown kind or a missing field makes the target null.
 */
const target: z.ZodType<NotificationTarget> = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('chapter'),
    projectId: z.string(),
    chapterId: z.string(),
    reviewInputHash: z.string().nullable(),
  }),
  z.object({ kind: z.literal('session'), sessionId: z.string(), runId: z.string() }),
  z.object({ kind: z.literal('batch'), projectId: z.string(), batchId: z.string() }),
  z.object({ kind: z.literal('update'), version: z.string() }),
  z.object({ kind: z.literal('release-notes'), version: z.string() }),
])

/**
 * Only a wrong shape is forgiven: text that is not JSON at all still makes JSON.parse throw.
 */
export function notificationFromRow(row: NotificationRow): NotificationRecord {
  return {
    id: row.id,
    sourceKey: row.source_key,
    kind: row.kind,
    outcome: row.outcome,
    // A newer program may know targets that this one does not.
    target: target.safeParse(JSON.parse(row.target_json)).data ?? null,
    count: row.item_count,
    attention: row.attention,
    occurredAt: row.occurred_at,
    readAt: row.read_at,
    eventKey: row.event_key,
    revision: row.revision,
    reasonCode: row.reason_code,
    timeline: timelineOf(row),
  }
}

export function timelineOf({ timeline_json }: Pick<NotificationRow, 'timeline_json'>): NotificationEvent[] {
  return JSON.parse(timeline_json) as NotificationEvent[]
}
