// What somebody is typing lies in the storage that all windows share. Only a lock tells it from what a crash has left: the
// browser lets go of it together with the page that holds it.

import { keyOf } from './places.ts'

const PREFIX = 'quillVane_unsaved:'
const ID_LENGTH = 36
/** Never the same twice: two windows may write one text, and whoever waits for a lock may sleep when it gets that. */
const nameLock = (place: string) => `${PREFIX}${crypto.randomUUID()}${place}`
const placeOf = (lock: string) => lock.slice(PREFIX.length + ID_LENGTH)

let channel: BroadcastChannel | undefined
const otherWindows = () => (channel ??= new BroadcastChannel(PREFIX))

/** The locks of other windows, as long as they are held. */
const held = new Set<string>()

/** While this window shows the unsaved words in `place`, no other takes them for a rest. The result takes that back. */
export function holdUnsaved(place: string): () => void {
  const lock = nameLock(place)
  let release = () => {}
  const isWritten = new Promise<void>((resolve) => (release = resolve))
  void navigator.locks.request(lock, () => {
    otherWindows().postMessage(lock)
    return isWritten
  })
  return release
}

const listeners = new Set<(key: string) => void>()

/** Calls the function when another window shows no more unsaved words under `key`, be it that it has gone. The result takes that back. */
export function onLeftElsewhere(key: string, listener: () => void): () => void {
  const hear = (left: string) => {
    if (keyOf(left) === key) listener()
  }
  listeners.add(hear)
  return () => void listeners.delete(hear)
}

export const isWrittenElsewhere = (place: string): boolean =>
  [...held].some((lock) => placeOf(lock) === place)

let watching: Promise<void> | undefined

/** From when this resolves, it is known at once what other windows are writing. */
export const watchOtherWindows = (): Promise<void> => (watching ??= beginWatching())

async function beginWatching(): Promise<void> {
  otherWindows().addEventListener('message', ({ data }: MessageEvent<string>) => watch(data))
  const { held: locks = [] } = await navigator.locks.query()
  for (const { name = '' } of locks) if (name.startsWith(PREFIX)) watch(name)
}

function watch(lock: string): void {
  if (held.has(lock)) return
  held.add(lock)
  // It is granted as soon as the other window has ended its text, or has ended itself.
  void navigator.locks.request(lock, () => {
    held.delete(lock)
    for (const hear of listeners) hear(placeOf(lock))
  })
}
