import type { RequestWatch } from './exchange.ts'

/** How servers say that there is nothing at an address; some gateways forbid what they don't know. */
const NOBODY_THERE = [403, 404, 405]

/** Addresses that are right as they were entered. */
const withoutVersion = new Set<string>()

/**
 * Most servers answer below "/v1", and authors often leave that out. There such an address is asked first: at any other place
 * some servers welcome whatever comes, and answer nothing. Where nobody is, it is asked as it was entered.
 */
export function belowVersion(baseUrl: string, watch: RequestWatch, send: typeof fetch): typeof fetch {
  if (/\/v\d/.test(new URL(baseUrl).pathname)) return send
  return async (input, init) => {
    if (withoutVersion.has(baseUrl)) return send(input, init)
    // Both who ask here give the address as a text.
    const answer = await send(`${baseUrl}/v1${(input as string).slice(baseUrl.length)}`, init)
    if (!NOBODY_THERE.includes(answer.status)) return answer
    const seen = { ...watch }
    const other = await send(input, init)
    if (!NOBODY_THERE.includes(other.status)) {
      withoutVersion.add(baseUrl)
      return other
    }
    Object.assign(watch, seen)
    return answer
  }
}
