/** What reading aloud has to know of a text: a code such as "zh", or null, and how sure that is. */
export interface DetectedLanguage {
  language: string | null
  confidence: number
}

export interface VoiceRequests {
  /** Whether this computer can write down what somebody says. */
  voiceIsSupported: { input: void; result: { supported: boolean } }
  /** Only the page that asks hears what is said. What another one has begun ends first. */
  voiceStart: { input: { locale: string }; result: { ok: true } }
  voiceStop: { input: void; result: { ok: true } }
  /** One answer for each paragraph, in their order. */
  ttsDetectLanguages: {
    input: { paragraphs: string[]; context: string }
    result: { paragraphs: DetectedLanguage[]; context: DetectedLanguage }
  }
}
