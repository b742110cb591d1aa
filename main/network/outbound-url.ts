import ipaddr from 'ipaddr.js'
import { AuthorIpcError } from '../ipc/index.ts'
import { isBlockedHostname, isLoopbackAddress, isPublicAddress, plainHost } from './address-policy.ts'

/**
 * Where a key may be sent. An endpoint on the public web is reached only encrypted and never leads to a private
 * address; one on this machine never leads away from it; "trusted" is the backend, at exactly its own address.
 */
export type OutboundPolicy = 'public-https' | 'loopback-http' | 'trusted'

type OutboundUrlCode = 'INVALID_URL' | 'CREDENTIALS' | 'SCHEME' | 'BLOCKED_ADDRESS' | 'NETWORK_FAILED'

/** A transfer that failed carries what went wrong as its cause. */
export class OutboundUrlError extends AuthorIpcError {
  override name = 'OutboundUrlError'
  declare readonly code: OutboundUrlCode

  constructor(code: OutboundUrlCode, message: string, options?: ErrorOptions) {
    super(code, message)
    if (options) this.cause = options.cause
  }
}

const MAX_BASE_URL_CHARS = 2048

export function parseUrl(raw: string): URL {
  if (raw.length > MAX_BASE_URL_CHARS) throw new OutboundUrlError('INVALID_URL', '端点地址过长。')
  const url = URL.canParse(raw) ? new URL(raw) : undefined
  if (!url) throw new OutboundUrlError('INVALID_URL', '端点地址不是有效的 URL。')
  if (url.username || url.password)
    throw new OutboundUrlError('CREDENTIALS', '端点地址不能包含用户名或密码。')
  if (url.protocol !== 'http:' && url.protocol !== 'https:')
    throw new OutboundUrlError('SCHEME', '端点仅支持 http/https 协议。')
  return url
}

export function classify(url: URL): 'public-https' | 'loopback-http' {
  const host = plainHost(url)
  if (url.protocol === 'http:') {
    if (host === 'localhost' || isLoopbackAddress(host)) return 'loopback-http'
    throw new OutboundUrlError('BLOCKED_ADDRESS', 'http 端点仅允许本机回环地址，公网请使用 https。')
  }
  if (isBlockedHostname(host) || (ipaddr.isValid(host) && !isPublicAddress(host)))
    throw new OutboundUrlError('BLOCKED_ADDRESS', '不能把密钥绑定到本机或内网地址。')
  return 'public-https'
}

/** Asked before every request and for every address that a server redirects to. */
export function assertOutboundRequestUrl(
  raw: string | URL,
  policy: OutboundPolicy,
  boundOrigin?: string,
): URL {
  const url = parseUrl(String(raw))
  if (policy === 'trusted') {
    if (url.origin !== boundOrigin)
      throw new OutboundUrlError('BLOCKED_ADDRESS', '不允许离开受信任的服务端地址。')
    return url
  }
  if (classify(url) !== policy)
    throw new OutboundUrlError('BLOCKED_ADDRESS', '请求地址不符合该端点的安全策略。')
  if (policy === 'loopback-http' && url.origin !== boundOrigin)
    throw new OutboundUrlError('BLOCKED_ADDRESS', '本机端点不允许跳转到其它地址。')
  return url
}

interface ProviderEndpoint {
  /** The text to store: without a slash at its end, without query and fragment. */
  baseUrl: string
  origin: string
  policy: 'public-https' | 'loopback-http'
}

/** Judges the address that an author enters for a model server. */
export function canonicalizeProviderBaseUrl(raw: string): ProviderEndpoint {
  const url = parseUrl(raw.trim())
  const policy = classify(url)
  return { baseUrl: url.origin + url.pathname.replace(/\/+$/, ''), origin: url.origin, policy }
}

export function tryProviderBaseUrlOrigin(baseUrl: string): string | null {
  try {
    return canonicalizeProviderBaseUrl(baseUrl).origin
  } catch {
    return null
  }
}
