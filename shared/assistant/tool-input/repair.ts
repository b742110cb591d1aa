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
  if (strict !== undefined) return { value: objectOf(strict), repaired: false }
  const mended = repaired(text)
  return { value: mended === null ? null : objectOf(parsedJson(mended)), repaired: mended !== null }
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

/**
 * What is stored of the arguments: always the text of an object, since every later request sends it again and servers refuse
 * anything else.
 */
export function persistableToolArgsJson(raw: unknown): string {
  const text = toolArgsLookTruncated(raw) ? null : repairToolArgsJson(raw)
  if (text === null) return JSON.stringify(truncatedToolArgsMarker(raw))
  const given = parsedJson(text)
  const fields = objectOf(given)
  return fields && fields === given ? text : JSON.stringify(fields ?? {})
}

export const truncatedToolArgsMarker = (raw: unknown): TruncatedToolArgs => ({
  __truncatedToolArgs: true,
  rawLength: trimmed(raw).length,
})

export const isTruncatedToolArgsMarker = (value: unknown): value is TruncatedToolArgs =>
  asObject(value)?.__truncatedToolArgs === true

export const asObject = (value: unknown): Record<string, unknown> | null => (isRecord(value) ? value : null)

/** What is nested deeper is meant for no tool, and takes down whoever walks through it. */
const MAX_DEPTH = 64

/** Models write `null` for no arguments, and some servers put the object into a text once more. */
function objectOf(value: unknown): Record<string, unknown> | null {
  if (value === null) return {}
  const fields = asObject(typeof value === 'string' ? parsedJson(value) : value)
  return fields && fitsInto(fields, MAX_DEPTH) ? fields : null
}

const fitsInto = (value: unknown, levels: number): boolean =>
  typeof value !== 'object' ||
  value === null ||
  (levels > 0 && Object.values(value).every((member) => fitsInto(member, levels - 1)))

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
