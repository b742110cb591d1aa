import { numberInTitle, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { columnsOf } from '../../../shared/text/index.ts'

const NUMBER_WORD =
  '(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|thirteen|fourteen|fifteen|sixteen|' +
  'seventeen|eighteen|nineteen|twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety|hundred|thousand)'
const ROMAN = '[ivxlcdm]+'
/** Ends the head of a heading where the next letter could make another word of it. */
const END = '(?=$|[\\s:：.\\-–—])'

const heading = (heads: string[], flags = '') => new RegExp(`^\\s*(?:${heads.join('|')}).*$`, flags)

/** How the heading of a chapter or volume begins, for one line in its composed Unicode form. */
export const CHAPTER_PATTERNS: Readonly<Record<ProjectLanguage, RegExp>> = {
  'zh-CN': heading([
    // 第二节课 is a lesson.
    '第\\s*[0-9０-９零〇○一二三四五六七八九十百千两]+\\s*(?:[章卷]|节(?!课))',
    '(?:序章|楔子|尾声|番外篇?)(?![\\u4e00-\\u9fff])',
  ]),
  'en-US': heading(
    [
      `(?:chapter|part|book|volume)\\s+(?:[0-9]+|${ROMAN}|${NUMBER_WORD}(?:[\\s-]+(?:${NUMBER_WORD}|and))*)${END}`,
      `(?:prologue|epilogue)${END}`,
    ],
    'i',
  ),
  'ja-JP': heading([
    '第\\s*[0-9０-９〇○一二三四五六七八九十百千]+\\s*[章話部節巻]',
    `(?:序章|終章|プロローグ|エピローグ)${END}`,
  ]),
  'ko-KR': heading([`(?:제\\s*)?[0-9０-９]+\\s*[장화부권]${END}`, `(?:프롤로그|에필로그)${END}`]),
  'vi-VN': heading(
    [
      `(?:chương|phần|quyển)\\s+(?:[0-9]+|${ROMAN})${END}`,
      // Kết quả is what came of something.
      `(?:mở đầu|lời mở đầu|kết(?!\\s+quả))${END}`,
    ],
    'iu',
  ),
  'th-TH': heading([
    // ตอน 5 โมง and ตอน 10.30 น. are times of day, ตอน 5 ขวบ is an age.
    `(?:บท|ตอน|ภาค|เล่ม)(?:ที่)?\\s*[0-9๐-๙]+${END}(?!(?:[.:][0-9๐-๙]+)?\\s*(?:โมง|ทุ่ม|นาฬิกา|น\\.(?![ก-ฮ]\\.)|ขวบ))`,
    `(?:บทนำ|บทส่งท้าย)${END}`,
  ]),
}

export const DEFAULT_CHAPTER_RE: RegExp = CHAPTER_PATTERNS['zh-CN']

const LONGEST_HEADING = 100
const CLAUSE_END = /[^.][.,;。．，；]["'”’」』)）]*$/
/** Old books have a full stop behind the number: "CHAPTER IV." */
const NUMBER_ONLY = /^\S+(?:\s+\S+)?\.$/
/**
 * Others behind the title, too: "CHAPTER IV. The Storm." Prose goes on in small letters, "Part One — the easy part — was over",
 * or with a long dash, and has other words than a number in front: "12화 끝. 다음 화에 계속됩니다."
 */
const WHOLE_TITLE =
  /^(?:第[^章節节卷話部巻]+[章節节卷話部巻]|[^\s第\p{Ll}]\S*\s+[\p{Lu}\p{N}][\p{L}\p{N}-]*)(?:\s*\.?[.:：—–]|\s+-\s)(?![.—–]|(?<=\p{N}.)\p{N}|\s*\p{Ll}).*[.。．]["'”’」』)）]*$/u
/** Titles ask and call out, too. Prose does where it runs on behind the number: without a capital, or at length. */
const CALL_END = /[?!…？！]["'”’」』)）]*$/
const RUNS_ON = /^(?:\S+\s+[\p{L}\p{N}]+\s+\p{Ll}|第[^章节節卷話部巻]+[章节節卷話部巻][^\s:：.·—–-].{11})/u
/** In "Part I had forgotten" the number is a person. */
const PERSON = /^\S+\s+I\s+[a-z]/

/**
 * Whether a line is the heading of a chapter or volume. What only begins like one is prose: it is long, or ends as a clause
 * does.
 */
export const isHeading = (line: string, language: ProjectLanguage): boolean =>
  isHeadingLike(line, CHAPTER_PATTERNS[language], language)

function isHeadingLike(line: string, pattern: RegExp, language: ProjectLanguage): boolean {
  if (!pattern.test(line)) return false
  const text = line.trim()
  if ((language === 'en-US' && PERSON.test(text)) || (CALL_END.test(text) && RUNS_ON.test(text))) return false
  const isClause = CLAUSE_END.test(text) && !NUMBER_ONLY.test(text) && !WHOLE_TITLE.test(text)
  return columnsOf(text) <= LONGEST_HEADING && !isClause
}

const VOLUMES: Readonly<Record<ProjectLanguage, RegExp>> = {
  'zh-CN': /^第[^章节]+卷/,
  'en-US': /^(?:part|book|volume)\b/i,
  'ja-JP': /^第[^章話節]+[部巻]/,
  'ko-KR': /^(?:제\s*)?[0-9０-９]+\s*[부권]/,
  'vi-VN': /^(?:phần|quyển)\s/i,
  'th-TH': /^(?:ภาค|เล่ม)/,
}

/** Whether a heading names several chapters together. */
export const isVolumeHeading = (line: string, language: ProjectLanguage): boolean =>
  isHeading(line, language) && VOLUMES[language].test(line.trim())

/** Whether a heading counts a chapter of the story, which a prologue is not. */
export const isChapterNumber = (line: string, language: ProjectLanguage): boolean =>
  isHeading(line, language) && !isVolumeHeading(line, language) && numberInTitle(line) !== null

/** What files from serial platforms have in front of a heading: "☆、第一章", "正文 第一章", "*** Chapter 1 ***". */
const ORNAMENTS = /^(?:[^\p{L}\p{N}“‘「『"']|正文卷?)+/u
/** Old novels count in 回, and side stories are counted on their own. */
const SERIAL_PATTERN =
  /^(?:第\s*[\d零〇○一二三四五六七八九十百千两]+\s*回(?!合)|番外篇?\s*[\d一二三四五六七八九十]+)/

/** Japanese libraries write into a text, in such brackets, how it was printed: "一［＃「一」は中見出し］" is a heading. */
const PRINTERS_NOTE = /［＃[^］]*］/g
const NOTED_HEADING = /\S.*見出し］\s*$/
export const withoutPrintersNotes = (line: string): string => line.replace(PRINTERS_NOTE, '')

/** Whether a line is a heading where none reads as usual. */
export function isSerialHeading(line: string, language: ProjectLanguage): boolean {
  if (line.length > 2 * LONGEST_HEADING) return false
  const plain = line.replace(ORNAMENTS, '')
  return (
    isHeading(plain, language) ||
    (language === 'zh-CN' && isHeadingLike(plain, SERIAL_PATTERN, language)) ||
    NOTED_HEADING.test(line)
  )
}
