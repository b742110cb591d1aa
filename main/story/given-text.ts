import { cutText } from '../../shared/text/index.ts'
import { refusal } from '../ipc/index.ts'

// Texts as an author or the assistant hands them over.

/** The text without the space around it, cut to the limit; null when it is blank. */
export function optionalText(text: string | null | undefined, limit = Infinity): string | null {
  return cutText(text?.trim() ?? '', limit) || null
}

/** The text without the space around it. A blank or too long one is refused, naming what it was for. */
export function boundedText(text: string, limit: number, label: string): string {
  const trimmed = text.trim()
  if (!trimmed) throw refusal('needs_words', `${label}不能为空。`)
  if (trimmed.length > limit) throw refusal('too_long', `${label}过长（上限 ${limit} 字）。`, { limit })
  return trimmed
}

/** Each id once, without blanks, in the given order. */
export const distinctIds = (ids: readonly string[]): string[] => [
  ...new Set(ids.map((id) => id.trim()).filter(Boolean)),
]
