import { randomUUID } from 'node:crypto'
import { AppIpcError } from '../../ipc/index.ts'
import { canonicalizeProviderBaseUrl, createOutboundFetch } from '../../network/index.ts'
import { assistantImages } from '../../shell/index.ts'
import { DEFAULT_STREAM_ADMISSION } from '../limits.ts'
import { resolveModelCapabilities } from '../providers/capabilities.ts'
import type { ModelProviderCredential } from '../providers/repository.ts'
import { exchangeThrough, type RequestWatch } from './exchange.ts'
import { type ChatBody, type Fitting, fitted, proposeFitting } from './fitting.ts'
import { openCodeHeaders, type RequestIdentity } from './opencode.ts'
import { withProviderImageInput } from './pictures.ts'
import { providerQueue } from './slots.ts'

export interface ProviderRoute {
  baseUrl: string
  fetch: typeof fetch
}

interface RouteOptions {
  watch: RequestWatch
  identity?: RequestIdentity
  maxDurationMs?: number
}

/** The way of one call to its model. Each layer wraps the next one; the innermost opens the connection. */
export function createProviderRoute(
  { provider, apiKey, modelId }: ModelProviderCredential & { apiKey: string },
  { watch, identity, maxDurationMs = DEFAULT_STREAM_ADMISSION.maxResponseDurationMs }: RouteOptions,
): ProviderRoute {
  if (provider.source !== 'local') throw new AppIpcError('NOT_FOUND', 'This model is not offered here.')
  const { baseUrl, origin, policy } = canonicalizeProviderBaseUrl(provider.baseUrl)
  const outbound = createOutboundFetch({ policy, boundOrigin: origin })
  const identified = openCodeHeaders(baseUrl, provider.id, identity ?? { operationId: randomUUID() })
  const identifiedFetch: typeof fetch = (input, init) => {
    const headers = new Headers(init?.headers)
    for (const [name, value] of Object.entries(identified)) headers.set(name, value)
    return outbound(input, { ...init, headers })
  }
  const { supportVisual } = resolveModelCapabilities(provider)
  const send = withProviderImageInput(identifiedFetch, supportVisual, (id) => assistantImages().read(id))
  const queue = providerQueue(provider.id)
  const isLocal = policy === 'loopback-http'
  const exchange = exchangeThrough({ queue, apiKey, watch, maxDurationMs, isLocal }, send)
  return { baseUrl, fetch: fittedFetch(`${baseUrl} ${modelId}`, watch, exchange) }
}

/** What was learned of each model since the start: a server that was renewed gets whole requests again. */
const learned = new Map<string, readonly Fitting[]>()

/** Asks again at once when a server refuses a single field, without it, and from then on every time. */
function fittedFetch(model: string, watch: RequestWatch, send: typeof fetch): typeof fetch {
  return async (input, init) => {
    let fittings = learned.get(model) ?? []
    for (;;) {
      const asked = fittings.length ? chatBody(init) : undefined
      const body = asked ? JSON.stringify(fitted(asked, fittings)) : init?.body
      const response = await send(input, { ...init, body })
      if (response.ok) {
        learned.set(model, fittings)
        return response
      }
      const refused = chatBody({ body })
      const next = refused && watch.refusal && proposeFitting(refused, watch.refusal, fittings)
      if (!next) return response
      // The latest first: it sees the request as it was made.
      fittings = [next, ...fittings]
    }
  }
}

function chatBody(init: Pick<RequestInit, 'body'> | undefined): ChatBody | undefined {
  const body = typeof init?.body === 'string' ? (JSON.parse(init.body) as ChatBody) : undefined
  return body && Array.isArray(body.messages) ? body : undefined
}
