/**
 * Turns timed calls into writing time, rest and break state. Every call goes through tick first,
 * which books the time since the previous call under the foreground state that call left behind,
 * and only then stores the new state. The other methods override the result of tick afterwards, so
 * a notice that it raised can be dropped.
 */
const MINUTE = 60_000
export const BREAK_AFTER_MS = 50 * MINUTE
export const IDLE_MS = 5 * MINUTE
export const SNOOZE_MS = 10 * MINUTE

export interface ClockSnapshot {
  /** Written, without the time in which the author was away. */
  elapsedMs: number
  resting: boolean
  paused: boolean
  breakDue: boolean
  notice?: 'breakDue' | 'resumed'
}

/** How long the author has been writing, and when a break would do them good. All times are milliseconds since the epoch. */
export function createPetWritingClock(startedAt: number) {
  let last = startedAt
  let lastActivity = startedAt
  let isForeground = true
  let elapsedMs = 0
  let resting = false
  let breakDue = false
  let reminder = BREAK_AFTER_MS

  const snapshot = (notice?: ClockSnapshot['notice']): ClockSnapshot => ({
    elapsedMs,
    resting,
    paused: !isForeground || resting,
    breakDue,
    ...(notice && { notice }),
  })

  function tick(time: number, foreground: boolean): ClockSnapshot {
    // A time before the last one counts as no time at all, so a system clock that is set back
    // cannot shrink the total.
    const now = Math.max(last, time)
    // Time counts only up to five minutes after the last activity: with activity at minute 0 and
    // ticks at 4 and 7, the second tick adds 1 minute, not 3.
    if (isForeground && !resting) elapsedMs += Math.max(0, Math.min(now, lastActivity + IDLE_MS) - last)
    last = now
    isForeground = foreground
    if (now - lastActivity >= IDLE_MS) {
      resting = true
      breakDue = false
    }
    if (!isForeground || resting || breakDue || elapsedMs < reminder) return snapshot()
    breakDue = true
    return snapshot('breakDue')
  }

  return {
    tick,
    activity(time: number, foreground: boolean): ClockSnapshot {
      const ticked = tick(time, foreground)
      if (!foreground) return ticked
      lastActivity = last
      if (!resting) return ticked
      // A rest that follows no writing ends without a notice.
      const hasWritten = elapsedMs > 0
      elapsedMs = 0
      resting = false
      breakDue = false
      reminder = BREAK_AFTER_MS
      return snapshot(hasWritten ? 'resumed' : undefined)
    },
    rest(now: number): ClockSnapshot {
      tick(now, isForeground)
      resting = true
      breakDue = false
      return snapshot()
    },
    snooze(now: number): ClockSnapshot {
      tick(now, isForeground)
      breakDue = false
      // Counted in writing time: snoozed at 52 minutes, the reminder returns at 62, however long
      // the author is away between.
      reminder = elapsedMs + SNOOZE_MS
      return snapshot()
    },
  }
}
export type PetWritingClock = ReturnType<typeof createPetWritingClock>

/** Hours and minutes, such as 01:05. */
export function petWritingDuration(elapsedMs: number): string {
  const minutes = Math.floor(Math.max(0, elapsedMs) / MINUTE)
  return [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
