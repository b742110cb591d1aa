/**
 * Describes voice input's phase; a reason added here also widens the error state.
 */
export const VOICE_ERROR_REASONS = ['permission', 'unsupported', 'model', 'audio', 'crashed'] as const

export type VoiceState =
  | { phase: 'idle' | 'preparing-model' | 'listening' }
  | { phase: 'error'; reason: (typeof VOICE_ERROR_REASONS)[number] }
