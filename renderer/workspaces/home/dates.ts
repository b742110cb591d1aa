/*
 * Words timestamps for the home page by calendar days in the clock's time zone. calendarParts
 * splits a moment into numbers, formatFriendlyDate compares two such days and picks the wording,
 * and both share one cache of formatters.
 */
import type { Language, Translate } from '../../shell/index.ts'
import type { Clock } from './use-clock.ts'

interface CalendarParts {
  year: number
  /** 1 to 12 */
  month: number
  day: number
  hour: number
}

export function calendarParts(date: Date | number, timeZone: string): CalendarParts {
  // The fixed locale gives plain digits that Number can read, whatever the author's language. With
  // h23 midnight is hour 0, not 24.
  const parts = formatter('en-US', {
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
  { now, timeZone }: Clock,
): string {
  if (!Number.isFinite(timestamp) || timestamp <= 0) return t('dashboard.date.none')
  const today = calendarParts(now, timeZone)
  const then = calendarParts(timestamp, timeZone)
  // Days in UTC all have the same length, so the difference is a whole number even across a clock
  // change. From 23:30 to 00:10 the next morning gives 1, hence yesterday.
  const dayOf = ({ year, month, day }: CalendarParts) => Date.UTC(year, month - 1, day) / 86_400_000
  const daysAgo = dayOf(today) - dayOf(then)
  if (daysAgo === 0 || daysAgo === 1) {
    const time = formatter(lang, {
      timeZone,
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    }).format(timestamp)
    return t(daysAgo === 0 ? 'dashboard.date.today' : 'dashboard.date.yesterday', { time })
  }
  const { year, month, day } = then
  return year === today.year ? t('dashboard.date.monthDay', { month, day }) : `${year}-${month}-${day}`
}

/** A shelf says many dates, and making a formatter takes a hundred times as long as using it. */
const formatters = new Map<string, Intl.DateTimeFormat>()

function formatter(lang: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  // Options with the same values in another order make another key.
  const key = `${lang} ${JSON.stringify(options)}`
  let known = formatters.get(key)
  if (!known) formatters.set(key, (known = new Intl.DateTimeFormat(lang, options)))
  return known
}
