// Readers know a chapter by the number in its title, not by its place: a title page or a prologue would move all that
// follow.

const SMALL_WORDS =
  'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'
const TENS_WORDS = 'twenty thirty forty fifty sixty seventy eighty ninety'
const WORDS = new Map([
  ...SMALL_WORDS.split(' ').map((word, at) => [word, at + 1] as const),
  ...TENS_WORDS.split(' ').map((word, at) => [word, 10 * (at + 2)] as const),
  ['hundred', 100],
  ['thousand', 1000],
])
const HAN_DIGITS = '零一二三四五六七八九'
const HAN_UNITS: Readonly<Record<string, number>> = { 十: 10, 百: 100, 千: 1000, 万: 10_000 }
const ROMAN: Readonly<Record<string, number>> = { i: 1, v: 5, x: 10, l: 50, c: 100 }

const END = '(?![\\p{L}\\p{N}])'
const WORD = `(?:${[...WORDS.keys()].join('|')})${END}`
const WORDY = `${WORD}(?:(?:[\\s-]+and)?[\\s-]+${WORD})*`
const HAN = '[\\d零〇○一二两兩三四五六七八九十百千万萬]+'

const BESIDE_ITS_WORD = [
  // 第一回合 is a round and 第二节课 a lesson; a title may follow the number at once, as in 第三章回家.
  `第\\s*(${HAN})\\s*(?:[章话話]|回(?!合)|[节節](?![课課]))`,
  `제\\s*(\\d+)\\s*[장화회]${END}`,
  `^\\P{L}*?(\\d+)\\s*[장화]${END}`,
  `(?<!\\p{L})(?:บท|ตอน)(?:ที่)?\\s*(\\d+)`,
  '(?<!\\p{L})(?:chapter|ch\\.?|chương|hồi|chapitre|kapitel|cap[ií]tulo|capitolo|глава)[\\s_-]*' +
    `(\\d+${END}|[ivxlc]+${END}|${WORDY})`,
].map((source) => new RegExp(source, 'iu'))

const ALONE = [
  // "12", "XII.", "12. The Storm", "十二、灯塔", "Part Two · 12". A year is a name; "12.30" is a time, and "Li" a person.
  new RegExp(`(?:^| · )(\\d{1,3}|[IVXLC]+${END}|(?!\\d)${HAN})(?:$|\\s*[.:、](?!\\d)|\\s+[-–—]\\s)`, 'u'),
  new RegExp(`^(${WORDY})\\.?$`, 'iu'),
]

/** The number that a chapter's title gives it; null for a title without one, as of a prologue or a side story. */
export const numberInTitle = (title: string): number | null => numberBy([...BESIDE_ITS_WORD, ...ALONE], title)

/** Parts of the story that readers don't count among its chapters, in the languages in which books name them. */
const STORY_BESIDE = new RegExp(
  '^\\P{L}*(?:番外|(?:prolog(?:ue|o)?|prólogo|пролог|epilog(?:ue|o)?|épilogue|epílogo|эпилог|interlude|intermezzo|интерлюдия|' +
    'mở đầu|lời mở đầu|vĩ thanh|บทนำ|บทส่งท้าย|프롤로그|에필로그|외전|プロローグ|エピローグ|幕間|' +
    '序[章幕]|楔子|引子|尾[声聲]|[终終]章)(?!\\p{L}))',
  'iu',
)
/** What stands around a story, in most books that name such pages at all. */
const PAGES_AROUND = new RegExp(
  '^\\P{L}*(?:cover|title page|copyright|dedication|(?:table of )?contents|acknowledge?ments|about the author|' +
    'inhalt(?:sverzeichnis)?|impressum|widmung|danksagung|table des matières|sommaire|dédicace|remerciements|' +
    'índice|indice|dedicatoria|agradecimientos|содержание|оглавление|封面|扉页|版权(?:信息|页)?|目录|目次|奥付|표지|차례|판권|' +
    'mục lục|สารบัญ)\\P{L}*$',
  'iu',
)

