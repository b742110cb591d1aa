/*
 * Words the Thai template list, including its search box and its empty, no-match and error states.
 */
import type { templatePages as source } from '../zh-CN/template-pages.ts'

/**
 * The empty text also explains what a template is for.
 */
export const templatePages = {
  'templates.create': 'เทมเพลตใหม่',
  'templates.list.search': 'ค้นหาเทมเพลต',
  'templates.list.empty': 'ยังไม่มีเทมเพลต เทมเพลตเก็บโครงของนิยายไว้ เปลี่ยนชื่อไม่กี่ชื่อก็เขียนเรื่องใหม่ได้',
  'templates.list.noMatches': 'ไม่พบเทมเพลต',
  'templates.list.failed': 'อ่านเทมเพลตไม่ได้',
} satisfies Record<keyof typeof source, string>
