import type { ModelProvider } from '../../../shared/models/records.ts'
import { canonicalizeProviderBaseUrl, createOutboundFetch } from '../../network/index.ts'
import { logMetadata } from '../../runtime/index.ts'
import { assistantImages, authService } from '../../shell/index.ts'
import { gatewayEndpoint, gatewayIdentityHeaders, standaloneGatewayContext } from '../gateway/connection.ts'
import { DEFAULT_STREAM_ADMISSION, REQUESTS_PER_PROVIDER } from '../limits.ts'
import { resolveModelCapabilities } from '../providers/capabilities.ts'
import type { ModelProviderCredential } from '../providers/repository.ts'
import { belowVersion } from './address.ts'
import { CHAT_RULES } from './chat-fittings.ts'
import { exchangeThrough, type RequestWatch } from './exchange.ts'
import { type Fitting, fitted, proposeFitting, type RequestBody, type Rule } from './fitting.ts'
import { asBody, fieldsOf, withBodyInPieces } from './long-body.ts'
import { openCodeHeaders, type RequestIdentity } from './opencode.ts'
import { withProviderImageInput } from './pictures.ts'
import type { ProviderRefusal } from './refusal.ts'
import { RESPONSES_RULES } from './responses-fittings.ts'
import { providerQueue } from './slots.ts'

interface ProviderRoute {
  baseUrl: string
  fetch: typeof fetch
}

const { maxResponseDurationMs: MAX_DURATION_MS } = DEFAULT_STREAM_ADMISSION

interface RouteOptions {
  watch: RequestWatch
  identity?: RequestIdentity
  maxDurationMs?: number
  /** What is learned of the model by this call holds for no other. */
  isTrial?: boolean
  /** Sees a request in its fields, and pictures by their addresses. */
  wrapFetch?: (send: typeof fetch) => typeof fetch
}

/** The way of one call to its model. Each layer wraps the next one; the innermost opens the connection. */
export function createProviderRoute(
  credential: ModelProviderCredential & { apiKey: string },
  {
    watch,
    identity = standaloneGatewayContext(),
    maxDurationMs = MAX_DURATION_MS,
    isTrial = false,
    wrapFetch = (send) => send,
  }: RouteOptions,
): ProviderRoute {
  const { provider, modelId } = credential
  const { baseUrl, headers, outbound, queue, isLocal } =
    provider.source === 'gateway' ? gatewayWay(identity) : ownWay(provider, identity)
  const identifiedFetch = withBodyInPieces((input, init) => {
    const named = new Headers(init?.headers)
    for (const [name, value] of Object.entries(headers)) named.set(name, value)
    return outbound(input, { ...init, headers: named })
  })
  const { supportVisual } = resolveModelCapabilities(provider)
  const send = withProviderImageInput(identifiedFetch, supportVisual, (id) =>
    assistantImages().readAsJpeg(id),
  )
  const exchange = exchangeThrough({ queue, watch, maxDurationMs, isLocal }, wrapFetch(send))
  const placed = provider.source === 'gateway' ? exchange : belowVersion(baseUrl, watch, exchange)
  return {
    baseUrl,
    fetch: fittedFetch({ baseUrl, provider: provider.id, model: modelId, isTrial }, watch, placed),
  }
}

/** To a server of the author's own. */
function ownWay({ id, baseUrl: address }: ModelProvider, identity: RequestIdentity) {
  const { baseUrl, origin, policy } = canonicalizeProviderBaseUrl(address)
  return {
    baseUrl,
    headers: openCodeHeaders(baseUrl, id, identity),
    outbound: createOutboundFetch({ policy, boundOrigin: origin }),
    queue: providerQueue(id, REQUESTS_PER_PROVIDER),
    isLocal: policy === 'loopback-http',
  }
}

/** The backend answers one request of an account at a time, whichever of its models is asked. */
const gatewayWay = (identity: RequestIdentity) => ({
  ...gatewayEndpoint(),
  headers: gatewayIdentityHeaders(identity),
  queue: providerQueue(`account:${authService().getCurrentUserId()}`, 1),
  isLocal: false,
})

/** What was learned of each model since the start: a server that was renewed gets whole requests again. */
const learned = new Map<string, readonly Fitting[]>()

/** Asks again at once when a server refuses a single field, without it, and from then on every time. */
function fittedFetch(
  { baseUrl, isTrial, ...ids }: { baseUrl: string; provider: string; model: string; isTrial: boolean },
  watch: RequestWatch,
  send: typeof fetch,
): typeof fetch {
  const model = `${baseUrl} ${ids.model}`
  return async (input, init) => {
    let fittings = learned.get(model) ?? []
    for (;;) {
      const body = fittings.length ? asBody(fitted(fieldsOf(init?.body), fittings)) : init?.body
      const response = await send(input, { ...init, body })
      if (response.ok) {
        if (!isTrial) learned.set(model, fittings)
        return response
      }
      const next = watch.refusal && proposeFittingFor(fieldsOf(body), watch.refusal, fittings)
      if (!next) return response
      logMetadata('[models] A server is asked again as it wants to be', {
        ids: { ...ids, change: next.name.replaceAll(' ', '-') },
        numbers: { httpStatus: response.status },
      })
      // The latest first: it sees the request as it was made.
      fittings = [next, ...fittings]
    }
  }
}

function proposeFittingFor(body: RequestBody, refusal: ProviderRefusal, applied: readonly Fitting[]) {
  const rules = Array.isArray(body.messages) ? CHAT_RULES : body.input ? RESPONSES_RULES : []
  // Each rule gets the kind of request that it was written for.
  return proposeFitting(rules as unknown as readonly Rule<RequestBody>[], body, refusal, applied)
}
