/*
 * Supplies the Vietnamese genre names, one for each genre key of the zh-CN section.
 */
import type { genres as source } from '../zh-CN/genres.ts'

/**
 * Some narrow names extend a broad one, as "Viễn tưởng vũ trụ" does "Viễn tưởng", so keep them
 * distinguishable. Rename only the text: changing a key breaks the match with zh-CN and fails the
 * type check.
 */
export const genres = {
  'dashboard.genre.xianxia': 'Huyền huyễn tu chân',
  'dashboard.genre.scifiSpace': 'Viễn tưởng vũ trụ',
  'dashboard.genre.cyberpunk': 'Cyberpunk',
  'dashboard.genre.suspenseThriller': 'Huyền nghi, giật gân',
  'dashboard.genre.urbanFantasy': 'Đô thị dị năng',
  'dashboard.genre.history': 'Lịch sử',
  'dashboard.genre.ancientRomance': 'Ngôn tình cổ đại',
  'dashboard.genre.adventure': 'Phiêu lưu',
  'dashboard.genre.cthulhu': 'Thần thoại Cthulhu',
  'dashboard.genre.lightNovel': 'Light novel',
  'dashboard.genre.custom': 'Tùy chỉnh',
  'dashboard.genre.fantasy': 'Huyền huyễn',
  'dashboard.genre.scifi': 'Viễn tưởng',
  'dashboard.genre.mystery': 'Huyền nghi',
  'dashboard.genre.urban': 'Đô thị',
  'dashboard.genre.romance': 'Ngôn tình',
} satisfies Record<keyof typeof source, string>
