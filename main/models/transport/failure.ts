import type { RunErrorCode } from '../../../shared/assistant/run-errors.ts'
import type { ModelProvider } from '../../../shared/models/records.ts'
import { cutText } from '../../../shared/text/index.ts'
import { OutboundUrlError, WebAccessPolicyError } from '../../network/index.ts'
import type { ModelProviderCredential } from '../providers/repository.ts'
import type { RequestWatch } from './exchange.ts'
import { type NamedSizes, sizesIn } from './overflow.ts'
import { isPassing, type ProviderRefusal, runErrorCodeOf, withoutKey } from './refusal.ts'

interface FailureFacts {
  /** False when no server was reached at all. */
  reachedServer?: boolean
  /** The same request may well succeed in a moment. */
  isPassing?: boolean
  retryAfterMs?: number
  /** The message is what the provider or the model has said itself. */
  isQuote?: boolean
  /** What the server has said of sizes, when the conversation was too long for it. */
  sizes?: NamedSizes
}

/** Why a call of a model failed; whatever it says is without the key. */
export class ModelRunError extends Error {
  override name = 'ModelRunError'
  readonly code: RunErrorCode
  readonly reachedServer: boolean
  readonly isPassing: boolean
  readonly retryAfterMs?: number
  readonly isQuote: boolean
  readonly sizes?: NamedSizes

  constructor(code: RunErrorCode, message: string, facts: FailureFacts = {}) {
    super(message)
    this.code = code
    this.reachedServer = facts.reachedServer ?? true
    this.isPassing = facts.isPassing ?? false
    this.retryAfterMs = facts.retryAfterMs
    this.isQuote = facts.isQuote ?? false
    this.sizes = facts.sizes
  }
}

type StreamAdmissionCode =
  | 'provider_response_time_limit'
  | 'provider_response_size_limit'
  | 'tool_declaration_limit'
  | 'tool_argument_limit'

/** An answer that has become too long in one way or another; what it has said until then stays. */
export class StreamAdmissionError extends Error {
  override name = 'StreamAdmissionError'
  readonly code: StreamAdmissionCode

  constructor(code: StreamAdmissionCode) {
    super(`The answer exceeded a limit: ${code}`)
    this.code = code
  }
}

/** Judges a failed call by what was seen of its request, and only then by what the framework says. */
export function modelRunError(
  failure: { message: string },
  watch: RequestWatch,
  { apiKey, provider }: ModelProviderCredential & { apiKey: string },
): ModelRunError | StreamAdmissionError {
  const clean = (text: string) => withoutKey(text, apiKey)
  const message = clean(failure.message)
  const { cause, refusal } = watch
  if (cause instanceof StreamAdmissionError) return cause
  if (refusal)
    return refusedError({ ...refusal, message: refusal.message && clean(refusal.message) }, provider)
  if (watch.status === undefined) return unreachedError(cause, message)
  return new ModelRunError('provider_stream_incomplete', message, { isPassing: true })
}

/** Some servers answer with all that they know. */
const MAX_QUOTE = 400

function refusedError(refusal: ProviderRefusal, { source }: ModelProvider): ModelRunError {
  const named = runErrorCodeOf(refusal)
  // What breaks off an answer that has begun has no status, and whatever it says, the next attempt may work.
  const isBrokenOff = refusal.status === undefined && named === 'unknown_error'
  const code = isBrokenOff ? 'provider_stream_incomplete' : named
  const said = refusal.body ?? refusal.message ?? ''
  const message = refusal.message && cutText(refusal.message, MAX_QUOTE)
  return new ModelRunError(
    code,
    message || (refusal.status ? `HTTP ${refusal.status}` : 'The server broke the answer off.'),
    {
      isPassing: isBrokenOff || isPassing(refusal),
      retryAfterMs: refusal.retryAfterMs,
      // What the backend says, pages say in the author's language.
      isQuote: Boolean(message) && source !== 'gateway',
      ...(code === 'context_budget_exceeded' && { sizes: sizesIn(said) }),
    },
  )
}

const PASSING_CODES = [
  'ECONNRESET',
  'ECONNREFUSED',
  'ECONNABORTED',
  'ETIMEDOUT',
  'EPIPE',
  'ENOTFOUND',
  'EAI_AGAIN',
  'DNS_FAILED',
  'ENETDOWN',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'UND_ERR_SOCKET',
  'UND_ERR_CONNECT_TIMEOUT',
]

/** A network comes back; an address that may not be asked stays forbidden, and a false certificate stays false. */
export function unreachedError(cause: Error | undefined, otherwise = 'The request could not be sent.') {
  if (!(cause instanceof OutboundUrlError) || cause.code !== 'NETWORK_FAILED') {
    const isRefusedAddress = cause instanceof OutboundUrlError || cause instanceof WebAccessPolicyError
    const code = isRefusedAddress ? 'invalid_request' : 'unknown_error'
    return new ModelRunError(code, cause?.message ?? otherwise, { reachedServer: false })
  }
  const root = cause.cause as (Error & { code?: string }) | undefined
  return new ModelRunError('network_unavailable', root?.message ?? cause.message, {
    reachedServer: false,
    isPassing: PASSING_CODES.includes(root?.code ?? ''),
  })
}
