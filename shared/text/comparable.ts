/** What readers take for the same. One unit stands for one, so that every place in the text stays where it is. */
const ALIKE: Record<string, string> = {
  İ: 'I',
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
/** Of most texts this finds nothing: they are English or Chinese. */
const NEEDS_MORE = /[^\0-\x7f\u4e00-\u9fff]/

/** One spelling for what readers take for the same, such as the two apostrophes. Capitals stay. */
export const unifySpelling = (text: string): string =>
  NEEDS_MORE.test(text)
    ? text
        .normalize('NFC')
        .replace(SPELLINGS, (unit) => ALIKE[unit] ?? String.fromCharCode(unit.charCodeAt(0) - 0xfee0))
    : text

/** SQLite knows small letters only where English has them. */
export const comparableText = (text: string): string => unifySpelling(text).toLowerCase()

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
