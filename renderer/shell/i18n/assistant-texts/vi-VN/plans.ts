/*
 * Vietnamese texts for the assistant's chapter plans: the headings of a plan's sections, its
 * beats, and how much of it has been written.
 */
import type { plans as source } from '../zh-CN/plans.ts'

/**
 * chapter takes one {number}, while chapters takes {from} and {to} for a range. progress with 2
 * and 5 reads "đã viết 2/5". payoff holds no words, only the arrow from {setup} to {payoff}.
 * records tells the author that finishing these chapters updates the story notes without asking
 * again, so it must stay true to that behaviour.
 */
export const plans = {
  'ai.assistant.plan.chapter': 'Kế hoạch viết chương {number}',
  'ai.assistant.plan.chapters': 'Kế hoạch viết từ chương {from} đến chương {to}',
  'ai.assistant.plan.end': 'Kết thúc kế hoạch viết',
  'ai.assistant.plan.direction': 'Hướng đã chọn',
  'ai.assistant.plan.terminalGoal': 'Đi tới đâu',
  'ai.assistant.plan.escalation': 'Cao trào dâng lên ra sao',
  'ai.assistant.plan.setupPayoffs': 'Gieo và hồi đáp',
  'ai.assistant.plan.conflict': 'Xung đột',
  'ai.assistant.plan.emotional': 'Cảm xúc',
  'ai.assistant.plan.beats': 'Nhịp truyện',
  'ai.assistant.plan.mainBeat': 'Cảnh chính: {beat}',
  'ai.assistant.plan.briefBeat': 'Lướt qua: {beat}',
  'ai.assistant.plan.forbidden': 'Chưa tiết lộ',
  'ai.assistant.plan.risks': 'Cần lưu ý',
  'ai.assistant.plan.assets': 'Phải xuất hiện',
  'ai.assistant.plan.plotlines': 'Tuyến truyện được đẩy tới',
  'ai.assistant.plan.payoff': '{setup} → {payoff}',
  'ai.assistant.plan.deleted': 'Chương đã xóa',
  'ai.assistant.plan.progress': 'đã viết {written}/{total}',
  'ai.assistant.plan.handedOver': 'đã giao cho viết tự động theo lô',
  'ai.assistant.plan.written': 'đã viết',
  'ai.assistant.plan.records':
    'Khi viết xong các chương này, ghi chép truyện được cập nhật mà không hỏi lại.',
} satisfies Record<keyof typeof source, string>
