import { z } from 'zod'
import { CUSTOM_GENRE, PROJECT_GENRES, type ProjectGenre } from '../../../../shared/novel/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { ENGLISH_GENRES } from '../../../prompts/index.ts'

/** What pages call the genres, long and short, in every language, and what models call them. */
const WORDS: Record<ProjectGenre, string> = {
  玄幻修真:
    '玄幻|xianxia fantasy|fantasy|仙侠ファンタジー|仙侠|선협 판타지|선협|huyền huyễn tu chân|huyền huyễn|แฟนตาซีเทพเซียน|eastern fantasy|xianxia|xuanhuan|ファンタジー|판타지|kỳ ảo|แฟนตาซี',
  都市异能:
    '都市|urban fantasy|urban|現代異能|現代|현대 판타지|현대|đô thị dị năng|đô thị|พลังพิเศษในเมือง|ในเมือง|urban supernatural',
  赛博朋克: 'cyberpunk|サイバーパンク|사이버펑크|ไซเบอร์พังก์',
  悬疑惊悚:
    '悬疑|suspense and thriller|suspense|サスペンス・スリラー|サスペンス|미스터리·스릴러|미스터리|huyền nghi, giật gân|huyền nghi|ลึกลับระทึกขวัญ|ลึกลับ|suspense thriller|thriller|mystery|推理|ミステリー|추리|trinh thám|สืบสวน',
  科幻星际:
    '科幻|space sci-fi|sci-fi|宇宙sf|sf|우주 sf|viễn tưởng vũ trụ|viễn tưởng|ไซไฟอวกาศ|ไซไฟ|science fiction',
  古代言情:
    '言情|historical romance|romance|時代物ロマンス|ロマンス|시대물 로맨스|로맨스|ngôn tình cổ đại|ngôn tình|รักย้อนยุค|โรแมนซ์|ancient romance|恋愛|연애|lãng mạn',
  冒险: 'adventure|冒険|모험|phiêu lưu|ผจญภัย',
  历史: 'history|歴史|역사|lịch sử|ประวัติศาสตร์|historical|時代小説',
  克苏鲁: 'cthulhu mythos|クトゥルフ神話|크툴루 신화|thần thoại cthulhu|ตำนานคธูลู|cthulhu|eldritch',
  轻小说: 'light novel|ライトノベル|라이트노벨|ไลต์โนเวล',
  自定义: 'custom|カスタム|사용자 지정|tùy chỉnh|กำหนดเอง',
}

/** As models of authors with this interface hear of it. */
export const genreIn = (language: ToolScope['language'], genre: string): string =>
  language === 'zh-CN' ? genre : (ENGLISH_GENRES[genre as ProjectGenre] ?? 'custom')

const GENRES = new Map(
  PROJECT_GENRES.flatMap((genre) =>
    [genre, ...WORDS[genre].split('|')].map((word) => [word, genre] as const),
  ),
)
/** The longest first: "urban fantasy" is no "fantasy". */
const NAMES = [...GENRES.keys()].toSorted((one, other) => other.length - one.length).join('|')
const NAMED = new RegExp(`(?<!\\p{sc=Latin})(?:${NAMES})(?!\\p{sc=Latin})`, 'gu')

/** Also "cozy mystery" is clear; "historical mystery" could be either. */
function findGenre(words: string): ProjectGenre | undefined {
  const [genre, ...others] = new Set(
    words
      .toLowerCase()
      .match(NAMED)
      ?.map((name) => GENRES.get(name)),
  )
  return others.length === 0 ? genre : undefined
}

/** A genre as a model names it. What none of those that a novel can have is meant by goes back to it, with their list. */
export const genreField = (language: ToolScope['language']) => {
  const choice = `One of: ${PROJECT_GENRES.map((genre) => genreIn(language, genre)).join(', ')}.`
  return z
    .string()
    .max(100)
    .refine((words) => words === '' || findGenre(words) !== undefined, choice)
    .describe(choice)
}

export const genreFrom = (words: string): ProjectGenre => findGenre(words) ?? CUSTOM_GENRE
