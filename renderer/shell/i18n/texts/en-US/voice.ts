/*
 * Words two speech features of the editor: reading a chapter aloud and dictation.
 */
import type { voice as source } from '../zh-CN/voice.ts'

/**
 * A rate of 1.5 gives “1.5×, speed and voice”. The missing voice has two texts, one of which names
 * the language, for when it is known which one lacks a voice. speech-dispatcher and espeak-ng are
 * Linux packages, so their names must stay exactly as spelled. Dictation errors are split by cause
 * because each needs a different step from the writer.
 */
export const voice = {
  'editor.readAloud.start': 'Read aloud',
  'editor.readAloud.pause': 'Pause reading',
  'editor.readAloud.resume': 'Go on reading',
  'editor.readAloud.stop': 'Stop reading',
  'editor.readAloud.options': '{rate}×, speed and voice',
  'editor.readAloud.rate': 'Speed',
  'editor.readAloud.noVoice':
    'It could not be read aloud. This computer may have no voice: on Linux install speech-dispatcher and espeak-ng, elsewhere add one in the settings of the system.',
  'editor.readAloud.noVoiceFor':
    'This computer has no voice for {language}. On Linux install speech-dispatcher and espeak-ng, elsewhere add one in the settings of the system.',
  'voice.start': 'Dictation',
  'voice.stop': 'Stop dictation',
  'voice.preparingModel': 'Dictation is getting ready',
  'voice.error.permission':
    'The system keeps the microphone from us. Allow it in the settings of the system.',
  'voice.error.unsupported': 'This computer can’t write down this language.',
  'voice.error.model': 'The speech model is not ready. Try again.',
  'voice.error.audio': 'Nothing comes from the microphone. See whether it is connected.',
  'voice.error.crashed': 'Dictation has stopped. Try again.',
} satisfies Record<keyof typeof source, string>
