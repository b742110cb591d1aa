import type { LookupFunction } from 'node:net'
import type { Dispatcher, fetch as undiciFetch, RequestInit } from 'undici'
import {
  type AddressRecord,
  createGuardedLookup,
  isLoopbackAddress,
  isSoundRecord,
  type LookupAll,
  lookupThrough,
  systemLookupAll,
  WebAccessPolicyError,
} from './address-policy.ts'
import { assertOutboundRequestUrl, type OutboundPolicy, OutboundUrlError } from './outbound-url.ts'

/** Large, and nobody needs it while the program starts. */
const loadUndici = () => import('undici')

const DEFAULT_MAX_REDIRECTS = 5
const DEFAULT_CONNECT_TIMEOUT_MS = 15_000
const REDIRECTS = [301, 302, 303, 307, 308]

interface OutboundFetchOptions {
  policy: OutboundPolicy
  /** Scheme, host and port; must be given unless the endpoint is a public one. */
  boundOrigin?: string
  maxRedirects?: number
  /** These three are for tests, and make a pool of connections of their own. */
  fetchImpl?: typeof undiciFetch
  lookupAll?: LookupAll
  connectTimeoutMs?: number
}

let admitAccountRequest: () => void = () => {}

/** Installed once at the start: what throws here keeps a request from leaving, such as that of an account that left. */
export function setAccountRequestAdmission(admit: () => void): void {
  admitAccountRequest = admit
}

/**
 * The way out for every request that carries a key. The policy is held for the first address, for each one that a
 * server redirects to, and again where the connection is made.
 */
export function createOutboundFetch(options: OutboundFetchOptions): typeof fetch {
  const { policy, boundOrigin, maxRedirects = DEFAULT_MAX_REDIRECTS } = options
  let dispatcher: Promise<Dispatcher> | undefined

  async function send(url: URL, init: RequestInit) {
    const fetchImpl = options.fetchImpl ?? (await loadUndici()).fetch
    dispatcher ??= dispatcherFor(options)
    const request = { ...init, redirect: 'manual' as const, dispatcher: await dispatcher }
    admitAccountRequest()
    try {
      return await fetchImpl(url, request)
    } catch (error) {
      if (init.signal?.aborted) throw error
      throw (
        refusalWithin(error) ??
        new OutboundUrlError('NETWORK_FAILED', '出站请求失败。', { cause: rootOf(error) })
      )
    }
  }

  const outboundFetch = async (input: string | URL, given?: RequestInit) => {
    let url = assertOutboundRequestUrl(input, policy, boundOrigin)
    const init = { ...given }
    for (let hop = 0; ; hop++) {
      const response = await send(url, init)
      if (!REDIRECTS.includes(response.status)) return response
      const location = response.headers.get('location')
      await response.body?.cancel().catch(() => {})
      if (hop === maxRedirects) throw new OutboundUrlError('BLOCKED_ADDRESS', '出站请求重定向次数过多。')
      if (!location) throw new OutboundUrlError('BLOCKED_ADDRESS', '出站请求重定向缺少目标地址。')
      const next = assertOutboundRequestUrl(new URL(location, url), policy, boundOrigin)
      // A key never follows to another server.
      if (next.origin !== url.origin) init.headers = withoutAuthorization(init.headers)
      url = next
    }
  }
  // Both speak the same language; only their type definitions have different authors.
  return outboundFetch as unknown as typeof fetch
}

function withoutAuthorization(headers: RequestInit['headers']): [string, string][] {
  const kept = new Headers(headers as HeadersInit)
  kept.delete('authorization')
  return [...kept]
}

const shared = new Map<OutboundPolicy, Promise<Dispatcher>>()

/** Connections are used again by every request under the same policy. */
function dispatcherFor(options: OutboundFetchOptions): Promise<Dispatcher> {
  if (options.lookupAll || options.fetchImpl) return buildDispatcher(options)
  let pool = shared.get(options.policy)
  if (!pool) shared.set(options.policy, (pool = buildDispatcher(options)))
  return pool
}

async function buildDispatcher({
  policy,
  lookupAll = systemLookupAll,
  connectTimeoutMs = DEFAULT_CONNECT_TIMEOUT_MS,
}: OutboundFetchOptions): Promise<Dispatcher> {
  const lookups: Record<OutboundPolicy, LookupFunction | undefined> = {
    'public-https': createGuardedLookup(lookupAll),
    'loopback-http': createLoopbackLookup(lookupAll),
    trusted: undefined,
  }
  const lookup = lookups[policy]
  const { Agent } = await loadUndici()
  return new Agent({
    connect: { timeout: connectTimeoutMs, ...(lookup && { lookup }) },
    // A model on a slow machine may think for longer than any client waits; whoever asks sets the limit.
    headersTimeout: 0,
    bodyTimeout: 0,
  })
}

export function createLoopbackLookup(lookupAll: LookupAll = systemLookupAll): LookupFunction {
  const unknown = () => new OutboundUrlError('BLOCKED_ADDRESS', '无法解析该本机端点。')
  return lookupThrough(async (hostname) => {
    const records: AddressRecord[] = await lookupAll(hostname).catch(() => [])
    if (!records.length || !records.every(isSoundRecord)) throw unknown()
    if (!records.every(({ address }) => isLoopbackAddress(address)))
      throw new OutboundUrlError('BLOCKED_ADDRESS', '本机端点解析到了非回环地址。')
    return records
  }, unknown)
}

const causesOf = (error: unknown): unknown[] =>
  error instanceof Error ? [error, ...causesOf(error.cause)] : []

/** What a guard refused while the connection was made. Not to find a name says only that there is no network. */
const refusalWithin = (error: unknown) =>
  causesOf(error).find(
    (cause) =>
      cause instanceof OutboundUrlError ||
      (cause instanceof WebAccessPolicyError && cause.code === 'BLOCKED_ADDRESS'),
  )

const rootOf = (error: unknown) => causesOf(error).at(-1) ?? error
