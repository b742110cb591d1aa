/*
 * Labels earlier work in a conversation in Thai, showing whether a record was only drafted, thrown
 * away, outdated or replaced, and how many items were linked or not found.
 */
import type { earlier as source } from '../zh-CN/earlier.ts'

/**
 * Thai nouns don't change for number, so one form serves any {count}: 1 and 5 both take รายการ.
 * The replacedBy text leads into whatever replaced the record.
 */
export const earlier = {
  'ai.assistant.earlier.drafted': 'บันทึกเป็นฉบับร่างเท่านั้น',
  'ai.assistant.earlier.discarded': 'ทิ้งฉบับร่างแล้ว',
  'ai.assistant.earlier.tooLong': 'ยาวเกินไป',
  'ai.assistant.earlier.hidden': 'เล่าในตอนหลังของเรื่อง',
  'ai.assistant.earlier.replacedBy': 'แทนที่ด้วย',
  'ai.assistant.earlier.stale': 'ล้าสมัย',
  'ai.assistant.earlier.superseded': 'ถูกแทนที่แล้ว',
  'ai.assistant.earlier.unlinkedEvents': 'เหตุการณ์ที่ไม่มีใครเกี่ยวข้อง',
  'ai.assistant.earlier.linked': 'เชื่อมโยง {count} รายการ',
  'ai.assistant.earlier.notFound': 'ไม่พบ {count} รายการ',
  'ai.assistant.earlier.continued': 'ทำงานต่อ',
  'ai.assistant.earlier.above': 'อยู่ด้านบนของการสนทนา เลื่อนขึ้นไปถึงตรงนั้นแล้วจะแสดงที่นี่',
  'ai.assistant.earlier.made': 'สิ่งที่เพิ่มในตอนนั้น',
} satisfies Record<keyof typeof source, string>
