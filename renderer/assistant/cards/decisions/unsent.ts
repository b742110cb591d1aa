import { parsedList } from '../../../../shared/json.ts'
import { accountStorage } from '../../../shell/index.ts'
import { unsentAnswersKey } from '../../unsent-storage.ts'

/** What belongs to questions that were never answered goes when newer ones have come. */
const MAX_KEPT = 20

/**
 * What the author has typed or chosen in a card and not sent yet, by conversation and question. It outlives the pane and
 * the program: a question that is asked again after a restart has the same words, but another id.
 */
export function readUnsent<Value>(sessionId: string, question: string): Value | undefined {
  return entriesOf(sessionId).find(([key]) => key === question)?.[1] as Value | undefined
}

/** Undefined: nothing is left to keep. */
export function keepUnsent(sessionId: string, question: string, value: unknown): void {
  const others = entriesOf(sessionId).filter(([key]) => key !== question)
  const entries = value === undefined ? others : [...others, [question, value]].slice(-MAX_KEPT)
  if (entries.length) accountStorage.setItem(unsentAnswersKey(sessionId), JSON.stringify(entries))
  else accountStorage.removeItem(unsentAnswersKey(sessionId))
}

const entriesOf = (sessionId: string) =>
  parsedList(accountStorage.getItem(unsentAnswersKey(sessionId))) as [string, unknown][]
