import { isDeepStrictEqual } from 'node:util'
import type { GatewayModelCatalog } from './catalog.ts'

/** How long a catalogue is good without asking again: pages ask for it whenever the author comes back to them. */
const FRESH_MS = 30_000

interface CatalogSources {
  /** What was kept of an earlier start. */
  read(): Promise<GatewayModelCatalog | null>
  write(catalog: GatewayModelCatalog): Promise<void>
  fetch(): Promise<GatewayModelCatalog>
  /** What was known no longer holds. */
  onChanged?: () => void
  now?: () => number
}

interface GatewayCatalogCache {
  /** Never waits: a model is chosen from what is known. */
  get(): GatewayModelCatalog | null
  /** Reads what was kept, once for each account. */
  init(): Promise<void>
  /** Nobody is signed in: there is no catalogue, not even a kept one. */
  clear(): void
  /** Another account follows, which may have kept one. */
  reset(): void
  /** Asks the backend, unless it was asked just now. Answers what is known when it can't be reached. */
  refresh(isForced?: boolean): Promise<GatewayModelCatalog>
}

/**
 * The catalogue of one account after the other. Each change of account begins a new generation, and what was asked for
 * an earlier one is thrown away when it arrives.
 */
export function createGatewayCatalogCache(sources: CatalogSources): GatewayCatalogCache {
  const { now = Date.now, onChanged = () => {} } = sources
  let catalog: GatewayModelCatalog | null = null
  let loading: Promise<void> | undefined
  let generation = 0
  let askedAt = Number.NEGATIVE_INFINITY
  let refreshing: Promise<GatewayModelCatalog> | undefined
  /** Files are written one after another, so that an older catalogue never takes the place of a newer one. */
  let written: Promise<void> = Promise.resolve()

  function invalidate(): void {
    generation++
    refreshing = undefined
    askedAt = Number.NEGATIVE_INFINITY
  }

  function assertCurrent(asked: number): void {
    if (asked !== generation) throw new Error('Model catalog session changed.')
  }

  async function load(): Promise<void> {
    const asked = generation
    const kept = await sources.read()
    if (asked === generation) catalog ??= kept
  }
  const init = () => (loading ??= load())

  function keep(fresh: GatewayModelCatalog, asked: number): Promise<void> {
    const write = async () => {
      if (asked === generation) await sources.write(fresh)
    }
    written = written.then(write, write)
    return written
  }

  async function ask(asked: number): Promise<GatewayModelCatalog> {
    try {
      const fresh = await sources.fetch()
      assertCurrent(asked)
      loading ??= Promise.resolve()
      // Whoever holds the old one sees by it that nothing has changed.
      if (catalog && isDeepStrictEqual(catalog, fresh)) return catalog
      catalog = fresh
      onChanged()
      await keep(fresh, asked)
    } catch (error) {
      assertCurrent(asked)
      await init()
      if (!catalog) throw error
    }
    assertCurrent(asked)
    return catalog
  }

  return {
    get: () => catalog,
    init,
    clear() {
      invalidate()
      loading = Promise.resolve()
      if (!catalog) return
      catalog = null
      onChanged()
    },
    reset() {
      invalidate()
      catalog = null
      loading = undefined
    },
    refresh(isForced = false) {
      if (isForced) invalidate()
      if (refreshing) return refreshing
      if (catalog && now() - askedAt < FRESH_MS) return Promise.resolve(catalog)
      askedAt = now()
      const asked = generation
      refreshing = ask(asked).finally(() => {
        if (asked === generation) refreshing = undefined
      })
      return refreshing
    },
  }
}
