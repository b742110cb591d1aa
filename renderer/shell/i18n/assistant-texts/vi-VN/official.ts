/*
 * Vietnamese texts for the official reports and writing templates shown next to the author's own.
 * They cover the filters, copying a template, and what to say when the official ones are missing.
 */
import type { official as source } from '../zh-CN/official.ts'

/**
 * reports.official and reports.one share one wording here but remain separate keys. Needing to
 * sign in, failing to read and having no templates each get their own text, so a failure is not
 * mistaken for an empty list.
 */
export const official = {
  'official.origin': 'Nguồn',
  'official.reports.all': 'Tất cả báo cáo',
  'official.reports.mine': 'Báo cáo của tôi',
  'official.reports.official': 'Báo cáo chính thức',
  'official.reports.one': 'Báo cáo chính thức',
  'official.reports.partial': 'Có thể còn thiếu vài báo cáo chính thức.',
  'official.reports.unavailable': 'Không thể đọc báo cáo chính thức. Vui lòng thử lại sau.',
  'official.reports.openFailed': 'Không thể mở báo cáo chính thức này. Vui lòng thử lại sau.',
  'official.templates.mine': 'Mẫu của tôi',
  'official.templates.official': 'Mẫu chính thức',
  'official.templates.signIn': 'Đăng nhập để xem các mẫu chính thức.',
  'official.templates.unavailable': 'Không thể đọc các mẫu chính thức. Vui lòng thử lại sau.',
  'official.templates.empty': 'Chưa có mẫu chính thức nào.',
  'official.templates.ofReport': 'Mẫu sáng tác làm từ báo cáo này',
  'official.templates.copy': 'Chép vào mẫu của tôi',
  'official.templates.readOnly': 'Muốn sửa, trước hết cần chép lại.',
  'official.templates.copyFailed': 'Không thể chép mẫu này. Vui lòng thử lại sau.',
} satisfies Record<keyof typeof source, string>
