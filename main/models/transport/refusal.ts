import type { RunErrorCode } from '../../../shared/assistant/run-errors.ts'
import { isRecord, parsedJson } from '../../../shared/json.ts'
import { isOverflow } from './overflow.ts'

/** What a server said when it refused a request, or broke an answer off with an error. */
export interface ProviderRefusal {
  status?: number
  /** As the server gave them; a code may also be an HTTP status. */
  code?: string
  type?: string
  message?: string
  /** The whole answer: some name the field that they refuse anywhere but in their message. */
  body?: string
  retryAfterMs?: number
}

/** No server makes anybody wait for longer. */
export const RETRY_AFTER_CAP_MS = 60_000

export function refusalOf({ status, headers }: Response, body: string): ProviderRefusal {
  const retryAfterMs = retryAfterOf(headers) ?? waitNamedIn(body)
  const named = parseOpenAiCompatErrorBody(body)
  const isPage = body.trimStart().startsWith('<')
  const message = named?.message ?? (isPage ? undefined : body.trim().slice(0, 500) || undefined)
  return { status, ...named, message, body, ...(retryAfterMs !== undefined && { retryAfterMs }) }
}

/** The members of an error body, whether it stands in `error` or is the whole answer. */
export function parseOpenAiCompatErrorBody(
  text: string,
): Pick<ProviderRefusal, 'type' | 'code' | 'message' | 'retryAfterMs'> | undefined {
  // One service answers with a list of one.
  const [body] = [parsedJson(text)].flat()
  if (!isRecord(body)) return undefined
  const named = refusalNamed(isRecord(body.error) ? body.error : body)
  return { ...named, message: named.message ?? textOrNothing(body.error) ?? textOrNothing(body.detail) }
}

/** The members of an error, wherever it stood. */
export function refusalNamed(
  error: Record<string, unknown>,
): Pick<ProviderRefusal, 'type' | 'code' | 'message' | 'retryAfterMs'> {
  const { code, retry_after_ms: wait } = error
  return {
    type: textOrNothing(error.type),
    code: typeof code === 'number' ? String(code) : textOrNothing(code),
    message: textOrNothing(error.message),
    ...(typeof wait === 'number' &&
      wait >= 0 && { retryAfterMs: Math.min(Math.round(wait), RETRY_AFTER_CAP_MS) }),
  }
}

/** The header holds seconds or a date. */
export function retryAfterOf(headers: Headers, now = Date.now()): number | undefined {
  const value = headers.get('retry-after')
  if (value === null) return undefined
  const seconds = Number(value)
  const waitMs = Number.isNaN(seconds) ? Date.parse(value) - now : seconds * 1000
  return Number.isNaN(waitMs) ? undefined : Math.min(Math.max(Math.round(waitMs), 0), RETRY_AFTER_CAP_MS)
}

/** Some say it in words only. Whoever names hours means that the account has nothing left. */
function waitNamedIn(body: string): number | undefined {
  const [, time, unit] = /\b(?:retry|try again) in (\d+(?:\.\d+)?)(m?s)\b/i.exec(body) ?? []
  if (time === undefined) return undefined
  return Math.min(Math.ceil(Number(time) * (unit === 'ms' ? 1 : 1000)), RETRY_AFTER_CAP_MS)
}

/** Providers quote the key that they refuse. A short one may be part of ordinary words, and those stay. */
export function withoutKey(text: string, apiKey: string): string {
  if (apiKey.length >= 8) return text.replaceAll(apiKey, '[key]')
  const literal = apiKey.replace(/[^\w\s]/g, String.raw`\$&`)
  return literal ? text.replace(new RegExp(`(?<![\\w-])${literal}(?![\\w-])`, 'g'), '[key]') : text
}

/** What kind of failure it is, for whoever decides about another try. */
type LlmErrorClass =
  | 'operation_terminal'
  | 'provider_unavailable'
  | 'busy_retryable'
  | 'permission_denied'
  | 'auth'
  | 'invalid_request'
  | 'other'

const CLASSES: Record<string, LlmErrorClass> = {
  scheduler_exhausted: 'operation_terminal',
  operation_terminal: 'operation_terminal',
  provider_error: 'provider_unavailable',
  provider_unavailable: 'provider_unavailable',
  rate_limit_error: 'busy_retryable',
  rate_limit_exceeded: 'busy_retryable',
  service_busy: 'busy_retryable',
  service_unavailable: 'busy_retryable',
  permission_error: 'permission_denied',
  permission_denied: 'permission_denied',
  authentication_error: 'auth',
  authentication_required: 'auth',
  invalid_api_key: 'auth',
  invalid_request_error: 'invalid_request',
  invalid_request: 'invalid_request',
}

