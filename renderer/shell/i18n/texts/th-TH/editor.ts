import type { editor as source } from '../zh-CN/editor.ts'

export const editor = {
  'editor.prose': 'เนื้อหาของตอน',
  'editor.openFailed': 'เปิดตอนนี้ไม่สำเร็จ',
  'editor.openAgain': 'เปิดอีกครั้ง',
  'editor.chapter.deletedRemotely': 'ตอนนี้ถูกลบจากที่อื่นแล้ว ข้อความตรงนี้จะไม่ถูกบันทึกอีก แต่ยังคัดลอกได้',
  'editor.chapter.deleteConfirm': 'ลบตอน “{title}” หรือไม่',
  'editor.chapter.deleteFailed': 'ลบตอนไม่สำเร็จ โปรดลองอีกครั้ง',
  'editor.footer.recoveryRequired': 'เขียนลงดิสก์ไม่ได้ สิ่งที่เพิ่งเขียนยังอยู่ในหน้าต่างนี้ โปรดเพิ่มพื้นที่ว่างและอย่าปิดหน้าต่าง',
  'editor.tree.resizeSidebar': 'ความกว้างของรายการตอน',
} satisfies Record<keyof typeof source, string>
