/*
 * Vietnamese texts for the list of writing templates, with separate wording for no templates yet,
 * no search match and a failed read.
 */
import type { templatePages as source } from '../zh-CN/template-pages.ts'

export const templatePages = {
  'templates.create': 'Mẫu mới',
  'templates.list.search': 'Tìm mẫu',
  'templates.list.empty':
    'Chưa có mẫu nào. Mẫu giữ thiết kế của một tiểu thuyết: đổi vài cái tên là viết được cuốn khác.',
  'templates.list.noMatches': 'Không tìm thấy mẫu.',
  'templates.list.failed': 'Không đọc được các mẫu.',
} satisfies Record<keyof typeof source, string>
