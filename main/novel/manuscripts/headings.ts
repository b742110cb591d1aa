import type { ProjectLanguage } from '../../../shared/novel/index.ts'

const NUMBER_WORD =
  '(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|thirteen|fourteen|fifteen|sixteen|' +
  'seventeen|eighteen|nineteen|twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety|hundred|thousand)'
const ROMAN = '[ivxlcdm]+'
/** Ends the head of a heading where the next letter could make another word of it. */
const END = '(?=$|[\\s:：.\\-–—])'

const heading = (heads: string[], flags = '') => new RegExp(`^\\s*(?:${heads.join('|')}).*$`, flags)

/** How the heading of a chapter begins, for one line in its composed Unicode form. */
export const CHAPTER_PATTERNS: Readonly<Record<ProjectLanguage, RegExp>> = {
  'zh-CN': heading([
    // 第二节课 is a lesson.
    '第\\s*[0-9零一二三四五六七八九十百千两]+\\s*(?:[章卷]|节(?!课))',
    '(?:序章|楔子|尾声|番外篇?)(?![\\u4e00-\\u9fff])',
  ]),
  'en-US': heading(
    [
      `(?:chapter|part|book)\\s+(?:[0-9]+|${ROMAN}|${NUMBER_WORD}(?:[\\s-]+(?:${NUMBER_WORD}|and))*)${END}`,
      `(?:prologue|epilogue)${END}`,
    ],
    'i',
  ),
  'ja-JP': heading([
    '第\\s*[0-9０-９一二三四五六七八九十百千]+\\s*[章話部節]',
    `(?:序章|終章|プロローグ|エピローグ)${END}`,
  ]),
  'ko-KR': heading([`(?:제\\s*)?[0-9０-９]+\\s*[장화부]${END}`, `(?:프롤로그|에필로그)${END}`]),
  'vi-VN': heading(
    [`(?:chương|phần|quyển)\\s+(?:[0-9]+|${ROMAN})${END}`, `(?:mở đầu|lời mở đầu|kết)${END}`],
    'iu',
  ),
  'th-TH': heading([`(?:บท|ตอน|ภาค)(?:ที่)?\\s*[0-9๐-๙]+${END}`, `(?:บทนำ|บทส่งท้าย)${END}`]),
}

export const DEFAULT_CHAPTER_RE: RegExp = CHAPTER_PATTERNS['zh-CN']
