/*
 * Gives the Thai labels of a writing plan: the chapters it covers, its direction and story
 * elements, warnings, and how much has been written so far.
 */
import type { plans as source } from '../zh-CN/plans.ts'

/**
 * With {written} 2 and {total} 5, progress reads "เขียนแล้ว 2/5", while written is the bare label
 * without numbers. The records text tells the user that story records update without another
 * question once the chapters are written, so it must follow that behaviour.
 */
export const plans = {
  'ai.assistant.plan.chapter': 'แผนการเขียนตอนที่ {number}',
  'ai.assistant.plan.chapters': 'แผนการเขียนตอนที่ {from} ถึง {to}',
  'ai.assistant.plan.end': 'จบแผนการเขียน',
  'ai.assistant.plan.direction': 'ทิศทางที่เลือก',
  'ai.assistant.plan.terminalGoal': 'จุดที่จะไปถึง',
  'ai.assistant.plan.escalation': 'การไต่ระดับ',
  'ai.assistant.plan.setupPayoffs': 'วางปมและคลายปม',
  'ai.assistant.plan.conflict': 'ความขัดแย้ง',
  'ai.assistant.plan.emotional': 'อารมณ์',
  'ai.assistant.plan.beats': 'จังหวะเรื่อง',
  'ai.assistant.plan.forbidden': 'ยังไม่เปิดเผย',
  'ai.assistant.plan.risks': 'สิ่งที่ต้องระวัง',
  'ai.assistant.plan.assets': 'สิ่งที่ต้องปรากฏ',
  'ai.assistant.plan.plotlines': 'เส้นเรื่องที่เดินหน้า',
  'ai.assistant.plan.payoff': '{setup} → {payoff}',
  'ai.assistant.plan.deleted': 'ตอนที่ถูกลบ',
  'ai.assistant.plan.progress': 'เขียนแล้ว {written}/{total}',
  'ai.assistant.plan.handedOver': 'ส่งให้เขียนอัตโนมัติเป็นชุดแล้ว',
  'ai.assistant.plan.written': 'เขียนแล้ว',
  'ai.assistant.plan.records': 'เมื่อเขียนตอนเหล่านี้เสร็จ บันทึกเรื่องจะอัปเดตโดยไม่ถามอีก',
} satisfies Record<keyof typeof source, string>
