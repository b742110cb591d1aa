/*
 * Words, in Thai, the handling of unfinished story-record updates and older leftovers, covering
 * the list, the continue and discard actions, and the requests sent to have the work completed.
 */
import type { drafts as source } from '../zh-CN/drafts.ts'

/**
 * confirmDiscard is worded as a permanent discard, stronger than discard, since it is the second
 * step. finish asks for a draft to be read and completed, while finishBook asks for the study
 * notes to be read and the book continued.
 */
export const drafts = {
  'ai.assistant.drafts.title': 'การอัปเดตบันทึกเรื่องที่ยังไม่เสร็จ',
  'ai.assistant.drafts.loadFailed': 'อ่านการอัปเดตที่ยังไม่เสร็จไม่ได้',
  'ai.assistant.drafts.open': 'บันทึกเรื่องของ {title} ยังอัปเดตไม่เสร็จ',
  'ai.assistant.drafts.askContinue': 'ทำต่อ',
  'ai.assistant.drafts.request': 'โปรดอัปเดตบันทึกเรื่องของตอนที่เลือกให้เสร็จ',
  'ai.assistant.drafts.discard': 'ทิ้ง',
  'ai.assistant.drafts.confirmDiscard': 'ทิ้งถาวร',
  'ai.assistant.drafts.discardFailed': 'ทิ้งไม่สำเร็จ โปรดลองอีกครั้ง',
  'ai.assistant.drafts.showMore': 'อีก {count} รายการ',
  'ai.assistant.drafts.showFewer': 'ย่อ',
  'ai.assistant.drafts.leftTitle': 'สิ่งที่ค้างไว้ก่อนหน้านี้',
  'ai.assistant.drafts.left': 'ยังไม่เสร็จ: {title}',
  'ai.assistant.drafts.leftNotes': 'บันทึกการศึกษาเรื่อง {title}',
  'ai.assistant.drafts.finish': 'โปรดอ่านฉบับร่าง “{title}” ที่ยังไม่เสร็จ แล้วเขียนให้เสร็จ',
  'ai.assistant.drafts.finishBook': 'โปรดอ่านบันทึกการศึกษาเรื่อง “{title}” แล้วอ่านหนังสือต่อ',
} satisfies Record<keyof typeof source, string>
