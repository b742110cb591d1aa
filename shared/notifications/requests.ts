export type NotificationKind = 'assistant' | 'consistency' | 'hosted-batch' | 'update' | 'release-notes'

/** The owner and its subject: a run, a review's job, a batch or a version. There is one notification for each. */
export type NotificationSourceKey =
  `${'assistant' | 'consistency' | 'batch' | 'update' | 'release-notes'}:${string}`

/**
 * "silent" is listed but never counted, "unread" counts until it was read, "action" for as long as it is
 * listed, because the author has to decide something.
 */
export type NotificationAttention = 'silent' | 'unread' | 'action'

/** What a notification is about, and where it leads. */
export type NotificationTarget =
  | { kind: 'chapter'; projectId: string; chapterId: string; reviewInputHash: string | null }
  | { kind: 'session'; sessionId: string; runId: string }
  | { kind: 'batch'; projectId: string; batchId: string }
  | { kind: 'update'; version: string }
  | { kind: 'release-notes'; version: string }

/** One important change, as it was then. */
export interface NotificationEvent {
  outcome: string
  occurredAt: number
  reasonCode: string | null
}

export interface NotificationRecord {
  id: string
  sourceKey: NotificationSourceKey
  kind: NotificationKind
  outcome: string
  /** Null when it was written by a newer program. */
  target: NotificationTarget | null
  /** Findings or chapters, as the kind has it. */
  count: number
  attention: NotificationAttention
  occurredAt: number
  readAt: number | null
  /** What tells one important change from the next. */
  eventKey: string
  /** Moves on with every important change; a receipt names the one that was seen. */
  revision: number
  reasonCode: string | null
  /** Oldest first. */
  timeline: NotificationEvent[]
}

export interface DisplayedNotification extends NotificationRecord {
  display: { subject: string | null; context: string | null; sourceAt: number | null }
}

export interface NotificationCursor {
  occurredAt: number
  id: string
}

export interface NotificationPage<Item = DisplayedNotification> {
  /** Newest first. */
  items: Item[]
  unreadCount: number
  actionCount: number
  /** What the bell shows. */
  attentionCount: number
  /** Null when there is nothing older. */
  nextCursor: NotificationCursor | null
}

/** Without `ids` every listed notification is meant. A receipt marks only the revision that was seen. */
export type NotificationUpdate =
  | { action: 'read' | 'clear'; ids?: string[] }
  | { action: 'read'; receipts: { id: string; revision: number }[] }

export interface NotificationRequests {
  notificationList: {
    input: { limit?: number; cursor?: NotificationCursor | null } | void
    result: NotificationPage
  }
  notificationDetail: {
    input: { id: string } | { sourceKey: string }
    result: {
      notification: DisplayedNotification
      unavailable: boolean
      /** It tells of a review of an earlier text. */
      isOutdated: boolean
    } | null
  }
  notificationResolve: {
    input: { id: string }
    result: { target: NotificationTarget | null; unavailable: boolean }
  }
  notificationUpdate: { input: NotificationUpdate; result: void }
}
