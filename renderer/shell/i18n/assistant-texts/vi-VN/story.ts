/*
 * Vietnamese texts for what the assistant looks up or proposes in the story notes: characters'
 * knowledge, promises, states, events and plotlines.
 */
import type { story as source } from '../zh-CN/story.ts'

/**
 * promisesOpened and promises differ: the second is about promises that have come due, and due
 * names the chapter, so 12 gives "đến chương 12". toReview and undecided put {count} after a
 * colon, while more sets it inside the phrase.
 */
export const story = {
  'ai.assistant.story.scene': 'Mở đầu của {title}',
  'ai.assistant.story.knows': 'Những gì {title} biết',
  'ai.assistant.story.checked': 'Kiểm tra câu chữ của {title}',
  'ai.assistant.story.review': 'Xem lại ghi chép truyện của {title}',
  'ai.assistant.story.toReview': 'cần xem lại: {count}',
  'ai.assistant.story.promisesOpened': 'Lời hứa',
  'ai.assistant.story.draft': 'Soạn bản cập nhật ghi chép truyện',
  'ai.assistant.story.undecided': 'chưa quyết định: {count}',
  'ai.assistant.story.nothing': 'Chưa có ghi chép nào.',
  'ai.assistant.story.more': 'và {count} mục khác',
  'ai.assistant.story.promises': 'Lời hứa đến hạn',
  'ai.assistant.story.due': 'đến chương {order}',
  'ai.assistant.story.states': 'Trạng thái',
  'ai.assistant.story.beliefs': 'Nhận thức',
  'ai.assistant.story.events': 'Sự kiện',
  'ai.assistant.story.awareness': 'Hiểu biết',
  'ai.assistant.story.plotlines': 'Tuyến truyện',
  'ai.assistant.story.aware': 'đã biết',
  'ai.assistant.story.unaware': 'chưa biết',
} satisfies Record<keyof typeof source, string>
