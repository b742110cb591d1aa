import { lookup } from 'node:dns/promises'
import type { LookupFunction } from 'node:net'
import ipaddr from 'ipaddr.js'
import { tellWebRefusal, type WebRefusal } from './web-refusals.ts'

/**
 * Which addresses requests may reach. A name is judged where the connection is made, inside its lookup: asked before,
 * it could answer with another address a moment later.
 */
export interface AddressRecord {
  address: string
  family: 4 | 6
}

export type LookupAll = (hostname: string) => Promise<AddressRecord[]>

export const PUBLIC_URL_MAX_CHARS = 2048

type WebAccessCode = 'INVALID_URL' | 'BLOCKED_ADDRESS' | 'DNS_FAILED' | 'NETWORK_FAILED'

/** A refusal in words for the model. */
export class WebAccessPolicyError extends Error {
  override name = 'WebAccessPolicyError'
  readonly code: WebAccessCode
  readonly refusal: WebRefusal

  constructor(code: WebAccessCode, refusal: WebRefusal, options?: ErrorOptions) {
    super(tellWebRefusal(refusal, 'zh-CN'), options)
    this.code = code
    this.refusal = refusal
  }
}

/** Names that never mean a public host, by themselves or as the end of a longer one. */
const BLOCKED_HOSTNAME_SUFFIXES = [
  'localhost',
  'local',
  'internal',
  'lan',
  'home.arpa',
  'test',
  'invalid',
  'example',
  'onion',
  'alt',
]

const BENCHMARK_V4 = ipaddr.IPv4.parseCIDR('198.18.0.0/15')
const GLOBAL_UNICAST_V6 = ipaddr.IPv6.parseCIDR('2000::/3')
const NAT64_V6 = [ipaddr.IPv6.parseCIDR('64:ff9b::/96'), ipaddr.IPv6.parseCIDR('64:ff9b:1::/48')]

const PRIVATE = 'privateAddress'
const UNKNOWN_HOST = 'unknownHost'

/** Judges the address as it is written; names are looked up when the connection is made. */
export function assertPublicHttpUrl(raw: string | URL): URL {
  const text = String(raw)
  if (text.length > PUBLIC_URL_MAX_CHARS) throw new WebAccessPolicyError('INVALID_URL', 'addressTooLong')
  const url = URL.canParse(text) ? new URL(text) : undefined
  if (!url) throw new WebAccessPolicyError('INVALID_URL', 'noAddress')
  if (url.protocol !== 'http:' && url.protocol !== 'https:')
    throw new WebAccessPolicyError('INVALID_URL', 'otherScheme')
  if (url.username || url.password) throw new WebAccessPolicyError('INVALID_URL', 'credentials')
  const host = plainHost(url)
  if (isBlockedHostname(host) || (ipaddr.isValid(host) && !isPublicAddress(host)))
    throw new WebAccessPolicyError('BLOCKED_ADDRESS', PRIVATE)
  return url
}

/** The host without the brackets of an address and without the dot that may end a name. */
export function plainHost(url: URL): string {
  return url.hostname.replace(/^\[|\]$/g, '').replace(/\.$/, '')
}

export function isBlockedHostname(host: string): boolean {
  const name = host.toLowerCase()
  return BLOCKED_HOSTNAME_SUFFIXES.some((suffix) => name === suffix || name.endsWith(`.${suffix}`))
}

export function isPublicAddress(address: string): boolean {
  if (!ipaddr.isValid(address)) return false
  const parsed = ipaddr.parse(address)
  if (parsed.range() !== 'unicast') return false
  if (parsed instanceof ipaddr.IPv4) return !parsed.match(BENCHMARK_V4)
  return parsed.match(GLOBAL_UNICAST_V6) && !NAT64_V6.some((block) => parsed.match(block))
}

export function isLoopbackAddress(address: string): boolean {
  return ipaddr.isValid(address) && ipaddr.parse(address).range() === 'loopback'
}

/** True when the record says of itself what it is. */
export function isSoundRecord({ address, family }: AddressRecord): boolean {
  return ipaddr.isValid(address) && (ipaddr.parse(address).kind() === 'ipv4' ? 4 : 6) === family
}

/** Every record must be public: one private address among them refuses the name. */
export async function resolvePublicAddresses(
  hostname: string,
  lookupAll: LookupAll = systemLookupAll,
): Promise<AddressRecord[]> {
  const records = await lookupAll(hostname).catch((cause: unknown) => {
    throw new WebAccessPolicyError('DNS_FAILED', UNKNOWN_HOST, { cause })
  })
  if (!records.length || !records.every(isSoundRecord))
    throw new WebAccessPolicyError('DNS_FAILED', UNKNOWN_HOST)
  if (!records.every(({ address }) => isPublicAddress(address)))
    throw new WebAccessPolicyError('BLOCKED_ADDRESS', PRIVATE)
  return [...records]
}

export async function systemLookupAll(hostname: string): Promise<AddressRecord[]> {
  const records = await lookup(hostname, { all: true, order: 'verbatim' })
  return records.map(({ address, family }) => ({ address, family: family === 6 ? 6 : 4 }))
}

/** For whoever opens connections: a name leads only to public addresses. */
export function createGuardedLookup(lookupAll: LookupAll = systemLookupAll): LookupFunction {
  return lookupThrough(
    (hostname) => resolvePublicAddresses(hostname, lookupAll),
    () => new WebAccessPolicyError('DNS_FAILED', UNKNOWN_HOST),
  )
}

/** The calling shape that connections expect of a lookup, around a function that answers or refuses. */
export function lookupThrough(
  resolve: (hostname: string) => Promise<AddressRecord[]>,
  noneOfFamily: () => Error,
): LookupFunction {
  async function find(hostname: string, wanted: number | undefined) {
    const records = await resolve(hostname)
    const kept = wanted ? records.filter(({ family }) => family === wanted) : records
    if (!kept.length) throw noneOfFamily()
    return kept
  }
  const answer = async (...[hostname, options, callback]: Parameters<LookupFunction>): Promise<void> => {
    const family = typeof options.family === 'string' ? Number(options.family.slice(-1)) : options.family
    let records: AddressRecord[]
    try {
      records = await find(hostname, family)
    } catch (error) {
      return callback(error as Error, '', 0)
    }
    if (options.all) callback(null, records)
    else callback(null, records[0]!.address, records[0]!.family)
  }
  return (...question) => void answer(...question)
}
