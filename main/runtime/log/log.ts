import { describeErrorMetadata, type ErrorMetadata } from './error-metadata.ts'
import { safeIdentifier } from './identifier.ts'

/**
 * Log lines carry metadata only: a fixed text written at the call site, the types of an error, identifiers
 * and numbers. No message of an error and nothing an author wrote ever reaches a line.
 */
interface LogMetadata {
  ids?: Record<string, string | null | undefined>
  numbers?: Record<string, number | null | undefined>
}

export function logMetadata(context: string, meta?: LogMetadata): void {
  console.info(formatLine(context, meta))
}

export function warnMetadata(context: string, meta?: LogMetadata): void {
  console.warn(formatLine(context, meta))
}

export function logErrorMetadata(context: string, error: unknown, meta?: LogMetadata): void {
  console.info(formatLine(context, meta, describeErrorMetadata(error)))
}

export function warnErrorMetadata(context: string, error: unknown, meta?: LogMetadata): void {
  console.warn(formatLine(context, meta, describeErrorMetadata(error)))
}

export function formatLine(context: string, meta: LogMetadata = {}, error?: ErrorMetadata): string {
  const pairs: string[] = []
  if (error) {
    pairs.push(`error=${error.errorType}`)
    if (error.causeChain !== undefined) pairs.push(`causes=${error.causeChain}`)
    if (error.code !== undefined) pairs.push(`code=${error.code}`)
    if (error.status !== undefined) pairs.push(`status=${error.status}`)
  }
  for (const [key, value] of Object.entries(meta.ids ?? {})) {
    const safe = safeIdentifier(value)
    if (safe !== undefined) pairs.push(`${safeKey(key)}=${safe}`)
  }
  for (const [key, value] of Object.entries(meta.numbers ?? {})) {
    if (typeof value === 'number' && Number.isFinite(value)) pairs.push(`${safeKey(key)}=${value}`)
  }
  return [safeContext(context), ...pairs].join(' ')
}

const safeKey = (key: string) => safeIdentifier(key)?.replace(/[^\w.-]/g, '_') ?? '_'

/** A context is written by us, but a line break in it would forge a second line. */
const safeContext = (context: string) => context.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim()
