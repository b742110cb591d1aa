import type { drafts as source } from '../zh-CN/drafts.ts'

export const drafts = {
  'ai.assistant.drafts.title': 'Cập nhật ghi chép truyện còn dở',
  'ai.assistant.drafts.loadFailed': 'Chưa đọc được các cập nhật còn dở.',
  'ai.assistant.drafts.open': 'Ghi chép truyện của {title} chưa cập nhật xong',
  'ai.assistant.drafts.askContinue': 'Tiếp tục',
  'ai.assistant.drafts.request': 'Hãy cập nhật xong ghi chép truyện của chương này.',
  'ai.assistant.drafts.discard': 'Bỏ',
  'ai.assistant.drafts.confirmDiscard': 'Bỏ hẳn',
  'ai.assistant.drafts.discardFailed': 'Chưa bỏ được. Vui lòng thử lại.',
  'ai.assistant.drafts.showMore': 'Còn {count} mục',
  'ai.assistant.drafts.showFewer': 'Thu gọn',
} satisfies Record<keyof typeof source, string>
