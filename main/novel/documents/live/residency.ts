import { type Env, SerialQueue, systemEnv } from '../../../runtime/index.ts'
import {
  DEFAULT_EVICTION_TTL_MS,
  DOCUMENT_ALLOWANCE_BYTES,
  MAX_IDLE_DOCUMENTS,
  MAX_IDLE_ENCODED_BYTES,
} from '../limits.ts'
import type { LiveChapterDocument } from './live-document.ts'

/** Who keeps a chapter in memory: an operation for as long as it runs, an editor for as long as it is open. */
export type Lease =
  | { kind: 'operation'; token: string }
  | { kind: 'connection'; token: string; windowId?: string }

export type TimerHandle = unknown

export interface Timers {
  set(callback: () => void, ms: number): TimerHandle
  clear(handle: TimerHandle): void
}

/** None of these keeps the process alive. */
const systemTimers: Timers = {
  set: (callback, ms) => setTimeout(callback, ms).unref(),
  clear: (handle) => clearTimeout(handle as NodeJS.Timeout),
}

export interface ResidencyOptions {
  loadLiveDoc: (chapterId: string) => Promise<LiveChapterDocument>
  evictionTtlMs?: number
  timers?: Timers
  maxIdleDocuments?: number
  maxIdleEncodedBytes?: number
  env?: Env
}

interface Entry {
  load: Promise<LiveChapterDocument>
  /** None until the load has succeeded. */
  live?: LiveChapterDocument
  readonly queue: SerialQueue
  readonly leases: Map<string, Lease>
  /** Moves on with every lease request, so that an eviction planned before it does nothing. */
  generation: number
  evictionTimer?: TimerHandle
  /** Holds updates that the stored text does not show yet. */
  dirty: boolean
  lastUsed: number
}

const DISPOSED = 'CHAPTER_SERVICE_DISPOSED'

/**
 * Keeps one document per chapter in memory, for as long as anyone uses it and a little longer. All work on
 * a document runs on its chapter's queue, one task at a time.
 */
export abstract class ChapterDocumentResidency {
  readonly #entries = new Map<string, Entry>()
  readonly #loadLiveDoc: (chapterId: string) => Promise<LiveChapterDocument>
  readonly #evictionTtlMs: number
  readonly #maxIdleDocuments: number
  readonly #maxIdleEncodedBytes: number
  protected readonly timers: Timers
  protected readonly env: Env
  #isDisposed = false
  #trimRequested = false
  #trim: Promise<void> | undefined

  constructor(options: ResidencyOptions) {
    this.#loadLiveDoc = options.loadLiveDoc
    this.#evictionTtlMs = options.evictionTtlMs ?? DEFAULT_EVICTION_TTL_MS
    this.#maxIdleDocuments = Math.max(0, options.maxIdleDocuments ?? MAX_IDLE_DOCUMENTS)
    this.#maxIdleEncodedBytes = Math.max(0, options.maxIdleEncodedBytes ?? MAX_IDLE_ENCODED_BYTES)
    this.timers = options.timers ?? systemTimers
    this.env = options.env ?? systemEnv
  }

  /** Stores what a document holds before it leaves memory. Never fails: whatever was not stored is in the journal. */
  protected abstract onBeforeEvict(chapterId: string): Promise<void>
  protected abstract onBeforeIdleEvict(chapterId: string): Promise<void>
  protected abstract onConnectionReleased(chapterId: string): void
  protected abstract onDiscarded(chapterId: string): void

