/*
 * Vietnamese texts for showing how full a conversation is, for shortening its older part, and for
 * editing a message or renaming the conversation. The Chinese table is imported as a type only, so
 * nothing of it is loaded at run time through this module; it just supplies the key set that
 * `satisfies` checks.
 */
import type { conversationLength as source } from '../zh-CN/conversation-length.ts'

/**
 * {count} means tokens in contextTokens but dropped answers in editHint. Both wordings suit any
 * number, so no plural form is needed: 1 gives "1 token" and 5 gives "5 token". An estimated use
 * and an unknown maximum have texts of their own, so neither reads as a measured figure. editHint
 * must keep its last sentence, which tells the author that restarting from a message does not undo
 * changes in the work.
 */
export const conversationLength = {
  'ai.assistant.contextUsage': 'Cuộc trò chuyện đã đầy đến đâu',
  'ai.assistant.contextTokens': '{count} token',
  'ai.assistant.contextUsed': 'Đang dùng',
  'ai.assistant.contextEstimated': 'Đang dùng (ước tính)',
  'ai.assistant.contextMax': 'Chứa được',
  'ai.assistant.contextMaxUnknown': 'Chưa rõ',
  'ai.assistant.contextPercent': 'Đã đầy',
  'ai.assistant.contextNearFull': 'Gần đầy. Phần cũ sắp được rút gọn.',
  'ai.assistant.contextLearned': 'Máy chủ nhận được ít hơn mức ghi trong cài đặt.',
  'ai.assistant.contextPendingAfterCompact':
    'Phần cũ vừa được rút gọn. Câu trả lời tiếp theo sẽ cho biết còn bao nhiêu chỗ.',
  'ai.assistant.runCumulative': 'Câu trả lời này đến giờ',
  'ai.assistant.runCumulativeHint': 'Mỗi bước đều đọc lại cuộc trò chuyện và đều được tính.',
  'ai.assistant.compact.name': 'Rút gọn cuộc trò chuyện',
  'ai.assistant.compact.description': 'Tóm tắt phần cũ rồi trò chuyện tiếp',
  'ai.assistant.compact.done': 'Đã rút gọn phần cũ cho trợ lý. Mọi nội dung vẫn còn ở đây.',
  'ai.assistant.compact.nothing':
    'Chưa rút gọn: cuộc trò chuyện còn ngắn hoặc không có mô hình nào làm được.',
  'ai.assistant.compact.failed': 'Không thể rút gọn cuộc trò chuyện. Vui lòng thử lại.',
  'ai.assistant.message.edit': 'Sửa tin nhắn này',
  'ai.assistant.message.editLabel': 'Tin nhắn đã sửa',
  'ai.assistant.message.editHint':
    'Bắt đầu lại từ đây. Số câu trả lời bị bỏ: {count}. Thay đổi trong tác phẩm vẫn giữ nguyên.',
  'ai.assistant.message.editCompactHint': 'Hãy dùng lệnh này trong tin nhắn mới.',
  'ai.assistant.message.editFailed': 'Không thể gửi tin nhắn đã sửa. Vui lòng thử lại.',
  'ai.assistant.session.rename': 'Đổi tên',
  'ai.assistant.session.renameTitle': 'Đặt tên cuộc trò chuyện',
  'ai.assistant.session.titleLabel': 'Tên cuộc trò chuyện',
  'ai.assistant.session.renameFailed': 'Không thể đổi tên cuộc trò chuyện. Vui lòng thử lại.',
} satisfies Record<keyof typeof source, string>
