/*
 * Vietnamese texts for the assistant's helper agents: their states and results, the messages sent
 * to them, and the request to let one write a chapter. All are plain strings, and values such as
 * {count}, {number} and {title} are left in braces.
 */
import type { helpers as source } from '../zh-CN/helpers.ts'

/**
 * The message texts speak of reading rather than of the key's word: messageAccepted reads "not
 * read yet", messageHandled "read". mayWrite is what the author is told about permission: the
 * helper writes its own chapter without asking each time, also when given more work later, and may
 * only read other chapters and the story settings. It has to change whenever those rights change.
 */
export const helpers = {
  'ai.assistant.subagent.title': 'Agent phụ',
  'ai.assistant.subagent.open': 'Xem bên cạnh cuộc trò chuyện nó đang làm gì',
  'ai.assistant.subagent.directoryTitle': 'Agent phụ',
  'ai.assistant.subagent.statusRunning': 'Đang làm',
  'ai.assistant.subagent.waitingParent': 'Đang chờ trả lời',
  'ai.assistant.subagent.resultCompleted': 'Đã xong',
  'ai.assistant.subagent.resultPartial': 'Xong một phần',
  'ai.assistant.subagent.resultBlocked': 'Không thể làm tiếp',
  'ai.assistant.subagent.resultFailed': 'Thất bại',
  'ai.assistant.subagent.resultCancelled': 'Đã dừng',
  'ai.assistant.subagent.statusInterrupted': 'Bị gián đoạn',
  'ai.assistant.subagent.leftBehind': 'Khi bạn gửi tin nhắn tiếp theo, trợ lý AI có thể cho nó làm tiếp.',
  'ai.assistant.subagent.asksYou':
    'Có agent phụ đang chờ Trợ lý AI trả lời. Khi bạn gửi tin nhắn tiếp theo, Trợ lý AI sẽ trả lời nó trước.',
  'ai.assistant.subagent.waitCollected': 'Kết quả của agent phụ: {count}',
  'ai.assistant.subagent.notStopped': 'Chưa dừng được. Hãy thử lại.',
  'ai.assistant.subagent.messageAccepted': 'Chưa đọc',
  'ai.assistant.subagent.messageHandled': 'Đã đọc',
  'ai.assistant.subagent.messageClosed': 'Kết thúc trước khi có ai đọc',
  'ai.assistant.subagent.spawnTitle': 'Để agent phụ viết chương {number}',
  'ai.assistant.subagent.chapterField': 'Chương',
  'ai.assistant.subagent.briefField': 'Lời giao việc',
  'ai.assistant.subagent.hasText': '{title}, đã có nội dung',
  'ai.assistant.subagent.hasNoText': '{title}, chưa có nội dung',
  'ai.assistant.subagent.mayWrite':
    'Nó viết thẳng nội dung chương này mà không hỏi lại từng lần, kể cả khi được giao làm tiếp sau này. Các chương khác và thiết lập truyện nó chỉ được đọc.',
} satisfies Record<keyof typeof source, string>