  /** Brings a chapter into memory and keeps it there until the token is released. */
  async acquire(
    chapterId: string,
    lease: Lease,
  ): Promise<{ chapterId: string; live: LiveChapterDocument; token: string }> {
    if (this.#isDisposed) throw new Error(DISPOSED)
    const entry = this.#entries.get(chapterId) ?? this.#startLoading(chapterId)
    this.#cancelEviction(entry)
    entry.generation += 1
    if (lease.kind === 'connection') replaceConnectionOfWindow(entry, lease)
    entry.leases.set(lease.token, lease)
    const live = await entry.load
    entry.lastUsed = this.env.now()
    return { chapterId, live, token: lease.token }
  }

  /** Gives a lease back. Doing so twice, or with a token that is none, does nothing. */
  release(chapterId: string, token: string): void {
    const entry = this.#entries.get(chapterId)
    const lease = entry?.leases.get(token)
    if (!entry || !lease) return
    entry.leases.delete(token)
    if (lease.kind === 'connection') this.onConnectionReleased(chapterId)
    if (entry.leases.size > 0) return
    entry.lastUsed = this.env.now()
    this.#scheduleEviction(chapterId, entry)
    this.trimIdleCache().catch(() => {})
  }

  isResident(chapterId: string): boolean {
    return this.#entries.has(chapterId)
  }

  leaseTokens(chapterId: string): string[] {
    return [...(this.#entries.get(chapterId)?.leases.keys() ?? [])]
  }

  hasConnectionLease(chapterId: string, token: string): boolean {
    return this.#entries.get(chapterId)?.leases.get(token)?.kind === 'connection'
  }

  getCacheStats() {
    const idle = { documents: 0, bytes: 0 }
    const active = { documents: 0, bytes: 0 }
    for (const { leases, live } of this.#entries.values()) {
      const group = leases.size === 0 ? idle : active
      group.documents += 1
      group.bytes += live ? live.encodedBytes + DOCUMENT_ALLOWANCE_BYTES : 0
    }
    return {
      idleDocuments: idle.documents,
      idleEncodedBytes: idle.bytes,
      activeDocuments: active.documents,
      activeEncodedBytes: active.bytes,
      maxIdleDocuments: this.#maxIdleDocuments,
      maxIdleEncodedBytes: this.#maxIdleEncodedBytes,
    }
  }

  /** Sends idle documents away, the longest unused first, until the rest fits into its bounds. */
  trimIdleCache(): Promise<void> {
    this.#trimRequested = true
    this.#trim ??= this.#runTrim().finally(() => {
      this.#trim = undefined
    })
    return this.#trim
  }

  async #runTrim(): Promise<void> {
    while (this.#trimRequested) {
      this.#trimRequested = false
      const idle = [...this.#entries]
        .filter(([, entry]) => entry.leases.size === 0)
        .sort(([, one], [, other]) => one.lastUsed - other.lastUsed)
      for (const [chapterId, entry] of idle) {
        const { idleDocuments, idleEncodedBytes } = this.getCacheStats()
        if (idleDocuments <= this.#maxIdleDocuments && idleEncodedBytes <= this.#maxIdleEncodedBytes) break
        await this.#evict(chapterId, entry.generation)
      }
    }
  }

  /** The chapter is no more: drops its document and everyone's lease, and writes nothing. */
  discardChapter(chapterId: string): void {
    const entry = this.#entries.get(chapterId)
    if (!entry) return
    this.#entries.delete(chapterId)
    this.#cancelEviction(entry)
    this.onDiscarded(chapterId)
    entry.leases.clear()
    entry.dirty = false
    entry.live?.doc.destroy()
  }

  dispose(): void {
    this.#isDisposed = true
    for (const chapterId of this.#entries.keys()) this.discardChapter(chapterId)
    this.#trimRequested = false
  }

  /**
   * Runs a task on the chapter's document, after every task given before it. The caller holds a lease. A
   * task that waits for another one of the same chapter waits for ever.
   */
  runOnQueue<T>(chapterId: string, task: (live: LiveChapterDocument) => T | Promise<T>): Promise<T> {
    const entry = this.#entries.get(chapterId)
    if (!entry) return Promise.reject(new Error(`No live doc for chapter: ${chapterId}`))
    return entry.queue.run(async () => {
      const live = entry.live ?? (await entry.load)
      if (this.#entries.get(chapterId) !== entry) throw new Error(DISPOSED)
      return await task(live)
    })
  }

  /** Builds the document anew from what is stored, when the one in memory can no longer be trusted. */
  async reloadLiveDoc(chapterId: string): Promise<void> {
    const entry = this.#entries.get(chapterId)
    if (!entry?.live) return
    const fresh = await this.#loadLiveDoc(chapterId)
    if (this.#entries.get(chapterId) !== entry) {
      fresh.doc.destroy()
      throw new Error(DISPOSED)
    }
    const old = entry.live
    fresh.takeAwaited(old)
    entry.live = fresh
    entry.load = Promise.resolve(fresh)
    old.doc.destroy()
  }

  protected liveDocument(chapterId: string): LiveChapterDocument | undefined {
    return this.#entries.get(chapterId)?.live
  }

  protected dirtyChapterIds(): string[] {
    return [...this.#entries].filter(([, { dirty }]) => dirty).map(([chapterId]) => chapterId)
  }

  protected isDirty(chapterId: string): boolean {
    return this.#entries.get(chapterId)?.dirty === true
  }

  markDirty(chapterId: string): void {
    const entry = this.#entries.get(chapterId)
    if (entry) entry.dirty = true
  }

  clearDirty(chapterId: string): void {
    const entry = this.#entries.get(chapterId)
    if (entry) entry.dirty = false
  }

  /** The entry stands before anything is awaited, so that everyone who asks meanwhile shares the one load. */
  #startLoading(chapterId: string): Entry {
    const entry: Entry = {
      load: this.#loadLiveDoc(chapterId).then(
        (live) => {
          if (this.#isDisposed || this.#entries.get(chapterId) !== entry) {
            live.doc.destroy()
            throw new Error(DISPOSED)
          }
          entry.live = live
          // Whoever wrote last may have had no time left to store the text.
          entry.dirty = live.isAheadOfStore
          return live
        },
        (error: unknown) => {
          if (this.#entries.get(chapterId) === entry) this.#entries.delete(chapterId)
          throw error
        },
      ),
      queue: new SerialQueue(),
      leases: new Map(),
      generation: 0,
      dirty: false,
      lastUsed: this.env.now(),
    }
    this.#entries.set(chapterId, entry)
    return entry
  }

  #cancelEviction(entry: Entry): void {
    if (entry.evictionTimer !== undefined) this.timers.clear(entry.evictionTimer)
    entry.evictionTimer = undefined
  }

  #scheduleEviction(chapterId: string, entry: Entry): void {
    this.#cancelEviction(entry)
    const { generation } = entry
    entry.evictionTimer = this.timers.set(() => {
      this.#evict(chapterId, generation).catch(() => {})
    }, this.#evictionTtlMs)
  }

  /** Takes no lease itself: that would move the generation on and so call itself off. */
  async #evict(chapterId: string, generation: number): Promise<void> {
    const unused = () => {
      const entry = this.#entries.get(chapterId)
      return entry?.leases.size === 0 && entry.generation === generation ? entry : undefined
    }
    const entry = unused()
    if (!entry) return
    if (entry.dirty) await this.onBeforeEvict(chapterId)
    await this.onBeforeIdleEvict(chapterId)
    if (unused() !== entry) return
    this.discardChapter(chapterId)
  }
}

/** A window edits a chapter in one place; its earlier connection ends without a word. */
function replaceConnectionOfWindow(entry: Entry, { windowId }: { windowId?: string }): void {
  if (windowId === undefined) return
  for (const [token, lease] of entry.leases) {
    if (lease.kind === 'connection' && lease.windowId === windowId) entry.leases.delete(token)
  }
}
