/*
 * Korean names for the genres a work can have, held to the zh-CN key set.
 */
import type { genres as source } from '../zh-CN/genres.ts'

/**
 * Close pairs are separate keys with separate names, as with urban and urbanFantasy. The fantasy
 * key reads 선협, not a general word for fantasy.
 */
export const genres = {
  'dashboard.genre.xianxia': '선협 판타지',
  'dashboard.genre.scifiSpace': '우주 SF',
  'dashboard.genre.cyberpunk': '사이버펑크',
  'dashboard.genre.suspenseThriller': '미스터리·스릴러',
  'dashboard.genre.urbanFantasy': '현대 판타지',
  'dashboard.genre.history': '역사',
  'dashboard.genre.ancientRomance': '시대물 로맨스',
  'dashboard.genre.adventure': '모험',
  'dashboard.genre.cthulhu': '크툴루 신화',
  'dashboard.genre.lightNovel': '라이트노벨',
  'dashboard.genre.custom': '사용자 지정',
  'dashboard.genre.fantasy': '선협',
  'dashboard.genre.scifi': 'SF',
  'dashboard.genre.mystery': '미스터리',
  'dashboard.genre.urban': '현대',
  'dashboard.genre.romance': '로맨스',
} satisfies Record<keyof typeof source, string>
