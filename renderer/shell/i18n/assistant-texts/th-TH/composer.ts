/*
 * Labels the Thai message box, its send and stop actions, and the notice for a failed send.
 */
import type { composer as source } from '../zh-CN/composer.ts'

/**
 * The reference group labels with the same ai.assistant.composer prefix are in the books table.
 */
export const composer = {
  'ai.assistant.composer.label': 'ข้อความถึงผู้ช่วย',
  'ai.assistant.composer.placeholder': 'เขียนข้อความ',
  'ai.assistant.composer.send': 'ส่ง',
  'ai.assistant.composer.stop': 'หยุด',
  'ai.assistant.composer.sendFailed': 'ส่งข้อความไม่สำเร็จ โปรดลองอีกครั้ง',
} satisfies Record<keyof typeof source, string>
