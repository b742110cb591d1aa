/*
 * Turns whatever went wrong while a page was fetched into one `WebFetchError`, and that error into
 * a message for the model. `toFetchError` asks the deadline first, then translates policy errors,
 * and takes anything else for a network failure. `withWebFetchRecovery` adds advice that depends
 * on the code and, for a bad status, on its number.
 */
import { WebAccessPolicyError, type WebFetchCode, WebFetchError } from '../../network/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import type { PageDeadline } from './deadline.ts'

/** A name that nobody knows is a wrong address: to ask again, or by a browser, would change nothing. */
const CODES = {
  INVALID_URL: 'invalid-input',
  DNS_FAILED: 'invalid-input',
  BLOCKED_ADDRESS: 'blocked-url',
  NETWORK_FAILED: 'network',
} as const satisfies Record<WebAccessPolicyError['code'], WebFetchCode>

/**
 * Other errors pass through unchanged, so the result need not be a `WebFetchError`.
 */
export const mapPolicyError = (error: unknown): unknown =>
  error instanceof WebAccessPolicyError ? new WebFetchError(CODES[error.code], error.refusal) : error

/** Whoever has ended the deadline is the reason, whatever failed because of it. */
export function toFetchError(error: unknown, deadline: PageDeadline): WebFetchError {
  // At most one of these two holds, as a deadline keeps only what ended it first.
  if (deadline.wasCallerAborted()) return new WebFetchError('aborted', 'stopped')
  if (deadline.wasTimedOut()) return new WebFetchError('timeout', 'timeout')
  const known = mapPolicyError(error)
  return known instanceof WebFetchError ? known : new WebFetchError('network', 'networkFailed')
}

const OTHER_SOURCE = [
  '同一来源最多重试一次；仍失败时使用 web_search 查找其他公开来源，并说明未能读取的内容。',
  'Try the same source once more at most. Then look for another one with web_search, and say what you could not read.',
] as const

/** What the model should do now, in Chinese and in English. */
const ADVICE: Partial<Record<WebFetchCode, readonly [string, string]>> = {
  network: OTHER_SOURCE,
  timeout: OTHER_SOURCE,
  'blocked-url': [
    '该地址不允许访问，不要绕过限制；使用 web_search 查找可访问的公开来源。',
    "This address isn't to be read; try no way around. Look for a public source with web_search.",
  ],
}
const OTHER_ADVICE = [
  '改变 offset/maxChars 无法修复此读取失败；使用 web_search 查找可读取的网页或文本来源。',
  'Another offset or maxChars will not help. Look for a readable page or text with web_search.',
] as const
const PASSING = [
  '不要连续重试；稍后最多重试一次，或使用 web_search 查找其他公开来源。',
  "Don't repeat it at once. Try once more later, or look for another source with web_search.",
] as const
const LASTING = [
  '不要重复抓取同一地址；使用 web_search 查找其他公开来源。',
  "Don't ask for this address again. Look for another source with web_search.",
] as const

export function withWebFetchRecovery(error: WebFetchError, language: NarrativeLanguage): string {
  // A missing status counts as 0 and so gets the lasting advice.
  const { code, status = 0 } = error
  const told = error.told(language)
  // Whoever stopped the call needs no advice on how to go on.
  if (code === 'aborted') return told
  // 429 and 503 may pass, so one later try is allowed; 404 will not.
  const isPassing = status === 429 || status >= 500
  // Codes without an entry in `ADVICE`, such as 'parse', get `OTHER_ADVICE`.
  const advice = code === 'status' ? (isPassing ? PASSING : LASTING) : (ADVICE[code] ?? OTHER_ADVICE)
  return `${told} ${advice[language === 'zh-CN' ? 0 : 1]}`
}
