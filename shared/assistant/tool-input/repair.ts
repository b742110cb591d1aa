import { jsonrepair } from 'jsonrepair'
import { isRecord, parsedJson } from '../../json.ts'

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
  const strict = parsedJson(text)
  if (strict !== undefined) return { value: asObject(strict), repaired: false }
  const mended = repaired(text)
  return { value: mended === null ? null : asObject(parsedJson(mended)), repaired: mended !== null }
}

/** Text that parses, or null when no repair helps. */
export function repairToolArgsJson(raw: unknown): string | null {
  const text = trimmed(raw)
  return !text || isJson(text) ? text : repaired(text)
}

export function toolArgsLookTruncated(raw: unknown): boolean {
  const text = trimmed(raw)
  return text !== '' && !text.endsWith('}') && !isJson(text)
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

export const asObject = (value: unknown): Record<string, unknown> | null => (isRecord(value) ? value : null)

const trimmed = (raw: unknown): string => (typeof raw === 'string' ? raw.trim() : '')

const isJson = (text: string): boolean => parsedJson(text) !== undefined

function repaired(text: string): string | null {
  try {
    const mended = jsonrepair(text)
    return isJson(mended) ? mended : null
  } catch {
    return null
  }
}
