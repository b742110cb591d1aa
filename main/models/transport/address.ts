import type { RequestWatch } from './exchange.ts'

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
    if (answer.status !== 404) return answer
    const seen = { ...watch }
    const other = await send(input, init)
    if (other.status !== 404) {
      withoutVersion.add(baseUrl)
      return other
    }
    Object.assign(watch, seen)
    return answer
  }
}
