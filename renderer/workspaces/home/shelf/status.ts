import type { MessageKey, Translate } from '../../../shell/index.ts'

const STATUS_KEYS: Partial<Record<string, MessageKey>> = {
  writing: 'dashboard.status.writing',
  paused: 'dashboard.status.archived',
  archived: 'dashboard.status.archived',
  finished: 'dashboard.status.finished',
}

/** A status of a newer program reads as the first one. */
export const formatStatusText = (status: string, t: Translate): string =>
  t(STATUS_KEYS[status] ?? 'dashboard.status.concept')
