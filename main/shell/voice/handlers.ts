/*
 * Binds named requests to one speech engine shared by every page. The engine gets the requesting
 * page, so a page's stop ends only what that page began, while stopVoiceCapture names no page and
 * ends whatever runs or waits.
 */
import { z } from 'zod'
import { answer, noInput } from '../../ipc/index.ts'
import type { Subsystem } from '../../runtime/index.ts'
import { detectTtsLanguages } from './detect-languages.ts'
import { SpeechEngine } from './speech-engine.ts'

const OK = { ok: true } as const
const engine = new SpeechEngine()

/** Dictation, and what reading aloud asks. */
export const voiceSteps = {
  registerVoiceHandlers: () => {
    answer('voiceIsSupported', noInput, () => ({ supported: engine.isSupported() }))
    answer('voiceStart', z.object({ locale: z.string().max(35) }), async ({ locale }, { page }) => {
      await engine.start(page, locale)
      // Also returned when no capture began; the page learns the outcome from the voiceState
      // pushed to it.
      return OK
    })
    answer('voiceStop', noInput, async (_, { page }) => {
      await engine.stop(page)
      return OK
    })
  },
  registerTtsHandlers: () => {
    const text = z.string().max(8192)
    const input = z.object({ paragraphs: z.array(text).max(100), context: text })
    answer('ttsDetectLanguages', input, (texts) => detectTtsLanguages(texts))
  },
  isVoiceCapturing: () => engine.isCapturing(),
  stopVoiceCapture: () => engine.stop(),
} satisfies Subsystem
