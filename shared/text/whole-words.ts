/**
 * Whether a stretch of a text begins and ends where words do: the "ham" of "shame" doesn't. Scripts that have no blanks
 * between words say nothing about it, so that there every stretch is one.
 */
export const isWholeWord = (text: string, start: number, end: number): boolean =>
  !isInsideWord(text, start) && !isInsideWord(text, end)

function isInsideWord(text: string, place: number): boolean {
  if (place === 0 || place >= text.length) return false
  const after = kindOf(text.charCodeAt(place))
  if (after !== LETTER) return after !== OTHER
  const before = kindOf(text.charCodeAt(place - 1))
  return before === LETTER || before === MARK
}

const OTHER = 1
const LETTER = 2
/** Belongs to the letter before it. */
const MARK = 3
const MARK_THAT_RUNS_ON = 4
/** By UTF-16 unit, as far as somebody has asked. */
const kinds = new Uint8Array(0x10000)

const kindOf = (unit: number): number => (kinds[unit] ||= classify(String.fromCharCode(unit)))

/** Scripts without blanks between words, and Korean, which adds its endings to names. */
const RUNS_ON =
  /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}\p{sc=Thai}\p{sc=Laoo}\p{sc=Khmr}\p{sc=Mymr}\p{sc=Tibt}ー]/u

function classify(character: string): number {
  const runsOn = RUNS_ON.test(character)
  if (/\p{M}/u.test(character)) return runsOn ? MARK_THAT_RUNS_ON : MARK
  return /[\p{L}\p{N}]/u.test(character) && !runsOn ? LETTER : OTHER
}
