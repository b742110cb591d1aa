/** The days of a chart, given as "2026-12-23/2026-12-29", as people say them. Anything else is said as it stands. */
export function periodText(period: string, language: string): string {
  const [first = Number.NaN, last = Number.NaN] = period.split('/').map((day) => Date.parse(day))
  if (!(first <= last)) return period
  const days = new Intl.DateTimeFormat(language, { month: 'long', day: 'numeric', timeZone: 'UTC' })
  return days.formatRange(first, last)
}
