import type { RunIdentity } from '../../../../shared/assistant/index.ts'
import { giveBack } from '../../composer/unsent.ts'
import { keepUnsent, readUnsent } from '../decisions/index.ts'

/** Why the author is about to say no to a change, by the change's interaction. */
interface Reason {
  runId: string
  interactionId: string
  words: string
  /** Written in the message field, where it goes back to if the assistant doesn't hear it. */
  isMessage?: boolean
}

const KEY = 'reasons'
const reasonsOf = (sessionId: string) => readUnsent<Reason[]>(sessionId, KEY) ?? []
const storeReasons = (sessionId: string, reasons: Reason[]) =>
  keepUnsent(sessionId, KEY, reasons.length > 0 ? reasons : undefined)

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

/** Words of earlier runs have been offered by then. */
const isOffered =
  ({ runId }: RunIdentity, interactionId: string) =>
  (reason: Reason): boolean =>
    reason.runId !== runId || reason.interactionId === interactionId

export function keepReason(
  run: RunIdentity,
  interactionId: string,
  words: string,
  isMessage?: boolean,
): void {
  const { sessionId, runId } = run
  const reasons = reasonsOf(sessionId)
  const isBefore = isOffered(run, interactionId)
  const wasMessage = reasons.some((reason) => isBefore(reason) && reason.isMessage)
  const kept = { runId, interactionId, words, isMessage: isMessage ?? wasMessage }
  storeReasons(sessionId, [...reasons.filter((reason) => !isBefore(reason)), ...(words ? [kept] : [])])
}

/** The change is decided, and `heard` is all that the assistant gets to know of why. */
export const endReason = (run: RunIdentity, interactionId: string, heard?: string): void =>
  end(run.sessionId, isOffered(run, interactionId), heard)

/** Nobody is asked any longer. */
export const endMessages = (sessionId: string): void => end(sessionId, ({ isMessage }) => isMessage === true)

function end(sessionId: string, isOver: (reason: Reason) => boolean, heard?: string): void {
  const reasons = reasonsOf(sessionId)
  const unheard = reasons.filter((reason) => isOver(reason) && reason.isMessage && reason.words !== heard)
  if (unheard.length > 0)
    giveBack(sessionId, [{ kind: 'text', text: unheard.map(({ words }) => words).join('\n') }])
  storeReasons(
    sessionId,
    reasons.filter((reason) => !isOver(reason)),
  )
}
