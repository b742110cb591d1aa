import type { ActiveWorkKind } from '../../../shared/device/index.ts'
import type { MessageKey } from '../i18n/translate.ts'

/** What is still running, for whoever would end it. */
export const RESET_BUSY_COPY_KEYS: Record<ActiveWorkKind, MessageKey> = {
  assistant_run: 'device.busy.assistantRun',
  waiting_for_author: 'device.busy.waitingForAuthor',
  generation_stream: 'device.busy.generationStream',
  consistency_review: 'device.busy.consistencyReview',
  voice_capture: 'device.busy.voiceCapture',
  export: 'device.busy.export',
}
