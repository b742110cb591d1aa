import type { SpeechSegment } from './segments.ts'

/** The system's speech service starts with the first question, and answers it after seconds. */
const SERVICE_START_MS = 4000

/** Mandarin has a name of its own on some systems. */
const baseLanguage = (tag: string): string => {
  const [base = ''] = tag.toLowerCase().split(/[-_]/)
  return base === 'cmn' ? 'zh' : base
}

/** Those of this computer; names with a "+" are variants, of which there may be thousands. */
export const voicesFor = (language: string): SpeechSynthesisVoice[] =>
  speechSynthesis
    .getVoices()
    .filter(
      ({ localService, lang, name }) =>
        localService && baseLanguage(lang) === language && !name.includes('+'),
    )

const PREFERRED: Partial<Record<string, readonly RegExp[]>> = {
  en: [/^daniel(\b|_)/i, /^en-gb/i],
  zh: [/ting-?ting/i, /^(zh|cmn)-cn/i],
}

export function selectPreferredVoice<Voice extends Pick<SpeechSynthesisVoice, 'name' | 'lang'>>(
  voices: readonly Voice[],
  language: string,
): Voice | undefined {
  const wishes = PREFERRED[language] ?? []
  for (const wish of wishes) {
    const found = voices.find(({ name, lang }) => wish.test(name) || wish.test(lang.replace('_', '-')))
    if (found) return found
  }
  return voices[0]
}

/** Whether there is any voice. */
export async function awaitVoices(): Promise<boolean> {
  if (speechSynthesis.getVoices().length > 0) return true
  await new Promise<void>((resolve) => {
    speechSynthesis.addEventListener('voiceschanged', () => resolve(), { once: true })
    setTimeout(resolve, SERVICE_START_MS)
  })
  return speechSynthesis.getVoices().length > 0
}

/** Without a reference the browser forgets it, and never says that it has ended. */
let spoken: SpeechSynthesisUtterance | undefined

export interface SpeechAdapter {
  speak: (
    segment: SpeechSegment,
    options: { rate: number; voiceId: string | undefined },
    onEnd: (isWhole: boolean) => void,
  ) => void
  cancel: () => void
}

export const pageSpeech: SpeechAdapter = {
  speak({ text, language }, { rate, voiceId }, onEnd) {
    const voices = voicesFor(language)
    const voice =
      voices.find(({ voiceURI }) => voiceURI === voiceId) ?? selectPreferredVoice(voices, language) ?? null
    spoken = Object.assign(new SpeechSynthesisUtterance(text), { rate, voice, lang: voice?.lang ?? language })
    spoken.addEventListener('end', () => onEnd(true))
    spoken.addEventListener('error', () => onEnd(false))
    speechSynthesis.speak(spoken)
  },
  cancel: () => speechSynthesis.cancel(),
}
