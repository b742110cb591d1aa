import { jsonrepair } from 'jsonrepair'

/**
 * Arguments of a tool come as text from a model: nearly right, or cut off. What looks cut off is never repaired: half a
 * text would be written as if it were whole. A marker stands for it, so that the call is refused and the model hears why.
 */
interface TruncatedToolArgs {
  __truncatedToolArgs: true
  /** In UTF-16 code units. */
  rawLength: number
}

interface ParsedToolArgs {
  /** Null when the text is something else than an object, or nothing at all. */
  value: Record<string, unknown> | null
  repaired: boolean
}

export function parseToolArgsJson(raw: unknown): ParsedToolArgs {
  const text = trimmed(raw)
  if (!text) return { value: {}, repaired: false }
  const strict = parsed(text)
  if (strict) return { value: asObject(strict.value), repaired: false }
  const mended = repaired(text)
  return mended ? { value: asObject(mended.value), repaired: true } : { value: null, repaired: false }
}

/** Text that parses, or null when no repair helps. */
export function repairToolArgsJson(raw: unknown): string | null {
  const text = trimmed(raw)
  if (!text || parsed(text)) return text
  return repaired(text)?.text ?? null
}

export function toolArgsLookTruncated(raw: unknown): boolean {
  const text = trimmed(raw)
  return text !== '' && !text.endsWith('}') && !parsed(text)
}

/** What is stored of the arguments: always text that parses, since every later request sends it again. */
export function persistableToolArgsJson(raw: unknown): string {
  const text = toolArgsLookTruncated(raw) ? null : repairToolArgsJson(raw)
  return text ?? JSON.stringify(truncatedToolArgsMarker(raw))
}

export const truncatedToolArgsMarker = (raw: unknown): TruncatedToolArgs => ({
  __truncatedToolArgs: true,
  rawLength: trimmed(raw).length,
})

export const isTruncatedToolArgsMarker = (value: unknown): value is TruncatedToolArgs =>
  asObject(value)?.__truncatedToolArgs === true

export const asObject = (value: unknown): Record<string, unknown> | null =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : null

const trimmed = (raw: unknown): string => (typeof raw === 'string' ? raw.trim() : '')

function parsed(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return undefined
  }
}

function repaired(text: string): { text: string; value: unknown } | undefined {
  try {
    const mended = jsonrepair(text)
    const result = parsed(mended)
    return result && { text: mended, ...result }
  } catch {
    return undefined
  }
}
