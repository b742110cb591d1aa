import type { SyncFailure, SyncHealthSnapshot } from '../../../shared/sync/health.ts'

export type SyncNotice =
  | { kind: 'preparing' }
  | { kind: 'retrying' | 'blocked'; failure: SyncFailure }
  | { kind: 'recovered' }
  | { kind: 'complete'; recovered: boolean }

/** What an author is told, as it follows from one snapshot after the other. */
export interface SyncFeedback {
  /** The first sync is not over. */
  initialPending: boolean
  /** A problem was shown, and its end was not. */
  recoveryPending: boolean
  /** When failures began that may pass by themselves. */
  transientSince: number | null
  notice: SyncNotice | null
  /** When the notice goes by itself. */
  expiresAt: number | null
}

export const NO_FEEDBACK: SyncFeedback = {
  initialPending: false,
  recoveryPending: false,
  transientSince: null,
  notice: null,
  expiresAt: null,
}

/** A line that breaks for a moment is worth no word. */
const RETRY_NOTICE_DELAY_MS = 30_000
const COMPLETION_NOTICE_MS = 6_000

export function nextSyncFeedback(
  previous: SyncFeedback,
  { state, ownerUserId, syncActive, preparation, failures }: SyncHealthSnapshot,
  now: number,
): SyncFeedback {
  if (state === 'signed-out' || state === 'different-account') return NO_FEEDBACK
  if (ownerUserId === null) return previous
  if (!syncActive) return NO_FEEDBACK
  const initialPending = previous.initialPending || !preparation.complete
  const preparing: SyncNotice | null = initialPending ? { kind: 'preparing' } : null

  const [first] = failures
  if (first) {
    const blocked = failures.find(({ retrying }) => !retrying)
    const transientSince = previous.transientSince ?? now
    const isLong = now - transientSince >= RETRY_NOTICE_DELAY_MS
    const issue: SyncNotice | null = blocked
      ? { kind: 'blocked', failure: blocked }
      : isLong
        ? { kind: 'retrying', failure: first }
        : null
    return {
      initialPending,
      recoveryPending: previous.recoveryPending || issue !== null,
      transientSince,
      notice: issue ?? preparing,
      expiresAt: null,
    }
  }
  if (state === 'checked' && (initialPending || previous.recoveryPending)) {
    const notice: SyncNotice = { kind: 'complete', recovered: previous.recoveryPending }
    return { ...NO_FEEDBACK, notice, expiresAt: now + COMPLETION_NOTICE_MS }
  }
  if (previous.recoveryPending && state === 'working')
    return { ...NO_FEEDBACK, initialPending, recoveryPending: true, notice: { kind: 'recovered' } }
  const isShown = previous.expiresAt !== null && now < previous.expiresAt
  return {
    ...previous,
    initialPending,
    transientSince: null,
    notice: preparing ?? (isShown ? previous.notice : null),
    expiresAt: isShown ? previous.expiresAt : null,
  }
}

/** When the same snapshot would say something else; null when it never does. */
export function feedbackDeadline({ expiresAt, transientSince, notice }: SyncFeedback): number | null {
  if (expiresAt !== null) return expiresAt
  const isSilent = notice?.kind !== 'retrying' && notice?.kind !== 'blocked'
  return transientSince !== null && isSilent ? transientSince + RETRY_NOTICE_DELAY_MS : null
}
