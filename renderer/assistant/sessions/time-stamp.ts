const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The time of what happened today, else the day. */
export function formatSessionTime(updatedAt: number, now = Date.now()): string {
  const then = new Date(updatedAt)
  return then.toDateString() === new Date(now).toDateString()
    ? `${twoDigits(then.getHours())}:${twoDigits(then.getMinutes())}`
    : `${twoDigits(then.getMonth() + 1)}/${twoDigits(then.getDate())}`
}
