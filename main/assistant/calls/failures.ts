import { sanitizeErrorText } from '../../ipc/index.ts'
import { LocalDataWriteError } from '../../runtime/index.ts'

const MAX_MESSAGE = 1000
const FALLBACK = 'The tool failed without giving a reason.'

/** What went wrong in a tool, for its card and for the model: the real cause, without secrets and paths. */
export function toolFailureMessage(error: unknown): string {
  const cause = error instanceof LocalDataWriteError ? error.cause : error
  const given = typeof cause === 'object' && cause !== null && 'message' in cause ? cause.message : cause
  // Cut afterwards: half a secret would no longer look like one.
  const text = typeof given === 'string' ? sanitizeErrorText(given).trim().slice(0, MAX_MESSAGE) : ''
  return text || FALLBACK
}
