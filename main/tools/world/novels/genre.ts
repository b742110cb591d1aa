import { z } from 'zod'
import { PROJECT_GENRES, type ProjectGenre } from '../../../../shared/novel/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { toProjectGenre } from '../../../novel/index.ts'
import { ENGLISH_GENRES } from '../../../prompts/index.ts'

/** What pages call the genres, long and short, in every language, and what models call them. */
const WORDS: Partial<Record<ProjectGenre, string>> = {
  玄幻修真:
    '玄幻|xianxia fantasy|fantasy|仙侠ファンタジー|仙侠|선협 판타지|선협|huyền huyễn tu chân|huyền huyễn|แฟนตาซีเทพเซียน|eastern fantasy|xianxia|xuanhuan',
  都市异能:
    '都市|urban fantasy|urban|現代異能|現代|현대 판타지|현대|đô thị dị năng|đô thị|พลังพิเศษในเมือง|ในเมือง|urban supernatural',
  赛博朋克: 'cyberpunk|サイバーパンク|사이버펑크|ไซเบอร์พังก์',
  悬疑惊悚:
    '悬疑|suspense and thriller|suspense|サスペンス・スリラー|サスペンス|미스터리·스릴러|미스터리|huyền nghi, giật gân|huyền nghi|ลึกลับระทึกขวัญ|ลึกลับ|suspense thriller|thriller|mystery',
  科幻星际:
    '科幻|space sci-fi|sci-fi|宇宙sf|sf|우주 sf|viễn tưởng vũ trụ|viễn tưởng|ไซไฟอวกาศ|ไซไฟ|science fiction',
  古代言情:
    '言情|historical romance|romance|時代物ロマンス|ロマンス|시대물 로맨스|로맨스|ngôn tình cổ đại|ngôn tình|รักย้อนยุค|โรแมนซ์|ancient romance',
  冒险: 'adventure|冒険|모험|phiêu lưu|ผจญภัย',
  历史: 'history|歴史|역사|lịch sử|ประวัติศาสตร์|historical',
  克苏鲁: 'cthulhu mythos|クトゥルフ神話|크툴루 신화|thần thoại cthulhu|ตำนานคธูลู|cthulhu|eldritch',
  轻小说: 'light novel|ライトノベル|라이트노벨|ไลต์โนเวล',
}

/** As models of authors with this interface hear of it. */
export const genreIn = (language: ToolScope['language'], genre: string): string =>
  language === 'zh-CN' ? genre : (ENGLISH_GENRES[genre as ProjectGenre] ?? 'custom')

/** A genre as a model names it. Those that a novel can have stand beside it: anything else would become the last one. */
export const genreField = (language: ToolScope['language']) =>
  z
    .string()
    .max(100)
    .describe(`One of: ${PROJECT_GENRES.map((genre) => genreIn(language, genre)).join(', ')}.`)

const GENRES = new Map(
  Object.entries(WORDS).flatMap(([genre, words]) =>
    words.split('|').map((word) => [word, genre as ProjectGenre]),
  ),
)

export const genreFrom = (word: string): ProjectGenre => {
  const given = word.trim()
  return GENRES.get(given.toLowerCase()) ?? toProjectGenre(given)
}