/** Whether a title is that of a prologue, an epilogue or another part of the story that no chapter's number counts. */
export const isPrologue = (title: string): boolean => STORY_BESIDE.test(title.normalize('NFKC'))

/** Whether a title says that what it names is no chapter. */
export const isBesideChapters = (title: string): boolean => isPrologue(title) || PAGES_AROUND.test(title)

/** Whether a title says that it is a chapter, and which one: "Chapter 3" does, "Three" could be any name. */
export const isNumberedTitle = (title: string): boolean => numberBy(BESIDE_ITS_WORD, title) !== null

/** The number that a search means which says "812", "Chapter 812" or "第812章"; null for all others. */
export function numberWanted(query: string): number | null {
  const digits = /^\s*(\d+)\s*$/.exec(query)?.[1]
  return digits ? Number(digits) : numberBy(BESIDE_ITS_WORD, query)
}

/** By which its readers know a chapter, or else its author, who sees its place. */
export const numberOf = ({ title, orderIndex }: { title: string; orderIndex: number }): number =>
  numberInTitle(title) ?? orderIndex

/** Says no more than where the chapter stands. */
const PLACE = /^(?:正文|第\S+卷)?\P{L}*$/u

/** "第十二章 灯塔" as 12 and "灯塔", for a list that has a column for the numbers; null where one would say less than the title. */
export function splitTitle(title: string): { number: number; name: string } | null {
  const own = title.trim()
  const plain = plainSigns(own)
  const found = findNumeral([...BESIDE_ITS_WORD, ...ALONE], plain)
  if (!found?.[1] || !PLACE.test(plain.slice(0, found.index))) return null
  const end = found.index + found[0].length
  const name = own.slice(end).replace(/^[\s.,:、，。：\-–—]+/, '')
  // A sign that is several plain ones has moved the end.
  if (!name || plainSigns(own.slice(0, end)) !== plain.slice(0, end).trim()) return null
  return { number: valueOf(found[1].toLowerCase()), name }
}

function numberBy(patterns: readonly RegExp[], title: string): number | null {
  const numeral = findNumeral(patterns, plainSigns(title))?.[1]
  return numeral ? valueOf(numeral.toLowerCase()) : null
}

const plainSigns = (title: string): string =>
  title
    .normalize('NFKC')
    .replace(/[๐-๙]/g, (digit) => String(digit.charCodeAt(0) - 0x0e50))
    .trim()

function findNumeral(patterns: readonly RegExp[], plain: string): RegExpExecArray | null {
  if (/^\P{L}*番外/u.test(plain)) return null
  for (const pattern of patterns) {
    const found = pattern.exec(plain)
    if (found) return found
  }
  return null
}

function valueOf(numeral: string): number {
  if (/^\d+$/.test(numeral)) return Number(numeral)
  if (/^[ivxlc]+$/.test(numeral)) return romanValue(numeral)
  if (/^[a-z]/.test(numeral)) return wordValue(numeral)
  return hanValue(numeral)
}

function romanValue(numeral: string): number {
  const values = Array.from(numeral, (letter) => ROMAN[letter]!)
  return values.reduce((sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value), 0)
}

function wordValue(numeral: string): number {
  let total = 0
  for (const word of numeral.match(/[a-z]+/g)!) {
    const value = WORDS.get(word) ?? 0
    total = value >= 100 ? total * value : total + value
  }
  return total
}

/** Digits alone stand for themselves, as in 一〇五. */
function hanValue(numeral: string): number {
  let total = 0
  let digits = 0
  for (const sign of numeral
    .replace(/[〇○]/g, '零')
    .replace(/[两兩]/g, '二')
    .replace('萬', '万')) {
    const unit = HAN_UNITS[sign]
    if (unit === 10_000) total = (total + digits || 1) * unit
    else if (unit) total += (digits || 1) * unit
    else digits = digits * 10 + (/\d/.test(sign) ? Number(sign) : HAN_DIGITS.indexOf(sign))
    if (unit) digits = 0
  }
  return total + digits
}
