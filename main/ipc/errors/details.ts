/*
 * Copies an unknown value recursively, with limits on depth, breadth, string length and the total
 * number of values visited. One budget object is shared by the whole walk, so many small branches
 * can't add up to a huge copy. Markers stand where something was left out.
 */
import { sanitizeErrorText } from './redact.ts'

const DETAILS_MAX_DEPTH = 6
const DETAILS_MAX_OBJECT_KEYS = 40
const DETAILS_MAX_ARRAY_LENGTH = 20
const DETAILS_MAX_STRING_LENGTH = 500
const DETAILS_MAX_NODES = 500

/** A bounded, redacted copy of whatever an error carried: small enough for one message, and finite. */
export function sanitizeErrorDetails(details: unknown): unknown {
  return details === undefined
    ? undefined
    : sanitizeDetailsValue(details, 0, new Set(), { remainingNodes: DETAILS_MAX_NODES })
}

function sanitizeDetailsValue(
  value: unknown,
  depth: number,
  ancestors: Set<object>,
  budget: { remainingNodes: number },
): unknown {
  if (budget.remainingNodes <= 0) return '[truncated]'
  budget.remainingNodes -= 1
  // Redacted before it is cut, since half a secret might no longer be recognised.
  if (typeof value === 'string') return sanitizeErrorText(value).slice(0, DETAILS_MAX_STRING_LENGTH)
  // JSON knows no such number, and the backend's messages are full of them.
  if (typeof value === 'bigint') return String(value)
  if (typeof value !== 'object' || value === null) return value
  if (depth >= DETAILS_MAX_DEPTH) return '[truncated]'
  if (ancestors.has(value)) return '[circular]'

  ancestors.add(value)
  const inner = (part: unknown) => sanitizeDetailsValue(part, depth + 1, ancestors, budget)
  const copy = Array.isArray(value) ? copyArray(value, inner) : copyObject(value, inner)
  // Only ancestors count: an object that appears twice side by side is copied twice, and just a
  // real cycle becomes "[circular]".
  ancestors.delete(value)
  return copy
}

function copyArray(value: unknown[], inner: (part: unknown) => unknown): unknown[] {
  const kept = value.slice(0, DETAILS_MAX_ARRAY_LENGTH).map(inner)
  // Of 23 items 20 are kept, followed by "[truncated 3 items]".
  const dropped = value.length - kept.length
  return dropped > 0 ? [...kept, `[truncated ${dropped} items]`] : kept
}

function copyObject(value: object, inner: (part: unknown) => unknown): Record<string, unknown> {
  const entries = Object.entries(value)
  const kept = entries.slice(0, DETAILS_MAX_OBJECT_KEYS).map(([key, part]) => [key, inner(part)])
  const dropped = entries.length - kept.length
  return Object.fromEntries(dropped > 0 ? [...kept, ['_truncatedKeys', `[truncated ${dropped} keys]`]] : kept)
}
