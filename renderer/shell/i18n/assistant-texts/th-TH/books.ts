/*
 * Supplies the Thai texts for importing a book to be analysed and for referring to books and
 * reports in the message box. They also tell the user whether the book's text is still available
 * to the assistant or the file must be picked again.
 */
import type { books as source } from '../zh-CN/books.ts'

/**
 * The composer.ref* keys sit here, not in the composer table, because this table's zh-CN source
 * lists them. inMemory says the text isn't saved on the machine, so it depends on how imports are
 * stored.
 */
export const books = {
  'ai.assistant.books.import': 'นำเข้าหนังสือ',
  'ai.assistant.books.inMemory':
    'เฉพาะผู้ช่วยเท่านั้นที่อ่านเนื้อหา และจะไม่ถูกบันทึกในเครื่องนี้ เมื่อเปิดโปรแกรมครั้งหน้า โปรดเลือกไฟล์อีกครั้ง',
  'ai.assistant.books.author': 'ผู้แต่ง',
  'ai.assistant.books.tooLong': '“{name}” มีข้อความยาวเกินกว่าจะอ่านได้ กรุณาแบ่งเป็นหลายไฟล์',
  'ai.assistant.books.known': 'คุณเคยนำเข้าหนังสือเล่มนี้แล้ว จึงใช้ชื่อและผู้แต่งเดิม',
  'ai.assistant.books.notInNovel': 'วิเคราะห์หนังสือในการสนทนาเกี่ยวกับนิยายไม่ได้',
  'ai.assistant.books.takeApartThere': 'ไปต่อในการสนทนาใหม่',
  'ai.assistant.books.length': '{count} อักขระ',
  'ai.assistant.books.several': 'วิเคราะห์ได้ครั้งละหนึ่งเล่ม โปรดเลือกไฟล์เดียว',
  'ai.assistant.composer.refGroupBooks': 'ผลงานอ้างอิง',
  'ai.assistant.composer.refTypeBook': 'หนังสือ',
  'ai.assistant.composer.refGroupReports': 'รายงานการศึกษา',
  'ai.assistant.composer.refTypeReport': 'รายงาน',
  'ai.assistant.reference.bookHere': 'เนื้อหายังอยู่ ผู้ช่วยอ่านต่อได้',
  'ai.assistant.reference.bookGone': 'ไม่มีเนื้อหาแล้ว เลือกไฟล์อีกครั้งเพื่อให้ผู้ช่วยอ่านต่อ',
} satisfies Record<keyof typeof source, string>
