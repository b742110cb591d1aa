import { parsedJson } from '../../../shared/json.ts'
import type { UnsavedText } from '../../../shared/requests/index.ts'
import { accountStorage, captureAccountStorage } from '../account/account-storage.ts'
import { registerEditorSave } from '../account/editor-saves.ts'
import { quillVane } from '../quill-vane.ts'
import { keyOf, placeBeside } from './places.ts'
import { holdUnsaved, isWrittenElsewhere, watchOtherWindows } from './written-elsewhere.ts'

// What an author has written and neither saved nor given up, by the key of its field or form. The storage of the page has it
// at once. The browser writes that down when it likes, so the main process has it within a second as well. When a page
// begins, the newer one of both holds.

/** How often what somebody types is handed over. */
const HAND_OVER_MS = 1000
const RETRY_MS = 10_000

/** Without a text: it was saved or given up. */
type Kept = Pick<UnsavedText, 'keptAt' | 'json'>

/** What the main process doesn't have yet. */
const waiting = new Map<string, UnsavedText>()
/** For what the storage of the page has no room. */
const homeless = new Map<string, Kept>()
let timer: ReturnType<typeof setTimeout> | undefined
let underway: Promise<unknown> = Promise.resolve()
let latest = 0

/** The latest of what was left under `key`. Undefined where there is nothing unsaved, or other windows show it to their author. */
export function readUnsaved(key: string): { value: unknown; keptAt: number } | undefined {
  const [latest] = placesOf(key).filter(isLeft)
  return latest === undefined ? undefined : readPlace(latest)
}

/** The keys that begin like this and have something unsaved. */
export const unsavedKeys = (prefix: string): string[] => [
  ...new Set(allPlaces().flatMap((place) => (place.startsWith(prefix) && isLeft(place) ? keyOf(place) : []))),
]

/** `value` is anything that JSON can say. It is kept until the next one takes its place, or `dropUnsaved`. */
export const keepUnsaved = (key: string, value: unknown): void => keep(key, JSON.stringify(value))

/** It was saved or sent, or its author has given it up, whichever window has written it. */
export function dropUnsaved(key: string): void {
  for (const place of placesOf(key)) keep(place, null)
}

/** What one field or form keeps under a key, under which other windows may write as well. */
export interface OwnUnsaved {
  /** The latest words that were left there, which are its own from now on. */
  read: () => ReturnType<typeof readUnsaved>
  /** What else is kept there, the latest first, also while another window is writing it. */
  readOthers: () => unknown[]
  keep: (value: unknown) => void
  drop: () => void
  /** As long as it shows its words, no other takes them for a rest. The result takes that back. */
  hold: () => () => void
}

/** Words never take the place of others that they have not begun with: those of two windows stand side by side. */
export function ownUnsaved(key: string): OwnUnsaved {
  let place = key
  let ownAt = 0
  let letGo: (() => void) | undefined
  const isTaken = () => {
    const { keptAt, json } = keptOf(place)
    return json !== null && keptAt !== ownAt
  }
  return {
    read() {
      const [latest] = placesOf(key).filter(isLeft)
      if (latest === undefined) return undefined
      place = latest
      ownAt = keptOf(place).keptAt
      return readPlace(place)
    },
    readOthers: () =>
      placesOf(key)
        .filter((other) => other !== place || isTaken())
        .map((other) => readPlace(other).value),
    keep(value) {
      if (isTaken()) {
        place = placeBeside(key)
        letGo?.()
        letGo &&= holdUnsaved(place)
      }
      keepUnsaved(place, value)
      ownAt = keptOf(place).keptAt
    },
    drop() {
      if (keptOf(place).json !== null && !isTaken()) keep(place, null)
    },
    hold() {
      letGo = holdUnsaved(place)
      return () => {
        letGo?.()
        letGo = undefined
      }
    },
  }
}

const allPlaces = (): string[] => [...new Set([...accountStorage.keys(), ...homeless.keys()])]

/** Where something is kept under `key`, the latest first. */
const placesOf = (key: string): string[] =>
  allPlaces()
    .filter((place) => place.startsWith(key) && keyOf(place) === key && keptOf(place).json !== null)
    .toSorted((one, other) => keptOf(other).keptAt - keptOf(one).keptAt)

