import type { WritingMonth } from '../../../../shared/novel/index.ts'

/** The squares of the month, from none to a full day. */
export const HEAT_COLORS = [
  'bg-(--heat-0)',
  'bg-(--heat-1)',
  'bg-(--heat-2)',
  'bg-(--heat-3)',
  'bg-(--heat-4)',
] as const
const FULL = HEAT_COLORS.length - 1

/**
 * The words that make a full day: the author's daily target. In a month with far better days it grows with
 * them, or every square would look the same.
 */
export function heatReference(month: Pick<WritingMonth, 'maxNetWordCount'>, dailyTarget: number): number {
  return Math.max(1, dailyTarget, month.maxNetWordCount / 2)
}

export function heatLevel(credited: number, reference: number): number {
  if (credited <= 0) return 0
  return Math.min(FULL, Math.ceil((credited / reference) * FULL))
}
