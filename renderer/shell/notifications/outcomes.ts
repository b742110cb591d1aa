/*
 * Message keys and a tone are looked up here from the outcome and reason codes that notifications
 * and failed reviews bring along. The tables take any string as a key, so a code without an entry
 * yields undefined and whoever looks up a text needs a fallback, while `notificationTone` has its
 * own. The `satisfies` clause on the reasons lets the compiler reject the table as soon as a
 * `ReviewErrorCode` lacks its entry; the outcomes have no such check, so a new one must be added
 * by hand, both to its text and to its tone.
 */
import type { NotificationAttention } from '../../../shared/notifications/requests.ts'
import type { ReviewErrorCode } from '../../../shared/review/index.ts'
import type { MessageKey } from '../i18n/translate.ts'

/** What an author reads of an outcome; one that is not listed says "notifications.updated". */
export const outcomeKeys: Partial<Record<string, MessageKey>> = {
  findings: 'notifications.findings',
  clean: 'notifications.clean',
  skipped: 'notifications.skipped',
  review_failed: 'notifications.reviewFailed',
  no_model_provider: 'notifications.noModel',
  missing_credential: 'notifications.noModel',
  waiting_user: 'notifications.waiting',
  completed_review_pending: 'notifications.completedReviewPending',
  running: 'notifications.running',
  cancelled: 'notifications.cancelled',
  completed: 'notifications.completed',
  error: 'notifications.failed',
  interrupted: 'notifications.interrupted',
  paused: 'notifications.paused',
  downloaded: 'notifications.downloaded',
  upgraded: 'notifications.upgraded',
}

/** Why something has failed, by the code that a notification or a failed review brings along. */
export const reasonKeys: Partial<Record<string, MessageKey>> = {
  output_limit: 'notifications.reason.tooLong',
  content_filtered: 'notifications.reason.filtered',
  provider_empty_completion: 'notifications.reason.noAnswer',
  unusable_answer: 'notifications.reason.unusable',
  provider_response_time_limit: 'notifications.reason.tooSlow',
  provider_stream_incomplete: 'notifications.reason.brokeOff',
  provider_quota_exhausted: 'notifications.reason.quota',
  context_budget_exceeded: 'notifications.reason.context',
  context_too_small: 'notifications.reason.context',
  model_unavailable: 'notifications.reason.model',
  scheduler_exhausted: 'notifications.reason.busy',
  service_busy: 'notifications.reason.busy',
  provider_unavailable: 'notifications.reason.provider',
  network_unavailable: 'notifications.reason.provider',
  permission_denied: 'notifications.reason.permission',
  authentication_required: 'notifications.reason.auth',
  invalid_request: 'notifications.reason.request',
  run_budget_exhausted: 'notifications.reason.budget',
  save_failed: 'notifications.reason.notSaved',
  question_unanswered: 'notifications.reason.noAnswer',
  unknown_error: 'common.error.server',
  chapter_not_found: 'common.error.notFound',
} satisfies Record<ReviewErrorCode | 'chapter_not_found', MessageKey>

export type NotificationTone = 'success' | 'error' | 'warning' | 'working' | 'waiting' | 'neutral'

/**
 * An outcome can have a text and still be absent here: `skipped` and `cancelled` are, and so come
 * out as neutral.
 */
const TONES: Partial<Record<string, NotificationTone>> = {
  error: 'error',
  review_failed: 'error',
  interrupted: 'error',
  completed: 'success',
  clean: 'success',
  downloaded: 'success',
  upgraded: 'success',
  findings: 'warning',
  no_model_provider: 'warning',
  missing_credential: 'warning',
  running: 'working',
  completed_review_pending: 'working',
  paused: 'waiting',
  waiting_user: 'waiting',
}

/** Whatever the author has to decide looks the same, however it came to that. */
export function notificationTone(outcome: string, attention: NotificationAttention): NotificationTone {
  // Attention is asked first and overrides the table: an `error` that needs action gives
  // "warning", not "error". Without it, `paused` gives "waiting" and an unlisted outcome
  // "neutral".
  return attention === 'action' ? 'warning' : (TONES[outcome] ?? 'neutral')
}
