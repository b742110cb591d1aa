/*
 * Vietnamese texts for having other models write further versions of a chapter and choosing one.
 * Most of them explain why a version could not be started or kept.
 */
import type { versions as source } from '../zh-CN/versions.ts'

/**
 * The part after `refused.` is written in snake_case, unlike the keys around it, and has to match
 * the Chinese table letter for letter or the type check fails. noWrite and write_failed are
 * different events: in the first the model produced no chapter text, in the second the result
 * could not be saved.
 */
export const versions = {
  'ai.assistant.fork.entry': 'Xem thêm bản khác',
  'ai.assistant.fork.title': 'Các bản',
  'ai.assistant.fork.count': 'Tổng số bản',
  'ai.assistant.fork.entryHint': 'Tính cả bản đã viết.',
  'ai.assistant.fork.tryOtherModels': 'Cho mô hình khác cùng viết',
  'ai.assistant.fork.start': 'Bắt đầu viết',
  'ai.assistant.fork.noWrite': 'Mô hình không viết ra nội dung chương.',
  'ai.assistant.fork.landed': 'Bạn đã chọn bản này.',
  'ai.assistant.fork.refused.anchor_not_found': 'Thay đổi này không còn nữa.',
  'ai.assistant.fork.refused.anchor_not_a_prose_write': 'Chỉ chương do trợ lý viết mới có thêm bản khác.',
  'ai.assistant.fork.refused.anchor_already_settled': 'Thay đổi này đã được quyết định rồi.',
  'ai.assistant.fork.refused.anchor_context_expired':
    'Ngữ cảnh lúc viết chương này không còn, nên không thể có thêm bản khác.',
  'ai.assistant.fork.refused.anchor_protocol_unsupported':
    'Giao diện của mô hình này chưa hỗ trợ thêm bản khác.',
  'ai.assistant.fork.refused.baseline_drifted':
    'Nội dung chương đã được sửa. Hãy nhờ trợ lý viết lại từ nội dung chương hiện tại.',
  'ai.assistant.fork.refused.no_usable_model': 'Trước tiên hãy thêm nhà cung cấp mô hình và khóa API.',
  'ai.assistant.fork.refused.candidate_expired': 'Bản này không còn nữa. Hãy cho viết lại.',
  'ai.assistant.fork.refused.write_failed': 'Không lưu được. Hãy thử lại sau.',
} satisfies Record<keyof typeof source, string>
