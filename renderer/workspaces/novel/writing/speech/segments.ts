import type { VoiceRequests } from '../../../../../shared/voice/requests.ts'

/** As much as is said in one go, and said again when it is interrupted. */
export interface SpeechSegment {
  text: string
  /** A code such as "zh". */
  language: string
}

export interface ReadingText {
  /** Each line of the chapter. */
  paragraphs: readonly string[]
  selectionText: string
  caretParagraphIndex: number
}

type Detect = (
  input: VoiceRequests['ttsDetectLanguages']['input'],
) => Promise<VoiceRequests['ttsDetectLanguages']['result']>

const SEGMENT_CHARS = 120
const CLOSING = `["'”’」』）)】》\\]]*`
const BEHIND_SENTENCE = new RegExp(`^[^]*[。！？!?….]${CLOSING}`, 'u')
const BEHIND_CLAUSE = new RegExp(`^[^]*[，,、；;：:—]${CLOSING}`, 'u')

/** Ends a piece behind a sentence, else behind a part of one. */
export function splitSpeechSegments(text: string, maximum = SEGMENT_CHARS): string[] {
  const limit = Math.max(1, Math.floor(maximum))
  const pieces: string[] = []
  let rest = text.trim()
  while (rest.length > limit) {
    const window = rest.slice(0, limit)
    const piece = (BEHIND_SENTENCE.exec(window) ?? BEHIND_CLAUSE.exec(window))?.[0] ?? window
    pieces.push(piece)
    rest = rest.slice(piece.length)
  }
  return rest === '' ? pieces : [...pieces, rest]
}

/** Chinese or English, where the letters alone say it. */
export function scriptLanguage(text: string): 'zh' | 'en' | undefined {
  if (/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/u.test(text)) return undefined
  const han = text.match(/\p{sc=Han}/gu)?.length ?? 0
  const words = text.match(/[A-Za-z]+/g) ?? []
  const letters = words.join('').length
  if (han >= 2 && han * 2 >= letters) return 'zh'
  return han === 0 && letters >= 12 && words.length >= 3 ? 'en' : undefined
}

const BATCH = 100
const PARAGRAPH_CHARS = 4096
const CONTEXT_CHARS = 8192
const SURE = 0.8

/** A Chinese or an English novel may hold passages in the other language. All others are read in their own. */
export async function buildLanguageAwareTtsQueue(
  { paragraphs, selectionText, caretParagraphIndex }: ReadingText,
  detect: Detect,
  novelLanguage: string,
): Promise<SpeechSegment[]> {
  const chosen = selectionText.trim() ? selectionText.split(/\r?\n/) : paragraphs.slice(caretParagraphIndex)
  const texts = chosen.map((text) => text.trim()).filter(Boolean)
  const own = novelLanguage.slice(0, 2)
  const context = paragraphs.join('\n').slice(0, CONTEXT_CHARS)
  const languages = own === 'zh' || own === 'en' ? await languagesOf(texts, context, detect) : []
  return texts.flatMap((text, at) => {
    const language = nearest(languages, at) ?? own
    return splitSpeechSegments(text).map((piece) => ({ text: piece, language }))
  })
}

async function languagesOf(texts: readonly string[], context: string, detect: Detect) {
  const languages: (string | undefined)[] = []
  for (let from = 0; from < texts.length; from += BATCH) {
    const batch = texts.slice(from, from + BATCH)
    const cut = batch.map((text) => text.slice(0, PARAGRAPH_CHARS))
    const answer = await detect({ paragraphs: cut, context }).catch(() => undefined)
    const found = answer?.paragraphs.length === batch.length ? answer.paragraphs : []
    languages.push(
      ...batch.map((text, at) => {
        const { language, confidence = 0 } = found[at] ?? {}
        const isKnown = confidence >= SURE && (language === 'zh' || language === 'en')
        return scriptLanguage(text) ?? (isKnown ? language : undefined)
      }),
    )
  }
  return languages
}

/** Of what is known, the next; of two that are as near, the earlier one. */
function nearest(languages: readonly (string | undefined)[], at: number): string | undefined {
  for (let distance = 0; distance < languages.length; distance++) {
    const found = languages[at - distance] ?? languages[at + distance]
    if (found) return found
  }
  return undefined
}
