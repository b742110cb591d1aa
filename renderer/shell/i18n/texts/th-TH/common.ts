/*
 * Supplies the Thai texts shared across screens: the crash page, basic buttons, general errors and
 * paging. The index spreads this section first, so a later section that repeats one of its keys
 * replaces the text.
 */
import type { common as source } from '../zh-CN/common.ts'

/**
 * The assets.batch paging keys live here despite their prefix, so look here before adding them to
 * the assets section. common.pageNumber puts the word before the number: page 3 reads as "หน้า 3".
 */
export const common = {
  'app.crash.title': 'หน้านี้เกิดปัญหา',
  'app.crash.body': 'ข้อความที่บันทึกแล้วยังอยู่ครบ โหลดหน้าใหม่เพื่อเขียนต่อ',
  'app.crash.reload': 'โหลดใหม่',
  'common.loading': 'กำลังโหลด',
  'common.close': 'ปิด',
  'common.cancel': 'ยกเลิก',
  'common.retry': 'ลองอีกครั้ง',
  'common.error.auth': 'โปรดลงชื่อเข้าใช้อีกครั้ง',
  'common.error.network': 'เชื่อมต่อเซิร์ฟเวอร์ไม่ได้ ตรวจสอบเครือข่ายแล้วลองอีกครั้ง',
  'common.error.rateLimited': 'ส่งคำขอบ่อยเกินไป โปรดรอสักครู่',
  'common.error.notFound': 'ไม่พบรายการนี้ อาจถูกลบไปแล้ว',
  'common.error.conflict': 'เนื้อหาเปลี่ยนไปแล้ว รีเฟรชแล้วลองอีกครั้ง',
  'common.error.validation': 'ข้อมูลที่กรอกไม่ถูกต้อง โปรดตรวจสอบ',
  'common.error.provider': 'บริการโมเดลไม่ตอบสนอง ตรวจสอบการตั้งค่าโมเดลแล้วลองอีกครั้ง',
  'common.error.server': 'เกิดปัญหาขึ้น โปรดลองใหม่ภายหลัง',
  'common.pagination': 'หน้า',
  'common.pageNumber': 'หน้า {page}',
  'assets.batch.previousPage': 'หน้าก่อนหน้า',
  'assets.batch.nextPage': 'หน้าถัดไป',
} satisfies Record<keyof typeof source, string>
