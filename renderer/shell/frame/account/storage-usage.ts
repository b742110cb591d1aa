/*
 * Turns two raw byte counts into a level and into display texts, passing both through `amount`
 * first so that the two results rest on the same numbers.
 */
import { formatBytes } from '../../i18n/format-bytes.ts'
import type { Language } from '../../i18n/languages.ts'

type StorageLevel = 'ok' | 'warn' | 'full'

export function storageLevel(usedBytes: number, limitBytes: number): StorageLevel {
  const [used, limit] = [amount(usedBytes), amount(limitBytes)]
  // Must come before the comparison below, where 5 used of 0 would be `full`.
  if (limit === 0) return 'ok'
  if (used >= limit) return 'full'
  return used / limit >= 0.8 ? 'warn' : 'ok'
}

/** The texts and the percentage of one line about used storage. */
export function storageLine(usedBytes: number, limitBytes: number, lang: Language) {
  const [used, limit] = [amount(usedBytes), amount(limitBytes)]
  return {
    usedLabel: formatBytes(used, lang),
    limitLabel: formatBytes(limit, lang),
    remainingLabel: formatBytes(limit - used, lang),
    percent: limit === 0 ? 0 : Math.min(100, Math.round((used / limit) * 100)),
  }
}

/**
 * Infinity becomes 0 too, so an infinite limit is treated like a limit of 0.
 */
const amount = (bytes: number) => (Number.isFinite(bytes) ? Math.max(bytes, 0) : 0)
