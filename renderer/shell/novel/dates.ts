import type { Translate } from '../i18n/use-translation.ts'

/**
 * By the author's own calendar and clock. Not through the platform's formatters: the first of them takes 25 ms,
 * for which the whole shelf would wait.
 */
export function calendarParts(timestamp: number) {
  const date = new Date(timestamp)
  return {
    year: date.getFullYear(),
    /** 1 to 12 */
    month: date.getMonth() + 1,
    day: date.getDate(),
    time: `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`,
  }
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** When something was last written, as one would say it: by the calendar, not by hours passed. */
export function formatFriendlyDate(timestamp: number, t: Translate, now: number): string {
  if (!Number.isFinite(timestamp) || timestamp <= 0) return t('dashboard.date.none')
  const today = calendarParts(now)
  const then = calendarParts(timestamp)
  const { year, month, day, time } = then
  const daysAgo = dayNumber(today) - dayNumber(then)
  if (daysAgo === 0) return t('dashboard.date.today', { time })
  if (daysAgo === 1) return t('dashboard.date.yesterday', { time })
  return year === today.year ? t('dashboard.date.monthDay', { month, day }) : `${year}-${month}-${day}`
}

/** The day and the minute: what was made of one name on one day is told apart by it. */
export const formatMoment = (timestamp: number, language: string): string =>
  new Date(timestamp).toLocaleString(language, { dateStyle: 'medium', timeStyle: 'short' })

/** Counted in one zone, where every day has 24 hours. */
const dayNumber = ({ year, month, day }: ReturnType<typeof calendarParts>) =>
  Date.UTC(year, month - 1, day) / 86_400_000
