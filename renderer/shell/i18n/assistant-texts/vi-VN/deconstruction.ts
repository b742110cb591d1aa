/*
 * Vietnamese texts for taking a book apart: the tips shown before the analysis, and the names of
 * the steps that write a research report or a writing template. Both groups live in one object and
 * are told apart by key prefix alone.
 */
import type { deconstruction as source } from '../zh-CN/deconstruction.ts'

/**
 * The two label keys head the tips: materialsLabel asks what is needed, focusLabel what to look
 * at. The tips limit what a report claims: given part of a book, it speaks of that part only, and
 * for web sources it states how far the reading went.
 */
export const deconstruction = {
  'deconstruction.tips.title': 'Trước khi phân tích tác phẩm',
  'deconstruction.tips.materialsLabel': 'Cần gì',
  'deconstruction.tips.localRecommendation': 'Tốt nhất là tệp chứa toàn bộ sách.',
  'deconstruction.tips.materials': 'Nếu chỉ có một phần, báo cáo cũng chỉ nói về phần đó.',
  'deconstruction.tips.focusLabel': 'Muốn xem gì',
  'deconstruction.tips.focus': 'Hãy nói điều bạn muốn học, như cách mở đầu hay cách dựng nhân vật.',
  'deconstruction.tips.webNotice':
    'Sách trên trang web thường không đầy đủ. Báo cáo sẽ ghi rõ đã đọc đến đâu.',
  'ai.assistant.deconstruction.saveDraft': 'Soạn báo cáo nghiên cứu',
  'ai.assistant.deconstruction.publish': 'Hoàn thành báo cáo nghiên cứu',
  'ai.assistant.deconstruction.review': 'Xem báo cáo nghiên cứu',
  'ai.assistant.deconstruction.templateBegin': 'Bắt đầu mẫu sáng tác',
  'ai.assistant.deconstruction.templateEdit': 'Sửa mẫu sáng tác',
  'ai.assistant.deconstruction.templatePublish': 'Lưu mẫu sáng tác',
  'ai.assistant.deconstruction.mechanismSave': 'Ghi phương pháp vào mẫu',
  'ai.assistant.deconstruction.componentSave': 'Thêm vào mẫu',
  'ai.assistant.deconstruction.componentRemove': 'Bỏ khỏi mẫu',
  'ai.assistant.deconstruction.componentRead': 'Xem nội dung mẫu',
} satisfies Record<keyof typeof source, string>
