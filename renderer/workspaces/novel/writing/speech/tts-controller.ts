/*
 * Turns a prepared list of segments into speech, one segment at a time, and publishes each change
 * of state to its subscribers. The callback of a finished segment moves `at` on and calls `speak`
 * again until the list runs out. Pausing and changing the rate or voice leave `at` alone, so the
 * same segment is spoken again. Each asynchronous answer is checked against `run` before it may
 * change anything.
 */
import type { SpeechSegment } from './segments.ts'
import type { SpeechAdapter } from './voices.ts'

export const RATES = [0.75, 1, 1.25, 1.5, 2] as const

export interface TtsState {
  status: 'idle' | 'preparing' | 'speaking' | 'paused'
  rate: number
  /** By language, what the author has chosen. */
  voiceIds: Partial<Record<string, string>>
  /** The last reading has ended too early. */
  hasFailed: boolean
}

/** Reads one text at a time, piece by piece. Whatever interrupts a piece has it said again from its start. */
export function createTtsController(
  speech: SpeechAdapter,
  voiceIds: TtsState['voiceIds'] = {},
  rate: TtsState['rate'] = 1,
) {
  let state: TtsState = { status: 'idle', rate, voiceIds, hasFailed: false }
  let segments: readonly SpeechSegment[] = []
  let at = 0
  /** What belongs to an earlier one is no longer heard. */
  let run = 0
  const listeners = new Set<() => void>()
  const publish = (part: Partial<TtsState>) => {
    state = { ...state, ...part }
    for (const listener of listeners) listener()
  }
  const end = (hasFailed: boolean) => {
    run++
    segments = []
    publish({ status: 'idle', hasFailed })
  }
  const speak = () => {
    const segment = segments[at]
    if (!segment) return end(false)
    // After a first `start`, `run` is 1 and this makes it 2; a pause makes it 3, so the callback
    // holding 2 does nothing.
    const current = ++run
    publish({ status: 'speaking' })
    speech.speak(segment, { rate: state.rate, voiceId: state.voiceIds[segment.language] }, (isWhole) => {
      if (current !== run) return
      if (!isWhole) return end(true)
      at++
      speak()
    })
  }
  const interrupt = () => {
    // Raised before the cancel, so that an end or error set off by the cancel itself already
    // counts as old.
    run++
    speech.cancel()
  }
  const change = (part: Partial<TtsState>) => {
    publish(part)
    // While paused or preparing, the new value only waits in the state, where the next `speak`
    // reads it.
    if (state.status !== 'speaking') return
    interrupt()
    speak()
  }
  return {
    getState: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    async start(prepare: () => Promise<readonly SpeechSegment[]>) {
      interrupt()
      const current = run
      publish({ status: 'preparing', hasFailed: false })
      const prepared = await prepare().catch(() => undefined)
      // A stop or a second start during the preparation has raised `run`, and this result is
      // dropped.
      if (current !== run) return
      if (!prepared) return end(true)
      segments = prepared
      at = 0
      speak()
    },
    pause() {
      if (state.status !== 'speaking') return
      interrupt()
      publish({ status: 'paused' })
    },
    resume() {
      if (state.status === 'paused') speak()
    },
    stop() {
      if (state.status === 'idle') return
      interrupt()
      end(false)
    },
    setRate: (rate: number) => change({ rate }),
    setVoice: (language: string, id: string) => change({ voiceIds: { ...state.voiceIds, [language]: id } }),
  }
}
