import type { fetch as undiciFetch, RequestInit, Response } from 'undici'
import {
  createGuardedFetch,
  type LookupAll,
  WebAccessPolicyError,
  type WebRefusal,
} from '../../network/index.ts'
import { REDIRECT_STATUS } from '../pages/read-web-page.ts'

const MAX_REDIRECTS = 5

/** What the service has answered instead of doing what it was asked. */
export class ExaHttpStatusError extends Error {
  override name = 'ExaHttpStatusError'
  readonly status: number

  constructor(status: number) {
    super(`The search service answered ${status}`)
    this.status = status
  }
}

interface HostedFetch {
  fetch: (address: string | URL, init?: RequestInit) => Promise<Response>
  /** Ends everything that is under way. */
  closeBodies: () => Promise<void>
}

const failed = (refusal: WebRefusal) => new WebAccessPolicyError('NETWORK_FAILED', refusal)

/** Asks a service, and follows where it sends, always encrypted. What belongs to one server never goes to another. */
export function createExaGuardedFetch(
  options: { fetchImpl?: typeof undiciFetch; lookupAll?: LookupAll } = {},
): HostedFetch {
  const reach = createGuardedFetch(options)
  return {
    async fetch(address, given = {}) {
      let url = requireHttps(new URL(address))
      let init = given
      for (let hop = 0; ; hop++) {
        const response = await reach(url, init)
        const { status } = response
        const isRedirect = REDIRECT_STATUS.includes(status)
        // So a server says that it has nothing to tell by itself.
        const isNoStream = status === 405 && (init.method ?? 'GET').toUpperCase() === 'GET'
        if (!isRedirect && (status < 400 || isNoStream)) return response
        await response.body?.cancel().catch(() => {}) // nobody reads it
        if (!isRedirect) throw new ExaHttpStatusError(status)
        if (hop === MAX_REDIRECTS) throw failed('searchRedirects')
        const location = response.headers.get('location')
        if (!location) throw failed('searchRedirectNowhere')
        const next = requireHttps(new URL(location, url))
        init = applyRedirectSemantics(init, status)
        if (next.origin !== url.origin) init = without(init, SENSITIVE)
        url = next
      }
    },
    closeBodies: () => reach.close(),
  }
}

function requireHttps(url: URL): URL {
  if (url.protocol !== 'https:') throw new WebAccessPolicyError('INVALID_URL', 'searchUnencrypted')
  return url
}

const SENSITIVE =
  /^(?:(?:proxy-)?authorization|(?:set-)?cookie2?|(?:x-)?api-key|x-(?:auth|access|session|csrf|xsrf)-token|mcp-session-id|last-event-id)$/i
const OF_BODY = /^content-(?:encoding|language|length|location|type)$/i

/** After some redirects the next server is only asked, and gets nothing of what was sent. */
export function applyRedirectSemantics(init: RequestInit, status: number): RequestInit {
  const isPost = init.method?.toUpperCase() === 'POST'
  if (status !== 303 && !(isPost && (status === 301 || status === 302))) return init
  const { body: _, ...rest } = without(init, OF_BODY)
  return { ...rest, method: 'GET' }
}

function without(init: RequestInit, names: RegExp): RequestInit {
  const headers = [...new Headers(init.headers as HeadersInit)].filter(([name]) => !names.test(name))
  return { ...init, headers }
}
