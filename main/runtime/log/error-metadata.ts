/*
 * Turns a thrown value into the few fields a log line may carry. It walks from the error through
 * its causes and collects a type name from each, while code and status come from the outermost
 * link that yields one. Properties are read through readProperty, so a getter that throws counts
 * as missing.
 */
import { readProperty, safeIdentifier } from './identifier.ts'

/**
 * Bounds a long chain of distinct causes, which the seen set cannot stop.
 */
const MAX_CAUSE_DEPTH = 8

/** What a log line may say of an error: types, a code and a status, never a message. */
export interface ErrorMetadata {
  errorType: string
  /** The types of the error and its causes, outermost first; only when there is a cause. */
  causeChain?: string
  code?: string | number
  status?: number
}

export function describeErrorMetadata(error: unknown): ErrorMetadata {
  const seen = new Set<unknown>()
  const chain: string[] = []
  let code: string | number | undefined
  let status: number | undefined
  let link: unknown = error
  for (let depth = 0; depth < MAX_CAUSE_DEPTH; depth++) {
    if (isReference(link)) {
      if (seen.has(link)) break
      seen.add(link)
    }
    chain.push(typeNameOf(link))
    // A code that became '<unsafe>' or '<redacted>' counts as found, so a deeper cause does not
    // replace it.
    code ??= readCode(link)
    status ??= readStatus(link)
    link = readProperty(link, 'cause')
    // Tested after the push, so a thrown null is still named 'null'.
    if (link === undefined || link === null) break
  }
  return {
    errorType: chain[0] ?? 'undefined',
    ...(chain.length > 1 && { causeChain: chain.join('<-') }),
    ...(code !== undefined && { code }),
    ...(status !== undefined && { status }),
  }
}

export function typeNameOf(value: unknown): string {
  if (value === null) return 'null'
  if (!isReference(value)) return typeof value
  const name = readProperty(readProperty(value, 'constructor'), 'name')
  // A name that safeIdentifier does not return unchanged, such as an empty or overlong one,
  // becomes 'Object'.
  return typeof name === 'string' && safeIdentifier(name) === name ? name : 'Object'
}

export function readStatus(value: unknown): number | undefined {
  // Values outside 100 to 599 are passed over: a status of 42 beside a response.status of 429
  // gives 429.
  const own = ['status', 'statusCode', 'httpStatus'].map((key) => readProperty(value, key)).find(isHttpStatus)
  if (own !== undefined) return own as number
  const answered = readProperty(readProperty(value, 'response'), 'status')
  return isHttpStatus(answered) ? answered : undefined
}

function readCode(value: unknown): string | number | undefined {
  const code = readProperty(value, 'code')
  return typeof code === 'number' && Number.isFinite(code) ? code : safeIdentifier(code)
}

function isHttpStatus(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 100 && value <= 599
}

function isReference(value: unknown): boolean {
  return value !== null && (typeof value === 'object' || typeof value === 'function')
}
