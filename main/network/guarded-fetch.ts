import type { Dispatcher, fetch as undiciFetch, RequestInit, Response } from 'undici'
import { accountRuntime } from '../runtime/index.ts'
import {
  assertPublicHttpUrl,
  createGuardedLookup,
  type LookupAll,
  systemLookupAll,
  WebAccessPolicyError,
} from './address-policy.ts'

/**
 * Asks servers of the open web, and no others. It follows no redirect: whoever does has to judge the next address. What an
 * answer says may still be on its way when the call has ended.
 */
export interface GuardedFetch {
  (raw: string | URL, init?: RequestInit): Promise<Response>
  /** Ends all requests, also while somebody reads their answers. It takes no others from then on. */
  close(): Promise<void>
}

const networkFailed = () => new WebAccessPolicyError('NETWORK_FAILED', 'networkFailed')
const abortError = () => new DOMException('The operation was aborted.', 'AbortError')

export function createGuardedFetch({
  fetchImpl,
  lookupAll = systemLookupAll,
}: { fetchImpl?: typeof undiciFetch; lookupAll?: LookupAll } = {}): GuardedFetch {
  const owner = new AbortController()
  const underWay = new Set<Promise<unknown>>()
  let pool: Promise<Dispatcher> | undefined
  let closing: Promise<void> | undefined

  async function ask(raw: string | URL, init: RequestInit): Promise<Response> {
    const url = assertPublicHttpUrl(raw)
    const signal = init.signal ? AbortSignal.any([owner.signal, init.signal as AbortSignal]) : owner.signal
    const { Agent, fetch } = await import('undici')
    pool ??= Promise.resolve(new Agent({ connect: { lookup: createGuardedLookup(lookupAll) } }))
    const request = { ...init, signal, redirect: 'manual', dispatcher: await pool } as const
    try {
      return await untilAborted((fetchImpl ?? fetch)(url, request), signal)
    } catch (error) {
      if (signal.aborted) throw abortError()
      throw findPolicyError(error) ?? networkFailed()
    }
  }

  const guardedFetch = async (raw: string | URL, init: RequestInit = {}) => {
    accountRuntime.assertCurrent()
    if (closing) throw networkFailed()
    const asking = ask(raw, init)
    underWay.add(asking)
    try {
      return await asking
    } finally {
      underWay.delete(asking)
    }
  }
  const close = async () => {
    owner.abort(abortError())
    await Promise.allSettled(underWay)
    // With their connections gone, answers that somebody still reads have ended, too.
    await (await pool)?.destroy()
  }
  return Object.assign(guardedFetch, { close: () => (closing ??= close()) })
}

/** The answer, or a failure as soon as nobody waits for it any longer. */
export async function untilAborted<Answer>(answer: Promise<Answer>, signal: AbortSignal): Promise<Answer> {
  answer.catch(() => {}) // it may fail when nobody listens any more
  let stopListening = () => {}
  const aborted = new Promise<never>((_, reject) => {
    const abort = () => reject(abortError())
    if (signal.aborted) return abort()
    signal.addEventListener('abort', abort, { once: true })
    stopListening = () => signal.removeEventListener('abort', abort)
  })
  try {
    return await Promise.race([answer, aborted])
  } finally {
    stopListening()
  }
}

const MAX_CAUSES = 5

/** What the guard has refused while the connection was made; the client only says that there is none. */
export function findPolicyError(error: unknown): WebAccessPolicyError | undefined {
  let cause = error
  for (let depth = 0; depth < MAX_CAUSES && cause instanceof Error; depth++, cause = cause.cause)
    if (cause instanceof WebAccessPolicyError) return cause
  return undefined
}

let shared = createGuardedFetch()

/** The way to the open web for the whole program. */
export const fetchPublicUrl: (raw: string | URL, init?: RequestInit) => Promise<Response> = (raw, init) =>
  shared(raw, init)

export const closePublicFetch = (): Promise<void> => shared.close()

/** For the account that comes after the one with which it was closed. */
export function renewPublicFetch(): void {
  shared = createGuardedFetch()
}
