/**
 * Language models write the signs of a keyboard, whatever the text has in which their words will stand: straight quotes among
 * curly ones, half a comma between Chinese characters, asterisks for emphasis. Sets the signs as that text does; where it
 * has two ways, nobody knows which one is meant. Japanese has its own signs where that text has none yet.
 */
export function withMarksOf(written: string, around: string): string {
  const plain = around.includes('*') ? written : written.replace(EMPHASIS, '$2')
  const isJapanese = /\p{sc=Hira}/u.test(written)
  const isHalfWidth = (isJapanese ? JAPANESE_HALF_WIDTH : HALF_WIDTH).test(around)
  const wide = isJapanese ? withJapaneseMarks : withWideMarks
  const signs = isJapanese && !/["“‘「『]/.test(around) ? '「' : around
  return withQuotesOf(isHalfWidth ? plain : wide(plain), (sign) => signs.includes(sign))
}

/** So much of a text that `withMarksOf` sets the same signs by it. */
export const marksOf = (text: string): string =>
  Array.from(`*"'“„‘’「`)
    .filter((sign) => text.includes(sign))
    .join('') + (HALF_WIDTH.test(text) || JAPANESE_HALF_WIDTH.test(text) ? '字,' : '')

/** Where the words stay, a change is one of signs and gaps, and these are meant. */
export const hasSameWords = (one: string, other: string): boolean => lettersOf(one) === lettersOf(other)

const lettersOf = (text: string): string => text.replace(/[^\p{L}\p{M}\p{N}]+/gu, '')

const EMPHASIS = /(\*{1,3})(?=[^\s*])([^*\n]*[^\s*])\1/g

/** Signs behind Chinese characters. */
const HALF_WIDTH = /\p{sc=Han}["”’」』]?[,?!:;]/u
const JAPANESE_HALF_WIDTH = /[\p{sc=Hira}\p{sc=Kana}\p{sc=Han}ー]["」』]?[,?!]/u
const JAPANESE: Record<string, string> = { ',': '、', '?': '？', '!': '！' }

const withJapaneseMarks = (text: string): string =>
  text.replace(
    /(?<=[\p{sc=Hira}\p{sc=Kana}\p{sc=Han}ー]["」』]?)([,?!]+) ?(?=["“「」『』\p{sc=Hira}\p{sc=Kana}\p{sc=Han}]|$)/gmu,
    (_, marks: string) => Array.from(marks, (mark) => JAPANESE[mark]!).join(''),
  )

const WIDE: Record<string, string> = { ',': '，', '?': '？', '!': '！', ':': '：', ';': '；', '.': '。' }

const withWideMarks = (text: string): string =>
  text.replace(
    /(?<=\p{sc=Han}["”’」』]?)(?:[,?!:;]|\.(?!\.)) ?(?=["“”‘’「」『』\p{sc=Han}]|$)/gmu,
    ([mark]) => WIDE[mark!]!,
  )

function withQuotesOf(text: string, has: (sign: string) => boolean): string {
  let quoted = text
  if (has('"')) quoted = has('“') ? text : text.replace(/[“”]/g, '"')
  else if (has('「') && !has('“'))
    quoted = paired(text, '"', '“', '”').replaceAll('“', '「').replaceAll('”', '」')
  else if (has('“') && !has('„')) quoted = paired(text, '"', '“', '”')
  if (has("'")) return has('’') ? quoted : quoted.replace(/[‘’]/g, "'")
  return has('’') || has('“') ? paired(quoted, "'", has('‘') ? '‘' : '’', '’') : quoted
}

/** Straight quotes say nothing about whether they open or close: the blanks beside them do, and in Chinese their order. */
function paired(text: string, sign: string, opening: string, closing: string): string {
  const lines = text.split('\n').map((line) => {
    let isOpen = false
    return line.replaceAll(sign, (_, at: number) => {
      const [before, after] = [line.slice(0, at), line.slice(at + 1)]
      if (/^(?:\s|$)/.test(after)) isOpen = false
      else if (/(?:^|[\s([{“‘"'])$/.test(before)) isOpen = true
      else isOpen = sign === '"' && /^[\p{L}\p{N}]/u.test(after) && !isOpen
      return isOpen ? opening : closing
    })
  })
  return lines.join('\n')
}
