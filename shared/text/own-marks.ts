/**
 * Language models write the signs of a keyboard, whatever the text has in which their words will stand: straight quotes among
 * curly ones, half a comma between Chinese characters, asterisks for emphasis. Sets the signs as that text does; where it
 * has two ways, nobody knows which one is meant.
 */
export function withMarksOf(written: string, around: string): string {
  const plain = around.includes('*') ? written : written.replace(EMPHASIS, '$2')
  const isHalfWidth = HALF_WIDTH.test(around) || /\p{sc=Hira}/u.test(written)
  return withQuotesOf(isHalfWidth ? plain : withWideMarks(plain), (sign) => around.includes(sign))
}

/** So much of a text that `withMarksOf` sets the same signs by it. */
export const marksOf = (text: string): string =>
  Array.from(`*"'“„‘’「`)
    .filter((sign) => text.includes(sign))
    .join('') + (HALF_WIDTH.test(text) ? '字,' : '')

/** Where the words stay, a change is one of signs and gaps, and these are meant. */
export const hasSameWords = (one: string, other: string): boolean => lettersOf(one) === lettersOf(other)

const lettersOf = (text: string): string => text.replace(/[^\p{L}\p{M}\p{N}]+/gu, '')

const EMPHASIS = /(\*{1,3})(?=[^\s*])([^*\n]*[^\s*])\1/g

/** Signs behind Chinese characters. Japanese has other ones. */
const HALF_WIDTH = /\p{sc=Han}["”’」』]?[,?!:;]/u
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
