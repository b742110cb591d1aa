import { randomUUID } from 'node:crypto'
import { createOutboundFetch } from '../../network/index.ts'
import { accountServices, authService } from '../../shell/index.ts'
import { lostConnection } from '../transport/line.ts'
import type { RequestIdentity } from '../transport/opencode.ts'

/** For requests that belong to no conversation and no run. */
export const standaloneGatewayContext = (): RequestIdentity => ({ operationId: randomUUID() })

/** Renews the sign-in for a request that was refused. Answers null when there is no new token. */
export const gatewayAuthRefresh = {
  async refreshAndGetToken(signal?: AbortSignal | null): Promise<string | null> {
    signal?.throwIfAborted()
    const isRenewed = await authService().refreshAccessToken()
    signal?.throwIfAborted()
    return isRenewed ? authService().getAccessToken() : null
  },
}

const IDENTITY = /^[\w.:-]{1,128}$/

/** By these the backend knows what belongs together. */
export function gatewayIdentityHeaders({
  operationId,
  conversationId,
}: RequestIdentity): Record<string, string> {
  if (![operationId, conversationId ?? operationId].every((id) => IDENTITY.test(id)))
    throw new Error('Invalid gateway operation identity.')
  return {
    'X-Quillvane-Operation': operationId,
    ...(conversationId !== undefined && { 'X-Quillvane-Conversation': conversationId }),
  }
}

/** Where the models of the backend are asked, and the way there. */
export function gatewayEndpoint(): { baseUrl: string; outbound: typeof fetch } {
  const baseUrl = `${accountServices().apiUrl()}/v1`
  const outbound = createOutboundFetch({ policy: 'trusted', boundOrigin: new URL(baseUrl).origin })
  return { baseUrl, outbound: withCurrentToken(outbound) }
}

/**
 * Sends each request with the token of the moment in which it leaves: a run can outlive many, and a place in the queue
 * some. One that is refused for it goes out once more with a new one, and keeps its place meanwhile.
 */
function withCurrentToken(send: typeof fetch): typeof fetch {
  const sendWith = (token: string | null, ...[input, init]: Parameters<typeof fetch>) => {
    const headers = new Headers(init?.headers)
    headers.set('Authorization', `Bearer ${token}`)
    return send(input, { ...init, headers })
  }
  return async (input, init) => {
    const response = await sendWith(authService().getAccessToken(), input, init)
    if (response.status !== 401) return response
    const token = await gatewayAuthRefresh.refreshAndGetToken(init?.signal)
    await response.body?.cancel()
    // Either the backend is away, or the author has been signed out, which interrupts whatever asks. No key is wrong.
    if (!token) throw lostConnection()
    return sendWith(token, input, init)
  }
}
