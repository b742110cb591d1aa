import type { Language, Translate } from '../../../shell/index.ts'

/** An unhurried pace. The author's own is not known before they write. */
const WORDS_PER_MINUTE = 20

export const minutesToFinish = (written: number, target: number): number =>
  Math.max(0, target - written) / WORDS_PER_MINUTE

/** When today's goal will be reached, if the author writes from now on. */
export function formatEstimatedFinishTime(
  baseTime: number,
  minutes: number,
  t: Translate,
  lang: Language,
): string {
  if (minutes <= 0) return t('dashboard.goal.completed')
  const finish = new Date(baseTime + minutes * 60_000)
  const time = finish.toLocaleTimeString(lang, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  const isToday = finish.toDateString() === new Date(baseTime).toDateString()
  const day = isToday
    ? t('dashboard.goal.today')
    : finish.toLocaleDateString(lang, { month: '2-digit', day: '2-digit' })
  return `${day} ${time}`
}
