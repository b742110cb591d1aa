import { type Env, systemEnv } from '../../runtime/index.ts'

interface Waiting {
  site: string
  begin(): void
}

/** How a site is spared: how many requests it has, and when it may get the next one. */
interface SitePacing {
  active: number
  next: number
}

/**
 * Lets few requests out at a time, and to one site only every now and then. Who comes first goes first, but nobody waits for
 * a site that they don't want.
 */
export class AcquisitionLimiter {
  readonly #limits: { global: number; perHost: number; intervalMs: number }
  readonly #env: Env
  readonly #sites = new Map<string, SitePacing>()
  #active = 0
  #queue: Waiting[] = []
  #timer: NodeJS.Timeout | undefined

  constructor(limits: { global?: number; perHost?: number; intervalMs?: number } = {}, env = systemEnv) {
    this.#limits = { global: 4, perHost: 2, intervalMs: 500, ...limits }
    this.#env = env
  }

  /** Resolves to what gives the place back, which whoever has got it must call. */
  acquire(host: string, signal: AbortSignal): Promise<() => void> {
    const site = websiteKey(host)
    return new Promise((resolve, reject) => {
      if (signal.aborted) return reject(signal.reason)
      const leave = () => {
        this.#queue = this.#queue.filter((other) => other !== waiting)
        reject(signal.reason)
        this.#pump()
      }
      const waiting: Waiting = {
        site,
        begin: () => {
          signal.removeEventListener('abort', leave)
          resolve(this.#placeOn(site))
        },
      }
      signal.addEventListener('abort', leave, { once: true })
      this.#queue.push(waiting)
      this.#pump()
    })
  }

  /** Keeps everybody away from a site for a while. */
  defer(host: string, ms: number): void {
    const pacing = this.#pacingOf(websiteKey(host))
    pacing.next = Math.max(pacing.next, this.#env.monotonic() + ms)
  }

  #pacingOf(site: string): SitePacing {
    const pacing = this.#sites.get(site) ?? { active: 0, next: 0 }
    this.#sites.set(site, pacing)
    return pacing
  }

  #placeOn(site: string): () => void {
    const pacing = this.#pacingOf(site)
    let isHeld = true
    return () => {
      if (!isHeld) return
      isHeld = false
      pacing.active--
      this.#active--
      this.#pump()
    }
  }

  #pump(): void {
    clearTimeout(this.#timer)
    const { global, perHost, intervalMs } = this.#limits
    const now = this.#env.monotonic()
    let soonest = Infinity
    const begun: Waiting[] = []
    this.#queue = this.#queue.filter((waiting) => {
      const pacing = this.#pacingOf(waiting.site)
      if (this.#active >= global || pacing.active >= perHost) return true
      if (pacing.next > now) {
        soonest = Math.min(soonest, pacing.next)
        return true
      }
      this.#active++
      pacing.active++
      pacing.next = now + intervalMs
      begun.push(waiting)
      return false
    })
    if (soonest < Infinity) this.#timer = setTimeout(() => this.#pump(), Math.ceil(soonest - now)).unref()
    const isWanted = (site: string) => this.#queue.some((waiting) => waiting.site === site)
    for (const [site, { active, next }] of this.#sites)
      if (!active && next <= now && !isWanted(site)) this.#sites.delete(site)
    for (const waiting of begun) waiting.begin()
  }
}

const websiteKey = (host: string): string => host.toLowerCase().replace(/^www\./, '')

/** For every page that is asked for, by this program or by its hidden browser. */
export const publicWebLimiter = new AcquisitionLimiter()
