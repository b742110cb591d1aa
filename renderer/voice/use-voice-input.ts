import { useEffectEvent, useLayoutEffect, useReducer, useRef, useState } from 'react'
import type { VoiceState } from '../../shared/voice/voice-state.ts'
import { quillVane, registerLastWords } from '../shell/index.ts'
import { hush, onHush } from './hush.ts'

/** After this long without a word it ends by itself. */
const SILENCE_MS = 8000
/** The system may end a session within two seconds, and the prose is still to be saved. */
const LAST_WORDS_MS = 1000
const LEVEL_GAIN = 8
const SPEECH_RMS = 0.01

interface Dictation {
  state: VoiceState
  /** Words that may still change. */
  partial: string
}

type DictationEvent =
  | { type: 'state'; state: VoiceState }
  | { type: 'partial'; text: string }
  | { type: 'final' }

const IDLE: Dictation = { state: { phase: 'idle' }, partial: '' }

export function voiceReducer(dictation: Dictation, event: DictationEvent): Dictation {
  const isListening = dictation.state.phase === 'listening'
  if (event.type === 'state')
    return { state: event.state, partial: event.state.phase === 'listening' ? dictation.partial : '' }
  if (event.type === 'partial') return isListening ? { ...dictation, partial: event.text } : dictation
  return { ...dictation, partial: '' }
}

/** Whose dictation it is: there is one microphone. */
let owner: symbol | undefined
let stopping: Promise<unknown> | undefined

async function stopOwnedCapture(token: symbol): Promise<void> {
  if (!stopping && owner !== token) return
  stopping ??= quillVane.voice.stop().finally(() => {
    if (owner === token) owner = undefined
    stopping = undefined
  })
  // It can't be told to, and ends with the page.
  await stopping.catch(() => {})
}

export interface VoiceInput extends Dictation {
  isStarting: boolean
  /** How loud it is, from 0 to 1. */
  level: number
  start: () => Promise<void>
  stop: () => Promise<void>
}

/**
 * Writes down what the author says in `language`. Whole sentences reach `onFinal`, and one that is cut off as far as it
 * was shown.
 */
export function useVoiceInput(language: string, onFinal: (text: string) => void): VoiceInput {
  const [token] = useState(() => Symbol('dictation'))
  const [dictation, dispatch] = useReducer(voiceReducer, IDLE)
  const [isStarting, setStarting] = useState(false)
  const [level, setLevel] = useState(0)
  const silence = useRef<ReturnType<typeof setTimeout>>(undefined)
  const finish = useEffectEvent(onFinal)
  const isMounted = useRef(false)

  // Before the text goes in which the words belong.
  useLayoutEffect(() => {
    isMounted.current = true
    let unfinished = ''
    /** The sentence is written as far as it was shown, and what still comes of it is too late. */
    let isCutOff = false
    const keepUnfinished = () => {
      const text = unfinished
      unfinished = ''
      if (!text.trim()) return
      isCutOff = true
      finish(text)
      dispatch({ type: 'final' })
    }
    const finishAll = async () => {
      if (owner !== token) return
      await Promise.race([
        stopOwnedCapture(token),
        new Promise((resolve) => setTimeout(resolve, LAST_WORDS_MS)),
      ])
      keepUnfinished()
    }
    const waitForWords = () => {
      clearTimeout(silence.current)
      silence.current = setTimeout(() => void stopOwnedCapture(token), SILENCE_MS)
    }
    const forMe =
      <Payload>(listener: (payload: Payload) => void) =>
      (payload: Payload) => {
        if (owner === token) listener(payload)
      }
    const stops = [
      registerLastWords(finishAll),
      // It would write down what another window reads aloud.
      onHush(() => void stopOwnedCapture(token)),
      quillVane.voice.onState(
        forMe((state: VoiceState) => {
          setStarting(false)
          dispatch({ type: 'state', state })
          if (state.phase === 'listening') {
            isCutOff = false
            waitForWords()
          }
          if (state.phase !== 'idle' && state.phase !== 'error') return
          clearTimeout(silence.current)
          keepUnfinished()
          setLevel(0)
          if (state.phase === 'error') void stopOwnedCapture(token)
          else owner = undefined
        }),
      ),
      quillVane.voice.onTranscript(
        forMe(({ text, final }) => {
          waitForWords()
          if (isCutOff) {
            isCutOff = !final
            return
          }
          unfinished = final ? '' : text
          if (final) finish(text)
          dispatch(final ? { type: 'final' } : { type: 'partial', text })
        }),
      ),
      quillVane.voice.onLevel(
        forMe(({ rms }) => {
          setLevel(Math.min(1, Math.max(0, rms * LEVEL_GAIN)))
          if (rms > SPEECH_RMS) waitForWords()
        }),
      ),
    ]
    return () => {
      isMounted.current = false
      for (const stop of stops) stop()
      keepUnfinished()
      clearTimeout(silence.current)
      void stopOwnedCapture(token)
    }
  }, [token])

  return {
    ...dictation,
    isStarting,
    level,
    async start() {
      await stopping?.catch(() => {})
      if (owner || !isMounted.current) return
      hush()
      owner = token
      setStarting(true)
      try {
        await quillVane.voice.start(language)
      } catch {
        owner = undefined
        setStarting(false)
        dispatch({ type: 'state', state: { phase: 'error', reason: 'crashed' } })
      }
    },
    stop() {
      setStarting(false)
      return stopOwnedCapture(token)
    },
  }
}
