// What somebody is typing lies in the storage that all windows share. Only a lock tells it from what a crash has left: the
// browser lets go of it together with the page that holds it.

const PREFIX = 'quillVane_unsaved:'
const ID_LENGTH = 36
/** Never the same twice: two windows may write one text, and whoever waits for a lock may sleep when it gets that. */
const nameLock = (key: string) => `${PREFIX}${crypto.randomUUID()}${key}`
const keyOf = (lock: string) => lock.slice(PREFIX.length + ID_LENGTH)

let channel: BroadcastChannel | undefined
const otherWindows = () => (channel ??= new BroadcastChannel(PREFIX))

/** The locks of other windows, as long as they are held. */
const held = new Set<string>()

/** While this window has unsaved words under `key`, no other takes them for a rest. The result takes that back. */
export function holdUnsaved(key: string): () => void {
  const lock = nameLock(key)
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
    if (left === key) listener()
  }
  listeners.add(hear)
  return () => void listeners.delete(hear)
}

export const isWrittenElsewhere = (key: string): boolean => [...held].some((lock) => keyOf(lock) === key)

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
    for (const hear of listeners) hear(keyOf(lock))
  })
}
