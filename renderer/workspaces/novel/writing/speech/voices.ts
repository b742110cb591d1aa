import type { SpeechSegment } from './segments.ts'

/** The system's speech service starts with the first question, and answers it after seconds; on a busy machine, after eight. */
const SERVICE_START_MS = 12_000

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

/** Resolves once there are any, or none to be expected. */
export async function awaitVoices(): Promise<void> {
  if (speechSynthesis.getVoices().length > 0) return
  await new Promise<void>((resolve) => {
    speechSynthesis.addEventListener('voiceschanged', () => resolve(), { once: true })
    setTimeout(resolve, SERVICE_START_MS)
  })
}

/** In which most of a text can't be read here. A passage in between is left to another voice. */
export function languageWithoutVoice(text: readonly SpeechSegment[]): string | undefined {
  const languages = new Set(text.map(({ language }) => language))
  const silent = [...languages].filter((language) => voicesFor(language).length === 0)
  const unread = text.filter(({ language }) => silent.includes(language))
  return unread.length * 2 > text.length ? unread[0]!.language : undefined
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
