/*
 * Supplies the Thai texts for the chapter editor: opening and deleting a chapter, disk trouble, AI
 * continuation and find and replace. The object is flat, so the dots in a key are only part of its
 * name and a lookup needs the whole string.
 */
import type { editor as source } from '../zh-CN/editor.ts'

/**
 * The editor.footer texts tell the user that the latest writing is still in this window, so keep
 * that statement and the advice on what to do first. editor.continueWithAi is a short label, while
 * its .request partner is a full sentence asking for the chapter to be continued. The 30 days in
 * editor.chapter.deleteNote are fixed text and do not follow a changed retention period.
 */
export const editor = {
  'editor.prose': 'เนื้อหาของตอน',
  'editor.openFailed': 'ไม่สามารถเปิดตอนที่เลือกได้',
  'editor.openAgain': 'เปิดอีกครั้ง',
  'editor.chapter.deletedRemotely': 'ตอนที่เปิดอยู่ถูกลบจากที่อื่นแล้ว ข้อความที่นี่จะไม่บันทึกอีก แต่ยังคัดลอกได้',
  'editor.chapter.empty': 'ยังไม่มีเนื้อหาในตอน',
  'editor.chapter.deleteConfirm': 'ลบตอน “{title}” หรือไม่',
  'editor.chapter.deleteNote': 'ตอนจะอยู่ในถังขยะ 30 วัน',
  'editor.chapter.deleteFailed': 'ไม่สามารถลบตอนได้ โปรดลองอีกครั้งในภายหลัง',
  'editor.footer.recoveryRequired': 'เขียนลงดิสก์ไม่ได้ สิ่งที่เพิ่งเขียนยังอยู่ในหน้าต่างนี้ โปรดเพิ่มพื้นที่ว่างและอย่าปิดหน้าต่าง',
  'editor.footer.diskFull': 'ดิสก์เต็ม สิ่งที่เพิ่งเขียนยังอยู่ในหน้าต่างนี้ โปรดเพิ่มพื้นที่ว่างและอย่าปิดหน้าต่าง',
  'editor.footer.diskReadOnly':
    'เขียนลงโฟลเดอร์ข้อมูลไม่ได้ สิ่งที่เพิ่งเขียนยังอยู่ในหน้าต่างนี้ โปรดอนุญาตให้เขียนลงโฟลเดอร์และอย่าปิดหน้าต่าง',
  'editor.footer.dataDamaged': 'ข้อมูลในเครื่องนี้เสียหาย สิ่งที่เพิ่งเขียนยังอยู่ในหน้าต่างนี้ โปรดคัดลอกไปไว้ที่อื่นก่อน แล้วติดต่อเรา',
  'editor.tree.resizeSidebar': 'ความกว้างของรายการตอน',
  'editor.continueWithAi': 'เขียนต่อด้วย AI',
  'editor.continueWithAi.request': 'โปรดเขียนตอนที่เลือกต่อ',
  'editor.find.title': 'ค้นหาในตอน',
  'editor.find.replacement': 'แทนที่ด้วย',
  'editor.find.previous': 'ตำแหน่งก่อนหน้า',
  'editor.find.next': 'ตำแหน่งถัดไป',
  'editor.find.replace': 'แทนที่',
  'editor.find.replaceAll': 'แทนที่ทั้งหมด',
  'editor.find.wholeWords': 'เฉพาะทั้งคำ',
  'editor.find.none': 'ไม่พบ',
  'editor.find.replaced': 'แทนที่แล้ว: {count} แห่ง',
} satisfies Record<keyof typeof source, string>
