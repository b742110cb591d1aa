import type { drafts as source } from '../zh-CN/drafts.ts'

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
} satisfies Record<keyof typeof source, string>
