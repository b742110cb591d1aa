import { useCallback, useLayoutEffect, useSyncExternalStore } from 'react'
import type { DataKind } from '../../../shared/requests/index.ts'
import { tellPageFault } from '../errors/describe-error.ts'
import { quillVane } from '../quill-vane.ts'

/** A subscription of the bridge that says: what you know may be old. */
export type ChangeSignal = (listener: () => void) => () => void

export interface Read<Value> {
  /** The last answer, also while a newer one is on its way. */
  value: Value | undefined
  /** The failure of the latest attempt; the last answer stays beside it. */
  error: unknown
  isLoading: boolean
  /** Resolves when the answer holds all that was written before. After a write nobody else has to ask for it. */
  refresh: () => Promise<void>
  /** Puts what a write has answered into the last answer, until the news of that write bring the next one. */
  patch: (change: (value: Value) => Value) => void
}

interface Entry {
  state: { value: unknown; error: unknown; isLoading: boolean }
  listeners: Set<() => void>
  latest: number
  /** The load that was asked for just now: whoever asks in the same moment shares it. */
  shared?: Promise<void>
  /** Settles with the load that was begun last. */
  loading?: Promise<void>
  /** Begins when that one is done. */
  next?: Promise<void>
  /** Runs while nobody reads. */
  forgetting?: ReturnType<typeof setTimeout>
}

/** Whoever comes back within this time sees the last answer at once; a long day must not keep all of them. */
const KEEP_UNREAD_MS = 5 * 60_000

const EMPTY = { value: undefined, error: undefined, isLoading: false }
/** An account switch loads a new page, and so empties it. */
const entries = new Map<string, Entry>()

function entryOf(key: string): Entry {
  let entry = entries.get(key)
  if (!entry) entries.set(key, (entry = { state: EMPTY, listeners: new Set(), latest: 0 }))
  return entry
}

function readEntry(key: string, listener: () => void): () => void {
  const entry = entryOf(key)
  clearTimeout(entry.forgetting)
  entry.listeners.add(listener)
  return () => {
    entry.listeners.delete(listener)
    if (entry.listeners.size === 0) entry.forgetting = setTimeout(() => entries.delete(key), KEEP_UNREAD_MS)
  }
}

function change(entry: Entry, part: Partial<Entry['state']>): void {
  entry.state = { ...entry.state, ...part }
  for (const listener of entry.listeners) listener()
}

/** Fetches the answer anew for all readers of `key`. */
export function loadRead(key: string, fetchValue: () => Promise<unknown>): Promise<void> {
  const entry = entryOf(key)
  queueMicrotask(() => delete entry.shared)
  return (entry.shared ??= entry.loading = loadNow(entry, fetchValue))
}

/**
 * What is on its way may have been read before the news, so another answer follows it. News that come in a row, as
 * the assistant's do, share that one.
 */
function followNews(key: string, fetchValue: () => Promise<unknown>): void {
  const entry = entryOf(key)
  // The other readers hear the same news in the same moment.
  if (entry.shared || !entry.state.isLoading) return void loadRead(key, fetchValue)
  entry.next ??= entry.loading?.then(() => {
    delete entry.next
    return loadRead(key, fetchValue)
  })
}

/** The news of a write come before its answer: whoever has that one finds the answer with it on its way. */
function loadUnlessFollowing(key: string, fetchValue: () => Promise<unknown>): Promise<void> {
  const { state, next, loading } = entryOf(key)
  return (state.isLoading && (next ?? loading)) || loadRead(key, fetchValue)
}

async function loadNow(entry: Entry, fetchValue: () => Promise<unknown>): Promise<void> {
  const call = ++entry.latest
  change(entry, { isLoading: true })
  try {
    const answer = await fetchValue()
    const value = unlessSame(entry.state.value, answer)
    if (call === entry.latest) change(entry, { value, error: undefined, isLoading: false })
    // A newer answer is on its way, but until then this one is better than none.
    else if (entry.state.value === undefined) change(entry, { value })
  } catch (error) {
    tellPageFault('a read', error)
    if (call === entry.latest) change(entry, { error, isLoading: false })
  }
}

