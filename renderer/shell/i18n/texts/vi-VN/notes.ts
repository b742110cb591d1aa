/*
 * Supplies the Vietnamese texts for the author's note on a chapter and the reminder of where to
 * resume writing.
 */
import type { notes as source } from '../zh-CN/notes.ts'

/**
 * editor.authorNote.saveFailed says both that the chapter lacks the note and that the text is kept
 * here; dropping the second half would suggest it was lost. {text} is already quoted.
 */
export const notes = {
  'editor.authorNote.label': 'Lời tác giả',
  'editor.authorNote.placeholder': 'Điều bạn muốn nói với độc giả',
  'editor.authorNote.hint': 'Đăng cùng chương, không nằm trong nội dung chương.',
  'editor.authorNote.loadFailed': 'Không đọc được lời tác giả.',
  'editor.authorNote.saveFailed': 'Chưa lưu vào chương. Nội dung vẫn được giữ ở đây.',
  'editor.authorNote.other': 'Ở đây còn từng viết: “{text}”',
  'product.resume.title': 'Lần sau viết tiếp',
  'product.resume.placeholder': 'Lần sau bạn viết tiếp từ đâu?',
  'product.resume.scope': 'Một ghi chú cho cả tác phẩm, thấy ngay khi mở.',
  'product.resume.saved': 'Đã lưu',
  'product.resume.save': 'Lưu',
} satisfies Record<keyof typeof source, string>
