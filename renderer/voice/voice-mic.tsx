/*
 * Shows a button that starts and ends dictation, and at the caret the words that may still change.
 * `VoiceMic` asks whether speech input is supported and renders nothing until the answer is yes.
 * `Microphone` then takes label, spinner, glow and the effect of a click from the state of
 * `useVoiceInput`. Finished text goes straight to `onFinal` and does not pass through the preview.
 */
import { Mic } from 'lucide-react'
import { useEffect } from 'react'
import type { VoiceState } from '../../shared/voice/voice-state.ts'
import { Button, Icon, Spinner } from '../kit/index.ts'
import { cn, type MessageKey, quillVane, useRead, useTranslation } from '../shell/index.ts'
import { useVoiceInput } from './use-voice-input.ts'
import { VoiceCaretPreview } from './voice-caret-preview.tsx'

/**
 * Keyed by the reasons of the error state: a new reason does not compile until it has a message.
 */
const ERROR_KEYS: Record<Extract<VoiceState, { phase: 'error' }>['reason'], MessageKey> = {
  permission: 'voice.error.permission',
  unsupported: 'voice.error.unsupported',
  model: 'voice.error.model',
  audio: 'voice.error.audio',
  crashed: 'voice.error.crashed',
}

/** Below it, nobody is heard yet. */
const VOICE_LEVEL = 0.05

interface VoiceMicProps {
  /** In which the author speaks. */
  language: string
  /** A selector of the text that the words go into. */
  field: string
  /**
   * Gets whole sentences, and a sentence that was cut off as far as it was shown.
   */
  onFinal: (text: string) => void
  isDisabled?: boolean
}

/** The microphone beside a text, where this computer can write down what is said. The words show at the caret first. */
export function VoiceMic(props: VoiceMicProps) {
  const { value: isSupported } = useRead(
    'voice supported',
    async () => (await quillVane.voice.isSupported()).supported,
  )
  // The dictation hook is in the inner component, so nothing listens for voice events where there
  // is no support.
  return isSupported ? <Microphone {...props} /> : null
}

function Microphone({ language, field, onFinal, isDisabled = false }: VoiceMicProps) {
  const { t } = useTranslation()
  const voice = useVoiceInput(language, onFinal)
  const { state, isStarting, level, stop } = voice
  const isBusy = isStarting || state.phase === 'preparing-model'
  const isListening = state.phase === 'listening'
  const isActive = isBusy || isListening
  // The hook multiplies the rms by 8, so the icon pulses while the rms is below 0.05 / 8, about
  // 0.006.
  const isWaiting = isListening && level < VOICE_LEVEL
  // A disabled button takes no click, so a dictation that is running or still starting has to be
  // ended here.
  useEffect(() => {
    if (isDisabled && isActive) void stop()
  }, [isDisabled, isActive, stop])

  // Busy is asked first: after a failed attempt the state is still `error` while a new one starts,
  // and the old message would stay.
  const labelKey = () => {
    if (isBusy) return 'voice.preparingModel'
    if (isListening) return 'voice.stop'
    return state.phase === 'error' ? ERROR_KEYS[state.reason] : 'voice.start'
  }
  return (
    // The caret stays in the text.
    <span className="relative inline-flex" onMouseDown={(event) => event.preventDefault()}>
      {isListening && (
        <span
          aria-hidden="true"
          className="absolute inset-0 rounded-full bg-(--color-accent) motion-reduce:hidden"
          style={{ transform: `scale(${1 + 0.9 * level})`, opacity: 0.18 + 0.42 * level }}
        />
      )}
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon={
          isBusy ? (
            <Spinner size="sm" />
          ) : (
            <Icon icon={Mic} className={cn(isWaiting && 'motion-safe:animate-pulse')} />
          )
        }
        label={t(labelKey())}
        aria-pressed={isListening}
        isDisabled={isDisabled}
        className={cn(
          'relative',
          isListening && 'text-(--color-accent)',
          state.phase === 'error' && 'text-(--color-text-error)',
        )}
        onClick={() => void (isActive ? stop() : voice.start())}
      />
      <VoiceCaretPreview text={voice.partial} field={field} />
    </span>
  )
}
