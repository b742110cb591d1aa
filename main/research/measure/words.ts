import { comparableText, type Language } from '../../../shared/text/index.ts'
import { STOP_WORDS } from './stop-words.ts'

/** Marks are letters, too: without them most Thai words would be none. */
const WORD = /^[\p{L}\p{M}]{2,}$/u
const MOST_LETTERS = 24

/** Dictionaries take two of these for a word. */
const GLUE =
  /^[的了着过得地是在有不没就也都还又才只这那哪个一我你他她它们和与跟把被让给对向从到上下里中来去说道]{2}$/

/** Counts the words of a text that say something about it. */
export function createWordCounter(language: Language): (passages: readonly string[]) => Map<string, number> {
  const segmenter = new Intl.Segmenter(language, { granularity: 'word' })
  const empty = new Set(STOP_WORDS[language].split(' '))
  const isTelling = (word: string) =>
    WORD.test(word) &&
    (word.length <= MOST_LETTERS || Array.from(word).length <= MOST_LETTERS) &&
    !empty.has(word) &&
    !(language === 'zh-CN' && GLUE.test(word))
  return (passages) => {
    /** Most words come again and again, and are looked at once. */
    const written = new Map<string, number>()
    for (const passage of passages)
      for (const { segment, isWordLike } of segmenter.segment(passage))
        if (isWordLike) written.set(segment, (written.get(segment) ?? 0) + 1)
    const counts = new Map<string, number>()
    for (const [segment, count] of written) {
      const word = comparableText(segment)
      if (isTelling(word)) counts.set(word, (counts.get(word) ?? 0) + count)
    }
    return counts
  }
}
