const MAX_IDENTIFIER_LENGTH = 128
/** Latin letters only: a whole sentence of an author's Chinese has no blank in it. No path and no address either. */
const SAFE_IDENTIFIER = /^[\w.:#$-][\w.:#$/-]*$/
const SECRET_SHAPED =
  /^(?:sk|pk|rk|api|key|tok)[-_][A-Za-z0-9._-]{8,}$|^bearer\b|^[A-Za-z0-9+/_-]{40,}={0,2}$/i
const JWT_SHAPED = /^[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]*$/

export const UNSAFE = '<unsafe>'
export const REDACTED = '<redacted>'

/**
 * The form in which an identifier may stand in a log line, or undefined when there is nothing to write.
 * Length and shape are tested before the shapes of secrets, so that nothing long is ever examined or kept.
 */
export function safeIdentifier(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const trimmed = value.trim()
  if (!trimmed) return undefined
  if (trimmed.length > MAX_IDENTIFIER_LENGTH || !SAFE_IDENTIFIER.test(trimmed)) return UNSAFE
  return SECRET_SHAPED.test(trimmed) || JWT_SHAPED.test(trimmed) ? REDACTED : trimmed
}

/** Reads a property of anything; a missing one, or one that throws, is undefined. */
export function readProperty(value: unknown, key: string): unknown {
  if (value === null || (typeof value !== 'object' && typeof value !== 'function')) return undefined
  try {
    return (value as Record<string, unknown>)[key]
  } catch {
    return undefined
  }
}
