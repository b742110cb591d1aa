import { useCallback, useRef, useState } from 'react'
import type { RunDecisionOutcome } from '../../../../shared/assistant/index.ts'
import { errorCodeOf } from './error-code.ts'

export interface Sending {
  /** From the author's click until the run's journal says what became of it. */
  isSending: (interactionId: string) => boolean
  hasFailed: (interactionId: string) => boolean
  /** Asks once for each decision, however often the author clicks. Answers whether the question is settled by now. */
  send: (interactionId: string, request: () => Promise<RunDecisionOutcome>) => Promise<boolean>
}

/** Decisions on their way. Which one counts is told by the run's journal alone, in this window as in the others. */
export function useSending(): Sending {
  const [states, setStates] = useState<ReadonlyMap<string, 'sending' | 'failed'>>(new Map())
  const underway = useRef(new Set<string>())
  const send = useCallback(async (interactionId: string, request: () => Promise<RunDecisionOutcome>) => {
    if (underway.current.has(interactionId)) return false
    underway.current.add(interactionId)
    const mark = (state: 'sending' | 'failed') =>
      setStates((known) => new Map(known).set(interactionId, state))
    mark('sending')
    try {
      const { outcome } = await request()
      // The run has ended before. Whoever goes on may be asked the same, and then has their words still.
      return outcome !== 'run_terminal'
    } catch (error) {
      // Another window was first; the card is about to show what was decided there.
      if (errorCodeOf(error) === 'CONFLICT') return true
      underway.current.delete(interactionId)
      mark('failed')
      return false
    }
  }, [])
  return {
    isSending: (interactionId) => states.get(interactionId) === 'sending',
    hasFailed: (interactionId) => states.get(interactionId) === 'failed',
    send,
  }
}
