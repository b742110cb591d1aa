import { UNSENT_KEYS } from '../../shared/assistant/unsent-keys.ts'
import { MAX_OWN_WORDS } from '../../shared/research/notices.ts'
import { dropUnsaved, keepUnsaved, ownUnsaved, type OwnUnsaved, readUnsaved } from '../shell/index.ts'

/** The keys of what a conversation has not sent yet. */
export const unsentTextKey = (sessionId: string) => `${UNSENT_KEYS.text}${sessionId}`
export const unsentImagesKey = (sessionId: string) => `${UNSENT_KEYS.images}${sessionId}`
const unsentAnswersKey = (sessionId: string) => `${UNSENT_KEYS.answers}${sessionId}`

const owns = new Map<string, OwnUnsaved>()

/** What this window keeps under one of these keys, beside the words that others have for the same conversation. */
export function ownUnsent(key: string): OwnUnsaved {
  const own = owns.get(key) ?? ownUnsaved(key)
  owns.set(key, own)
  return own
}

/** Conversations in which a book was taken apart since this page began. */
const withBook = new Set<string>()
export const noteBook = (sessionId: string) => void withBook.add(sessionId)
export const hasBook = (sessionId: string): boolean => withBook.has(sessionId)

/** No disk has a passage of such a book, and this long it may be one: only the page knows these words. */
export const mayBePassage = (words: string): boolean => words.length > MAX_OWN_WORDS

/** For a conversation that is deleted. */
export function forgetUnsent(sessionId: string): void {
  passages.delete(sessionId)
  for (const keyOf of [unsentTextKey, unsentImagesKey, unsentAnswersKey]) dropUnsaved(keyOf(sessionId))
}

/** What belongs to questions that were never answered goes when newer ones have come. */
const MAX_KEPT = 20

type Entry = [question: string, value: unknown]
/** By conversation, what may not be stored. The rest is, where other windows add to it. */
const passages = new Map<string, Entry[]>()

/**
 * What the author has typed or chosen in a conversation, but not in its message field: in a card, by its question, or in
 * the place of a message, by its id. A question that is asked again after a restart has the same words, but another id.
 */
export function readUnsent<Value>(sessionId: string, question: string): Value | undefined {
  return entriesOf(sessionId).find(([key]) => key === question)?.[1] as Value | undefined
}

/** Undefined: nothing is left to keep. */
export function keepUnsent(sessionId: string, question: string, value: unknown): void {
  const others = entriesOf(sessionId).filter(([key]) => key !== question)
  const entries = value === undefined ? others : [...others, [question, value] as Entry].slice(-MAX_KEPT)
  const isPassage = ([, kept]: Entry) => hasBook(sessionId) && mayBePassage(JSON.stringify(kept))
  const storable = entries.filter((entry) => !isPassage(entry))
  passages.set(sessionId, entries.filter(isPassage))
  if (storable.length) keepUnsaved(unsentAnswersKey(sessionId), storable)
  else dropUnsaved(unsentAnswersKey(sessionId))
}

const entriesOf = (sessionId: string) => [
  ...((readUnsaved(unsentAnswersKey(sessionId))?.value ?? []) as Entry[]),
  ...(passages.get(sessionId) ?? []),
]
