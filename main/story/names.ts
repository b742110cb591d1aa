// How names are compared, and how they are found in a text. Whoever asks whether two names are one, or whether a
// chapter speaks of somebody, asks here.

/** What readers take for the same. One unit stands for one, so that every place in the text stays where it is. */
const ALIKE: Record<string, string> = {
  İ: 'i',
  '\u2018': "'",
  '\u2019': "'",
  '\u02bc': "'",
  '\uff07': "'",
  '\u2010': '-',
  '\u2011': '-',
  '\u2022': '·',
  '\u2027': '·',
  '\u30fb': '·',
  '\u00a0': ' ',
  '\u202f': ' ',
  '\u3000': ' ',
}
const FULL_WIDTH = '\uff10-\uff19\uff21-\uff3a\uff41-\uff5a'
const SPELLINGS = new RegExp(`[${Object.keys(ALIKE).join('')}${FULL_WIDTH}]`, 'g')

/** Two names with the same comparable text are one. */
export const comparableName = (name: string): string => comparableText(name).trim()

/** `SQLite` knows small letters only where English has them. */
export const comparableText = (text: string): string =>
  text
    .normalize('NFC')
    .replace(SPELLINGS, (unit) => ALIKE[unit] ?? String.fromCharCode(unit.charCodeAt(0) - 0xfee0))
    .toLowerCase()

/** A letter with all that belongs to it, also when it is Korean and was taken apart. */
const WHOLE_LETTER = /(?:\P{M}|^)[\p{M}\u1160-\u11ff]*/gu

/** Answers for each place of the comparable text where that is in the text as it was given. */
export function placesInGiven(given: string): (place: number) => number {
  if (given.normalize('NFC') === given) return (place) => place
  const places: number[] = []
  for (const { 0: letter, index } of given.matchAll(WHOLE_LETTER)) {
    for (const _unit of letter.normalize('NFC').split('')) places.push(index)
  }
  return (place) => places[place] ?? given.length
}

/**
 * Where each of these names first stands in the text; a name that it lacks is missing. Both are comparable texts.
 * Looks at each place of the text once, however many names there are.
 */
export function findNames(text: string, names: Iterable<string>): Map<string, number> {
  const byStart = new Map<number, string[]>()
  /** Says of most places that no name begins there, before anything is looked up. */
  const begins = new Uint8Array(0x10000)
  for (const name of new Set(names)) {
    if (!isLongEnough(name)) continue
    const [first, second] = [name.charCodeAt(0), name.charCodeAt(1)]
    const start = first * 0x10000 + second
    const others = byStart.get(start)
    if (others) others.push(name)
    else byStart.set(start, [name])
    begins[(first * 31 + second) & 0xffff] = 1
  }
  const found = new Map<string, number>()
  for (let place = 0; place < text.length - 1; place++) {
    const first = text.charCodeAt(place)
    const second = text.charCodeAt(place + 1)
    if (!begins[(first * 31 + second) & 0xffff] || isInsideWord(text, place)) continue
    const start = first * 0x10000 + second
    const candidates = byStart.get(start)
    if (!candidates) continue
    const third = text.charCodeAt(place + 2)
    const here = candidates.filter(
      (name) => (name.length === 2 || name.charCodeAt(2) === third) && standsAt(text, name, place),
    )
    if (here.length === 0) continue
    for (const name of here) found.set(name, place)
    byStart.set(
      start,
      candidates.filter((name) => !found.has(name)),
    )
  }
  return found
}

/** Whether one comparable text holds another as a name, for a single look. */
export function holdsName(text: string, name: string): boolean {
  if (!isLongEnough(name)) return false
  for (let place = text.indexOf(name); place >= 0; place = text.indexOf(name, place + 1)) {
    if (standsAt(text, name, place)) return true
  }
  return false
}

/** A single character is found everywhere. */
const isLongEnough = (name: string): boolean => name.length > (name.codePointAt(0)! > 0xffff ? 2 : 1)

const standsAt = (text: string, name: string, place: number): boolean =>
  text.startsWith(name, place) && !isInsideWord(text, place) && !isInsideWord(text, place + name.length)

/** Whether what stands before and after this place is one word, as "shame" is for its "ham". */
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