const isLeft = (place: string): boolean => keptOf(place).json !== null && !isWrittenElsewhere(place)

function readPlace(place: string): { value: unknown; keptAt: number } {
  const { json, keptAt } = keptOf(place)
  return { value: parsedJson(json ?? ''), keptAt }
}

function keep(key: string, json: string | null): void {
  // Signed out, there is nobody whose text it could be.
  if (captureAccountStorage().owner === null) return
  latest = Math.max(Date.now(), latest + 1, keptOf(key).keptAt + 1)
  const kept = { keptAt: latest, json }
  store(key, kept)
  handOverSoon({ key, ...kept })
  // What comes next may be a crash, and then it would be offered again.
  if (json === null) void handOverUnsaved()
}

function handOverSoon(text: UnsavedText, delay = HAND_OVER_MS): void {
  waiting.set(text.key, text)
  timer ??= setTimeout(() => void handOverUnsaved(), delay)
}

/** At once, for what must be on the disk before anything else that is asked for. Never rejects: a text that can't be handed over waits, and holds nobody up. */
export async function handOverUnsaved(): Promise<void> {
  clearTimeout(timer)
  timer = undefined
  const texts = [...waiting.values()]
  waiting.clear()
  if (texts.length > 0) underway = Promise.all([underway, send(texts)])
  await underway
}

async function send(texts: UnsavedText[]): Promise<void> {
  try {
    await quillVane.keepUnsavedTexts({ texts })
  } catch (error) {
    console.error('[unsaved-texts] the main process could not keep what was written', error)
    for (const text of texts) if (!waiting.has(text.key)) handOverSoon(text, RETRY_MS)
  }
}

/** Takes over what earlier pages could not leave in their storage. Until it resolves, they may seem to have left nothing. */
export async function recallUnsaved(): Promise<void> {
  if (captureAccountStorage().owner === null) return
  try {
    const [onDisk] = await Promise.all([quillVane.listUnsavedTexts(), watchOtherWindows()])
    for (const text of onDisk) meetOnDisk(text)
    // What was typed just before a page ended may not have got there.
    const arrived = new Set(onDisk.map(({ key }) => key))
    for (const key of accountStorage.keys())
      if (!arrived.has(key) && KEPT.test(accountStorage.getItem(key) ?? ''))
        handOverSoon({ key, ...keptOf(key) })
  } catch (error) {
    console.error('[unsaved-texts] only the storage of the page is known', error)
  }
}

function meetOnDisk(text: UnsavedText): void {
  const { key } = text
  const mine = keptOf(key)
  latest = Math.max(latest, text.keptAt)
  if (mine.keptAt > text.keptAt) handOverSoon({ key, ...mine })
  else if (text.json !== null) store(key, text)
  // On the disk it stays known for long that it has ended.
  else accountStorage.removeItem(key)
}

/** Hands over what is left whenever this page may end. The result takes that back. */
export function keepUnsavedToTheEnd(): () => void {
  const handOver = () => void handOverUnsaved()
  const unregister = registerEditorSave(handOverUnsaved)
  window.addEventListener('pagehide', handOver)
  return () => {
    unregister()
    window.removeEventListener('pagehide', handOver)
  }
}

function keptOf(key: string): Kept {
  const item = accountStorage.getItem(key)
  return homeless.get(key) ?? (item === null ? { keptAt: 0, json: null } : readItem(item))
}

/** Other things lie in the same storage. */
const KEPT = /^\d{13} /

/** The time, and behind a blank the text. Earlier versions have left texts without a time. */
function readItem(item: string): Kept {
  const [time] = /^\d+(?= |$)/.exec(item) ?? []
  if (time === undefined)
    return { keptAt: 0, json: parsedJson(item) === undefined ? JSON.stringify(item) : item }
  return { keptAt: Number(time), json: item.slice(time.length + 1) || null }
}

function store(key: string, kept: Kept): void {
  homeless.delete(key)
  try {
    accountStorage.setItem(key, kept.json === null ? String(kept.keptAt) : `${kept.keptAt} ${kept.json}`)
  } catch (error) {
    console.error('[unsaved-texts] the storage of the page is full', error)
    accountStorage.removeItem(key)
    homeless.set(key, kept)
  }
}
