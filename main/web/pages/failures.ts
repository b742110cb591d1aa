import { WebAccessPolicyError, type WebFetchCode, WebFetchError } from '../../network/index.ts'
import type { PageDeadline } from './deadline.ts'

/** A name that nobody knows is a wrong address: to ask again, or by a browser, would change nothing. */
const CODES = {
  INVALID_URL: 'invalid-input',
  DNS_FAILED: 'invalid-input',
  BLOCKED_ADDRESS: 'blocked-url',
  NETWORK_FAILED: 'network',
} as const satisfies Record<WebAccessPolicyError['code'], WebFetchCode>

export const mapPolicyError = (error: unknown): unknown =>
  error instanceof WebAccessPolicyError ? new WebFetchError(CODES[error.code], error.message) : error

/** Whoever has ended the deadline is the reason, whatever failed because of it. */
export function toFetchError(error: unknown, deadline: PageDeadline): WebFetchError {
  if (deadline.wasCallerAborted()) return new WebFetchError('aborted', '网页读取已停止。')
  if (deadline.wasTimedOut()) return new WebFetchError('timeout', '网页请求超时，请稍后重试。')
  const known = mapPolicyError(error)
  return known instanceof WebFetchError
    ? known
    : new WebFetchError('network', '网页请求失败，请检查网络后重试。')
}

const ADVICE: Partial<Record<WebFetchCode, string>> = {
  network: '同一来源最多重试一次；仍失败时使用 web_search 查找其他公开来源，并说明未能读取的内容。',
  timeout: '同一来源最多重试一次；仍失败时使用 web_search 查找其他公开来源，并说明未能读取的内容。',
  'blocked-url': '该地址不允许访问，不要绕过限制；使用 web_search 查找可访问的公开来源。',
}
const OTHER_ADVICE = '改变 offset/maxChars 无法修复此读取失败；使用 web_search 查找可读取的网页或文本来源。'

/** What the model should do now. */
export function withWebFetchRecovery(error: WebFetchError): string {
  const { code, status = 0, message } = error
  if (code === 'aborted') return message
  if (code === 'status')
    return status === 429 || status >= 500
      ? `${message} 不要连续重试；稍后最多重试一次，或使用 web_search 查找其他公开来源。`
      : `${message} 不要重复抓取同一地址；使用 web_search 查找其他公开来源。`
  return `${message} ${ADVICE[code] ?? OTHER_ADVICE}`
}
