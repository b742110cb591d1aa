import { UNSENT_KEYS } from '../../shared/assistant/unsent-keys.ts'
import { dropUnsaved, keepUnsaved, readUnsaved } from '../shell/index.ts'

/** The keys of what a conversation has not sent yet. */
export const unsentTextKey = (sessionId: string) => `${UNSENT_KEYS.text}${sessionId}`
export const unsentImagesKey = (sessionId: string) => `${UNSENT_KEYS.images}${sessionId}`
const unsentAnswersKey = (sessionId: string) => `${UNSENT_KEYS.answers}${sessionId}`

/** For a conversation that is deleted. */
export function forgetUnsent(sessionId: string): void {
  for (const keyOf of [unsentTextKey, unsentImagesKey, unsentAnswersKey]) dropUnsaved(keyOf(sessionId))
}

/** What belongs to questions that were never answered goes when newer ones have come. */
const MAX_KEPT = 20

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
  const entries = value === undefined ? others : [...others, [question, value]].slice(-MAX_KEPT)
  if (entries.length) keepUnsaved(unsentAnswersKey(sessionId), entries)
  else dropUnsaved(unsentAnswersKey(sessionId))
}

const entriesOf = (sessionId: string) =>
  (readUnsaved(unsentAnswersKey(sessionId))?.value ?? []) as [string, unknown][]
