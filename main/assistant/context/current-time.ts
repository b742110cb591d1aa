import { fillCopy, assistantRuntimeCopy } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'

/** The hour on the author's clock. It changes once an hour only, so that most requests of a turn read the same. */
export function buildCurrentTimeContext(language: NarrativeLanguage, now: Date = new Date()): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString()
  const time = `${local.slice(0, 10)} ${local.slice(11, 13)}:00 ${formatUtcOffset(now)} (${timeZone})`
  return fillCopy(assistantRuntimeCopy[language].currentTimeLabel, { time })
}

export function formatUtcOffset(now: Date): string {
  const offset = -now.getTimezoneOffset()
  const minutes = Math.abs(offset) % 60
  const hours = Math.floor(Math.abs(offset) / 60)
  return `UTC${offset < 0 ? '-' : '+'}${hours}${minutes ? `:${String(minutes).padStart(2, '0')}` : ''}`
}
