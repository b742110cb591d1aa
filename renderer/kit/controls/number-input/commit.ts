/*
 * Turns the typed text of a number field into a result: parsing comes first, then clamping to the
 * limits, and text that is not a number leaves the former value in place.
 */
import { parseLocaleNumber } from './locale-number.ts'

interface ParseOptions {
  locale?: string
  isIntegerOnly?: boolean
}

interface CommitOptions extends ParseOptions {
  hasClear?: boolean
  min?: number
  max?: number
}

/** What the end of an edit makes of the typed text: a number, none, or what stood there before. */
type NumberInputCommit =
  | { type: 'clear' }
  | { type: 'revert' }
  | { type: 'commit'; value: number; didClamp: boolean }

export function parseNumericInput(input: string, { locale, isIntegerOnly }: ParseOptions = {}) {
  if (input.trim() === '') return undefined
  const value = parseLocaleNumber(input, locale)
  return isIntegerOnly && !Number.isInteger(value) ? undefined : value
}

export function resolveNumberInputCommit(
  input: string,
  { hasClear = false, min, max, ...parseOptions }: CommitOptions = {},
): NumberInputCommit {
  if (input.trim() === '') return { type: hasClear ? 'clear' : 'revert' }
  const typed = parseNumericInput(input, parseOptions)
  if (typed === undefined) return { type: 'revert' }

  const { isIntegerOnly } = parseOptions
  // Limits are rounded inwards for whole numbers: 1.2 to 4.7 becomes 2 to 4, so a typed 5 commits
  // 4 with `didClamp` set.
  const lowest = (isIntegerOnly && min !== undefined ? Math.ceil(min) : min) ?? -Infinity
  const highest = (isIntegerOnly && max !== undefined ? Math.floor(max) : max) ?? Infinity
  // Between 1.2 and 1.8 lies no whole number: the limits become 2 and 1, so the edit is undone.
  if (lowest > highest) return { type: 'revert' }
  const value = Math.min(Math.max(typed, lowest), highest)
  return { type: 'commit', value, didClamp: value !== typed }
}
