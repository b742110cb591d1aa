import { isRunErrorCode, type RunErrorCode } from '../../../shared/assistant/run-errors.ts'
import { OutboundUrlError } from '../../network/index.ts'
import type { RequestWatch } from './request-watch.ts'

/** Why a call of a model failed. The message may be shown: the provider's own words, without the key. */
export class ModelRunError extends Error {
  override name = 'ModelRunError'
  readonly code: RunErrorCode
  /** False when no server was reached at all. */
  readonly reachedServer: boolean
  readonly retryAfterMs?: number

  constructor(
    code: RunErrorCode,
    message: string,
    { reachedServer = true, retryAfterMs }: { reachedServer?: boolean; retryAfterMs?: number } = {},
  ) {
    super(message)
    this.code = code
    this.reachedServer = reachedServer
    this.retryAfterMs = retryAfterMs
  }
}

const BY_STATUS: Record<number, RunErrorCode> = {
  400: 'invalid_request',
  401: 'authentication_required',
  403: 'permission_denied',
  404: 'model_unavailable',
  429: 'service_busy',
  500: 'provider_unavailable',
  502: 'provider_unavailable',
  503: 'service_busy',
  504: 'provider_unavailable',
}

/** Judges a failed call by what was seen of its request, and only then by what the framework says. */
export function modelRunError(
  failure: { message: string; code?: string },
  watch: RequestWatch,
  apiKey: string,
): ModelRunError {
  // Providers quote the key in their refusal.
  const message = failure.message.replaceAll(apiKey, '[key]')
  if (watch.status === undefined) {
    const { cause } = watch
    if (cause instanceof OutboundUrlError && cause.code !== 'NETWORK_FAILED')
      return new ModelRunError('invalid_request', cause.message)
    return new ModelRunError('network_unavailable', cause?.message ?? message, { reachedServer: false })
  }
  if (isRunErrorCode(failure.code)) return new ModelRunError(failure.code, message)
  if (watch.status === 200) return new ModelRunError('provider_stream_incomplete', message)
  const seconds = Number(watch.headers?.get('retry-after') ?? Number.NaN)
  const retryAfterMs = seconds >= 0 ? seconds * 1000 : undefined
  return new ModelRunError(BY_STATUS[watch.status] ?? 'unknown_error', message, { retryAfterMs })
}
