/*
 * Labels story records in Thai, covering scene openings, what a character knows, promises coming
 * due, states, beliefs, events and plot lines, with counts of items still to review or decide.
 */
import type { story as source } from '../zh-CN/story.ts'

/**
 * {title} follows the noun here, as Thai word order requires, so its position differs from the
 * Korean table while its name stays equal. {order} 12 gives "ภายในตอนที่ 12".
 */
export const story = {
  'ai.assistant.story.scene': 'จุดเริ่มต้นของ {title}',
  'ai.assistant.story.knows': 'สิ่งที่ {title} รู้',
  'ai.assistant.story.checked': 'ตรวจสำนวนของ {title}',
  'ai.assistant.story.review': 'ดูบันทึกเรื่องของ {title}',
  'ai.assistant.story.toReview': 'รอตรวจ: {count}',
  'ai.assistant.story.promisesOpened': 'คำสัญญา',
  'ai.assistant.story.draft': 'ร่างการอัปเดตบันทึกเรื่อง',
  'ai.assistant.story.undecided': 'ยังไม่ตัดสินใจ: {count}',
  'ai.assistant.story.nothing': 'ยังไม่มีบันทึก',
  'ai.assistant.story.more': 'และอีก {count} รายการ',
  'ai.assistant.story.promises': 'คำสัญญาที่ถึงกำหนด',
  'ai.assistant.story.due': 'ภายในตอนที่ {order}',
  'ai.assistant.story.states': 'สถานะ',
  'ai.assistant.story.beliefs': 'ความเชื่อ',
  'ai.assistant.story.events': 'เหตุการณ์',
  'ai.assistant.story.awareness': 'การรับรู้',
  'ai.assistant.story.plotlines': 'เส้นเรื่อง',
  'ai.assistant.story.aware': 'รู้แล้ว',
  'ai.assistant.story.unaware': 'ยังไม่รู้',
} satisfies Record<keyof typeof source, string>
