import type { DetectedLanguage, VoiceRequests } from '../../../../../shared/voice/requests.ts'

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

const BEHIND_BLANK = /^[^]*\S\s/u
const words = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Ends a piece behind a sentence, else behind a part of one, else between two words. */
export function splitSpeechSegments(text: string, maximum = SEGMENT_CHARS): string[] {
  const limit = Math.max(1, Math.floor(maximum))
  const pieces: string[] = []
  let rest = text.trim()
  while (rest.length > limit) {
    const window = rest.slice(0, limit)
    const marked = BEHIND_SENTENCE.exec(window) ?? BEHIND_CLAUSE.exec(window) ?? BEHIND_BLANK.exec(window)
    const piece = marked?.[0] ?? wholeWords(rest, limit)
    pieces.push(piece)
    rest = rest.slice(piece.length)
  }
  return rest === '' ? pieces : [...pieces, rest]
}

/** For scripts that have no blanks. A word too long by itself is cut. */
function wholeWords(text: string, limit: number): string {
  const { index = 0 } = words.segment(text.slice(0, 2 * limit)).containing(limit) ?? {}
  return text.slice(0, index || limit)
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
  const isSelected = selectionText.trim() !== ''
  const chosen = isSelected ? selectionText.split(/\r?\n/) : paragraphs.slice(caretParagraphIndex)
  const texts = chosen.map((text) => text.trim()).filter(Boolean)
  // A few selected words say little, but the paragraph that they stand in may.
  const around = (isSelected && paragraphs[caretParagraphIndex]?.trim()) || paragraphs.join('\n')
  const own = novelLanguage.slice(0, 2)
  const { languages, usual = own } =
    own === 'zh' || own === 'en'
      ? await languagesOf(texts, around.slice(0, CONTEXT_CHARS), detect)
      : { languages: [] }
  return texts.flatMap((text, at) => {
    const language = nearest(languages, at) ?? usual
    return splitSpeechSegments(text).map((piece) => ({ text: piece, language }))
  })
}

async function languagesOf(texts: readonly string[], context: string, detect: Detect) {
  const languages: (string | undefined)[] = []
  let usual = scriptLanguage(context)
  for (let from = 0; from < texts.length; from += BATCH) {
    const batch = texts.slice(from, from + BATCH)
    const cut = batch.map((text) => text.slice(0, PARAGRAPH_CHARS))
    const answer = await detect({ paragraphs: cut, context }).catch(() => undefined)
    const found = answer?.paragraphs.length === batch.length ? answer : undefined
    languages.push(...batch.map((text, at) => sureLanguage(text, found?.paragraphs[at])))
    usual ??= sureLanguage(context, found?.context)
  }
  return { languages, usual }
}

function sureLanguage(text: string, { language, confidence = 0 }: Partial<DetectedLanguage> = {}) {
  const isSure = confidence >= SURE && (language === 'zh' || language === 'en')
  return scriptLanguage(text) ?? (isSure ? language : undefined)
}

/** Of what is known, the next; of two that are as near, the earlier one. */
function nearest(languages: readonly (string | undefined)[], at: number): string | undefined {
  for (let distance = 0; distance < languages.length; distance++) {
    const found = languages[at - distance] ?? languages[at + distance]
    if (found) return found
  }
  return undefined
}