/** The same answer again stays the same object, so that nobody has to draw it anew. */
function unlessSame(known: unknown, answer: unknown): unknown {
  if (known === undefined) return answer
  return JSON.stringify(known) === JSON.stringify(answer) ? known : answer
}

interface Shown {
  /** What the answer is made of: it is read again when any of that was written, by whomever. */
  shows?: readonly DataKind[]
  /** The novel that `shows` is about; any of them if none is named. */
  projectId?: string | undefined
}

/** Calls the listener whenever any of that was written. */
const listenToWrites = ({ shows = [], projectId }: Shown, listener: () => void): (() => void) =>
  quillVane.onDataChanged(({ kinds, projectId: changed }) => {
    const isOfNovel = projectId === undefined || changed === null || changed === projectId
    if (isOfNovel && kinds.some((kind) => shows.includes(kind))) listener()
  })

/** Long enough for a view whose code is still on its way. */
const KEEP_AHEAD_MS = 1000

/** Asks before the first reader is there, who then takes this answer unless it has grown old meanwhile. */
export function loadAhead(key: string, fetchValue: () => Promise<unknown>, shown: Shown): void {
  const entry = entryOf(key)
  entry.shared = entry.loading = loadNow(entry, fetchValue)
  const forget = () => {
    delete entry.shared
    clearTimeout(timer)
    stop()
  }
  const timer = setTimeout(forget, KEEP_AHEAD_MS)
  const stop = listenToWrites(shown, forget)
}

interface ReadOptions extends Shown {
  /** What else makes the answer old. */
  refetchOn?: readonly ChangeSignal[]
  isEnabled?: boolean
}

/**
 * An answer of the main process, shared by everyone who names the same `key`: the last one at once, a fresh
 * one behind it, and again whenever it has grown old. `key` must say all that `fetchValue` depends on.
 */
export function useRead<Value>(
  key: string,
  fetchValue: () => Promise<Value>,
  { shows = [], projectId, refetchOn = NO_SIGNALS, isEnabled = true }: ReadOptions = {},
): Read<Value> {
  const subscribe = useCallback((listener: () => void) => readEntry(key, listener), [key])
  const state = useSyncExternalStore(subscribe, () => entryOf(key).state)
  // The key stands for the function, which is a new one at every rendering.
  // oxlint-disable-next-line react-hooks/exhaustive-deps
  const load = useCallback(() => loadRead(key, fetchValue), [key])

  const patch = useCallback(
    (patchValue: (value: Value) => Value) => {
      const entry = entryOf(key)
      const { value } = entry.state
      if (value !== undefined) change(entry, { value: patchValue(value as Value) })
      // What is on its way was read before the write, and the next one after it.
      if (entry.next) entry.latest++
    },
    [key],
  )

  // Before the first picture: the answer is on its way while the browser still draws.
  useLayoutEffect(() => {
    if (!isEnabled) return
    void load()
    const stops = refetchOn.map((signal) => signal(() => void load()))
    return () => {
      for (const stop of stops) stop()
    }
  }, [load, refetchOn, isEnabled])

  const shownKinds = shows.join()
  useLayoutEffect(() => {
    if (!isEnabled || !shownKinds) return
    return listenToWrites({ shows, projectId }, () => followNews(key, fetchValue))
    // As above.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [key, shownKinds, projectId, isEnabled])

  const refresh = useCallback(
    () => (shownKinds ? loadUnlessFollowing(key, fetchValue) : load()),
    // As above.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
    [load, shownKinds],
  )

  return { ...(state as Omit<Read<Value>, 'refresh' | 'patch'>), refresh, patch }
}

const NO_SIGNALS: readonly ChangeSignal[] = []
