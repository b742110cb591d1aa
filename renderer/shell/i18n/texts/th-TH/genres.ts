/*
 * Supplies the Thai genre names, one for each genre key of the zh-CN section.
 */
import type { genres as source } from '../zh-CN/genres.ts'

/**
 * Broad and narrow genres stand side by side, such as "ไซไฟ" and "ไซไฟอวกาศ", so each name must
 * stay distinct. The keys begin with dashboard, but the dashboard section is separate and is
 * spread after this one.
 */
export const genres = {
  'dashboard.genre.xianxia': 'แฟนตาซีเทพเซียน',
  'dashboard.genre.scifiSpace': 'ไซไฟอวกาศ',
  'dashboard.genre.cyberpunk': 'ไซเบอร์พังก์',
  'dashboard.genre.suspenseThriller': 'ลึกลับระทึกขวัญ',
  'dashboard.genre.urbanFantasy': 'พลังพิเศษในเมือง',
  'dashboard.genre.history': 'ประวัติศาสตร์',
  'dashboard.genre.ancientRomance': 'รักย้อนยุค',
  'dashboard.genre.adventure': 'ผจญภัย',
  'dashboard.genre.cthulhu': 'ตำนานคธูลู',
  'dashboard.genre.lightNovel': 'ไลต์โนเวล',
  'dashboard.genre.custom': 'กำหนดเอง',
  'dashboard.genre.fantasy': 'แฟนตาซี',
  'dashboard.genre.scifi': 'ไซไฟ',
  'dashboard.genre.mystery': 'ลึกลับ',
  'dashboard.genre.urban': 'ในเมือง',
  'dashboard.genre.romance': 'โรแมนซ์',
} satisfies Record<keyof typeof source, string>
