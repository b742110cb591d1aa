/*
 * Supplies the Thai texts that separate official reports and templates from the user's own,
 * including source filters, notices for sign-in, missing or unreadable content, and copying.
 */
import type { official as source } from '../zh-CN/official.ts'

/**
 * partial warns that the list of official reports may be incomplete, whereas unavailable says it
 * couldn't be read. Copying is the way to edit: readOnly sends the user to copy first, and
 * copyFailed covers a failure of that step.
 */
export const official = {
  'official.origin': 'แหล่งที่มา',
  'official.reports.all': 'รายงานทั้งหมด',
  'official.reports.mine': 'รายงานของฉัน',
  'official.reports.official': 'รายงานทางการ',
  'official.reports.one': 'รายงานทางการ',
  'official.reports.partial': 'รายงานทางการอาจยังไม่ครบ',
  'official.reports.unavailable': 'ไม่สามารถอ่านรายงานทางการได้ โปรดลองอีกครั้งในภายหลัง',
  'official.reports.openFailed': 'ไม่สามารถเปิดรายงานทางการนี้ได้ โปรดลองอีกครั้งในภายหลัง',
  'official.templates.mine': 'เทมเพลตของฉัน',
  'official.templates.official': 'เทมเพลตทางการ',
  'official.templates.signIn': 'ลงชื่อเข้าใช้เพื่อดูเทมเพลตทางการ',
  'official.templates.unavailable': 'ไม่สามารถอ่านเทมเพลตทางการได้ โปรดลองอีกครั้งในภายหลัง',
  'official.templates.empty': 'ยังไม่มีเทมเพลตทางการ',
  'official.templates.ofReport': 'เทมเพลตการเขียนจากรายงานนี้',
  'official.templates.copy': 'คัดลอกเป็นของฉัน',
  'official.templates.readOnly': 'หากต้องการแก้ไข ให้คัดลอกก่อน',
  'official.templates.copyFailed': 'ไม่สามารถคัดลอกเทมเพลตนี้ได้ โปรดลองอีกครั้งในภายหลัง',
} satisfies Record<keyof typeof source, string>
