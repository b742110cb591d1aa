/*
 * Vietnamese texts for unfinished work, covering updates to the story notes as well as drafts and
 * research notes left from before.
 */
import type { drafts as source } from '../zh-CN/drafts.ts'

/**
 * request, finish and finishBook are whole instructions worded for the assistant, not labels, so
 * they need to make sense as messages. request says "this chapter" and has no {title}, so the
 * chapter must be clear from elsewhere. showMore with 3 reads "Còn 3 mục".
 */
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
  'ai.assistant.drafts.leftTitle': 'Còn dở từ trước',
  'ai.assistant.drafts.left': 'Còn dở: {title}',
  'ai.assistant.drafts.leftNotes': 'Ghi chú nghiên cứu về {title}',
  'ai.assistant.drafts.finish': 'Hãy đọc bản nháp còn dở “{title}” và viết cho xong.',
  'ai.assistant.drafts.finishBook': 'Hãy đọc ghi chú nghiên cứu về “{title}” rồi đọc tiếp cuốn sách.',
} satisfies Record<keyof typeof source, string>