const CLASSES_BY_STATUS: Record<number, LlmErrorClass> = {
  400: 'invalid_request',
  401: 'auth',
  403: 'permission_denied',
  503: 'busy_retryable',
}

export function classifyLlmError({ code, type, status }: ProviderRefusal): LlmErrorClass {
  const named = [code, type].map((signal) => CLASSES[normalized(signal)]).find(Boolean)
  return named ?? CLASSES_BY_STATUS[status ?? 0] ?? 'other'
}

/** Names that say more than their class, or that have none. */
const CODES: Record<string, RunErrorCode> = {
  model_not_found: 'model_unavailable',
  model_unavailable: 'model_unavailable',
  insufficient_quota: 'provider_quota_exhausted',
  insufficient_credits: 'provider_quota_exhausted',
  request_quota_exceeded: 'provider_quota_exhausted',
  provider_quota_exhausted: 'provider_quota_exhausted',
  context_length_exceeded: 'context_budget_exceeded',
  exceed_context_size_error: 'context_budget_exceeded',
  context_budget_exceeded: 'context_budget_exceeded',
  content_filter: 'content_filtered',
  // One service refuses all of these with 401.
  creditserror: 'provider_quota_exhausted',
  monthlylimiterror: 'provider_quota_exhausted',
  userlimiterror: 'provider_quota_exhausted',
  modelerror: 'model_unavailable',
  server_error: 'provider_unavailable',
}

/** Their type is often only "invalid_request_error". */
const CODES_BY_STATUS: Record<number, RunErrorCode> = {
  401: 'authentication_required',
  402: 'provider_quota_exhausted',
  404: 'model_unavailable',
}

const WRONG_KEY =
  /\b(invalid|incorrect|wrong|expired)\b.{0,20}\bapi.?key|\bapi.?key\b.{0,20}\b(invalid|not valid|expired)/i

/** The code under which a run ends and by which pages choose their text. */
export function runErrorCodeOf(refusal: ProviderRefusal): RunErrorCode {
  const status = refusal.status ?? statusWithin(refusal.code)
  const named = [refusal.code, refusal.type].map((signal) => CODES[normalized(signal)]).find(Boolean)
  if (named) return named
  if (isOverflow({ ...refusal, status })) return 'context_budget_exceeded'
  if (WRONG_KEY.test(refusal.message ?? '')) return 'authentication_required'
  const byStatus = CODES_BY_STATUS[status ?? 0]
  if (byStatus) return byStatus
  const errorClass = classifyLlmError({ ...refusal, status })
  if (errorClass !== 'other') return CODE_OF_CLASS[errorClass]
  if (status === 429) return 'service_busy'
  return (status ?? 0) >= 500 ? 'provider_unavailable' : 'unknown_error'
}

const CODE_OF_CLASS = {
  operation_terminal: 'scheduler_exhausted',
  busy_retryable: 'service_busy',
  provider_unavailable: 'provider_unavailable',
  permission_denied: 'permission_denied',
  auth: 'authentication_required',
  invalid_request: 'invalid_request',
} as const satisfies Record<Exclude<LlmErrorClass, 'other'>, RunErrorCode>

/** A bare 429 is final: it can as well mean that the account has nothing left. */
export function isPassing(refusal: ProviderRefusal): boolean {
  const status = refusal.status ?? statusWithin(refusal.code)
  const code = runErrorCodeOf(refusal)
  if (code !== 'service_busy' && code !== 'provider_unavailable') return false
  if (status === 429 && refusal.retryAfterMs !== undefined) return true
  // One service says 529 when it has too much to do.
  if (status === 502 || status === 504 || status === 529) return true
  const isServerFault = [refusal.code, refusal.type].some((signal) => normalized(signal) === 'server_error')
  return isServerFault || classifyLlmError({ ...refusal, status }) !== 'other'
}

const statusWithin = (code: string | undefined) =>
  /^\d{3}$/.test(code?.trim() ?? '') ? Number(code) : undefined
const normalized = (signal: string | undefined) => signal?.trim().toLowerCase() ?? ''
const textOrNothing = (value: unknown) => (typeof value === 'string' ? value : undefined)
