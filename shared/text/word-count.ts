// The program's two word counts. Stored counts, goals, statistics and the pages all use these, so a
// number on the screen always equals the number in the database.

/** The words of a text: each East Asian character is one, Thai is divided by dictionary, the rest by runs of letters. */
export function localWordCount(text: string): number {
  const normalized = text.normalize('NFC')
  const length = normalized.length
  let count = 0
  let inWord = false
  let joined = false
  for (let at = 0; at < length; at++) {
    let codePoint = normalized.charCodeAt(at)
    if (codePoint >= 0xd800 && codePoint < 0xdc00) {
      codePoint = normalized.codePointAt(at) ?? codePoint
      if (codePoint > 0xffff) at++
    }
    switch (kinds[codePoint] || classify(codePoint)) {
      case EAST_ASIAN:
        count++
        inWord = false
        break
      case THAI: {
        const end = thaiRunEnd(normalized, at + 1)
        count += thaiWordCount(normalized.slice(at, end))
        at = end - 1
        inWord = false
        break
      }
      case WORD:
      case MARK:
        if (!inWord) count++
        inWord = true
        joined = false
        break
      case JOINER:
        // One joiner holds a word together (don't, well-known); a second one in a row ends it.
        if (joined) inWord = false
        joined = inWord
        break
      default:
        inWord = false
        joined = false
    }
  }
  return count
}

/** The count of platforms that bill every character and mark, but a run of ASCII letters and digits only once. */
export function qidianWordCount(text: string): number {
  let count = 0
  let inLatinRun = false
  for (let at = 0; at < text.length; at++) {
    const codePoint = text.codePointAt(at) ?? 0
    if (codePoint > 0xffff) at++
    const isLatin = isAsciiAlphanumeric(codePoint)
    if (!isWhiteSpace(codePoint) && !(isLatin && inLatinRun)) count++
    inLatinRun = isLatin
  }
  return count
}

const WORD = 1
const MARK = 2
const EAST_ASIAN = 3
const THAI = 4
const JOINER = 5
const OTHER = 6

// Filled as characters are met: asking the Unicode tables costs far more than reading one byte, and
// a manuscript uses few different characters.
const kinds = new Uint8Array(0x110000)

const EAST_ASIAN_CHARACTER =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}ー々ゝゞヽヾ]/u

function classify(codePoint: number): number {
  const character = String.fromCodePoint(codePoint)
  let kind = OTHER
  if (EAST_ASIAN_CHARACTER.test(character)) kind = EAST_ASIAN
  else if (/\p{Script=Thai}/u.test(character)) kind = THAI
  else if (/\p{M}/u.test(character)) kind = MARK
  else if (/[\p{L}\p{N}]/u.test(character)) kind = WORD
  else if (/[-'’]/.test(character)) kind = JOINER
  kinds[codePoint] = kind
  return kind
}

function thaiRunEnd(text: string, from: number): number {
  let end = from
  while (end < text.length) {
    const codePoint = text.codePointAt(end) ?? 0
    const kind = kinds[codePoint] || classify(codePoint)
    if (kind !== THAI && kind !== MARK) break
    end += codePoint > 0xffff ? 2 : 1
  }
  return end
}

let thaiSegmenter: Intl.Segmenter | undefined

function thaiWordCount(run: string): number {
  thaiSegmenter ??= new Intl.Segmenter('th', { granularity: 'word' })
  let count = 0
  for (const segment of thaiSegmenter.segment(run)) if (segment.isWordLike) count++
  return count
}

function isAsciiAlphanumeric(codePoint: number): boolean {
  return (
    (codePoint >= 0x30 && codePoint <= 0x39) ||
    (codePoint >= 0x41 && codePoint <= 0x5a) ||
    (codePoint >= 0x61 && codePoint <= 0x7a)
  )
}

function isWhiteSpace(codePoint: number): boolean {
  if (codePoint < 0x80) return codePoint === 0x20 || (codePoint >= 0x09 && codePoint <= 0x0d)
  return /\s/.test(String.fromCodePoint(codePoint))
}
