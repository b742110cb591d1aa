/*
 * Vietnamese remarks on assistant work from earlier in a conversation, such as drafts, links and
 * replaced entries.
 */
import type { earlier as source } from '../zh-CN/earlier.ts'

/**
 * Entries in lower case are fragments to set beside other text, while capitalised ones are
 * headings or sentences. Counts follow a colon, so 2 gives "đã liên kết: 2" and no counting word
 * has to agree with it.
 */
export const earlier = {
  'ai.assistant.earlier.drafted': 'mới lưu bản nháp',
  'ai.assistant.earlier.discarded': 'đã bỏ bản nháp',
  'ai.assistant.earlier.tooLong': 'Nội dung quá dài.',
  'ai.assistant.earlier.hidden': 'kể ở phần sau của sách',
  'ai.assistant.earlier.replacedBy': 'Được thay bằng',
  'ai.assistant.earlier.stale': 'đã cũ',
  'ai.assistant.earlier.superseded': 'đã được thay',
  'ai.assistant.earlier.unlinkedEvents': 'Sự kiện không có ai tham gia',
  'ai.assistant.earlier.linked': 'đã liên kết: {count}',
  'ai.assistant.earlier.notFound': 'không tìm thấy: {count}',
  'ai.assistant.earlier.continued': 'đã tiếp tục',
  'ai.assistant.earlier.above': 'Nội dung này ở phía trên trong cuộc trò chuyện. Cuộn lên đó để xem tại đây.',
  'ai.assistant.earlier.made': 'Nội dung đã thêm khi đó',
} satisfies Record<keyof typeof source, string>
