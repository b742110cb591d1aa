import type { RunIdentity } from '../../../../shared/assistant/index.ts'
import { keepUnsent, readUnsent } from '../decisions/index.ts'

/** Why the author is about to say no to a change, by the change's interaction. */
interface Reason {
  runId: string
  interactionId: string
  words: string
}

const KEY = 'reasons'
const reasonsOf = (sessionId: string) => readUnsent<Reason[]>(sessionId, KEY) ?? []

/** What is proposed again after an interruption has another id in another run: there the latest words are at hand. */
export function readReason(
  { sessionId, runId }: RunIdentity,
  interactionId: string,
): { words: string; isOwn: boolean } {
  const reasons = reasonsOf(sessionId)
  const own = reasons.find((reason) => reason.interactionId === interactionId)
  const found = own ?? reasons.findLast((reason) => reason.runId !== runId)
  return { words: found?.words ?? '', isOwn: own !== undefined }
}

/** Empty once the change is decided. Words of earlier runs have been offered by then. */
export function keepReason({ sessionId, runId }: RunIdentity, interactionId: string, words: string): void {
  const others = reasonsOf(sessionId).filter(
    (reason) => reason.runId === runId && reason.interactionId !== interactionId,
  )
  const reasons = words ? [...others, { runId, interactionId, words }] : others
  keepUnsent(sessionId, KEY, reasons.length > 0 ? reasons : undefined)
}
