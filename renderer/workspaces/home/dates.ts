import type { Language, Translate } from '../../shell/index.ts'

/** The author's own clock and calendar. */
export const localTimeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

interface CalendarParts {
  year: number
  /** 1 to 12 */
  month: number
  day: number
  hour: number
}

export function calendarParts(date: Date | number, timeZone: string): CalendarParts {
  const parts = new Intl.DateTimeFormat('en-US', {
    timeZone,
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    hourCycle: 'h23',
  }).formatToParts(date)
  const read = (type: Intl.DateTimeFormatPartTypes) => Number(parts.find((part) => part.type === type)?.value)
  return { year: read('year'), month: read('month'), day: read('day'), hour: read('hour') }
}

/** When something was last written, as one would say it: by the calendar, not by hours passed. */
export function formatFriendlyDate(
  timestamp: number,
  t: Translate,
  lang: Language,
  now: number,
  timeZone: string,
): string {
  if (!Number.isFinite(timestamp) || timestamp <= 0) return t('dashboard.date.none')
  const today = calendarParts(now, timeZone)
  const then = calendarParts(timestamp, timeZone)
  const dayOf = ({ year, month, day }: CalendarParts) => Date.UTC(year, month - 1, day) / 86_400_000
  const daysAgo = dayOf(today) - dayOf(then)
  if (daysAgo === 0 || daysAgo === 1) {
    const time = new Date(timestamp).toLocaleTimeString(lang, {
      timeZone,
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    })
    return t(daysAgo === 0 ? 'dashboard.date.today' : 'dashboard.date.yesterday', { time })
  }
  const { year, month, day } = then
  return year === today.year ? t('dashboard.date.monthDay', { month, day }) : `${year}-${month}-${day}`
}
