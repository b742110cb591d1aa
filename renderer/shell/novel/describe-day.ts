/*
 * Words the net count of one day, with a message of its own for zero, gain and loss.
 */
import type { DayCount } from '../../../shared/novel/index.ts'
import type { Language } from '../i18n/languages.ts'
import type { Translate } from '../i18n/use-translation.ts'

/** How much was written on a day, or cut. */
export function describeDay({ date, netWordCount }: DayCount, t: Translate, lang: Language): string {
  // With a time the string is read in local time; a bare date would mean UTC and could show the
  // day before.
  const day = new Date(`${date}T00:00`).toLocaleDateString(lang, { month: 'long', day: 'numeric' })
  if (netWordCount === 0) return t('dashboard.stats.dayTooltipEmpty', { date: day })
  const count = Math.abs(netWordCount).toLocaleString(lang)
  const key = netWordCount > 0 ? 'dashboard.stats.dayTooltip' : 'dashboard.stats.dayTooltipNegative'
  return t(key, { date: day, count })
}
