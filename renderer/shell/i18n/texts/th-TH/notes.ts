/*
 * Supplies the Thai texts for the author's note on a chapter and the reminder of where to resume
 * writing.
 */
import type { notes as source } from '../zh-CN/notes.ts'

/**
 * The keys start with editor and product, so the prefix does not lead to this section.
 * editor.authorNote.other already puts quotation marks around {text}, so the value needs none.
 */
export const notes = {
  'editor.authorNote.label': 'ข้อความจากผู้เขียน',
  'editor.authorNote.placeholder': 'สิ่งที่อยากบอกผู้อ่าน',
  'editor.authorNote.hint': 'เผยแพร่คู่กับตอน ไม่อยู่ในเนื้อเรื่อง',
  'editor.authorNote.loadFailed': 'อ่านข้อความจากผู้เขียนไม่ได้',
  'editor.authorNote.saveFailed': 'ยังไม่ได้บันทึกลงในตอน แต่เก็บไว้ตรงนี้แล้ว',
  'editor.authorNote.other': 'ตรงนี้เคยเขียนไว้ด้วยว่า “{text}”',
  'product.resume.title': 'ครั้งหน้าเขียนต่อ',
  'product.resume.placeholder': 'ครั้งหน้าจะเริ่มเขียนจากตรงไหน',
  'product.resume.scope': 'หนึ่งบันทึกต่อทั้งเรื่อง เปิดมาก็เห็นทันที',
  'product.resume.saved': 'บันทึกแล้ว',
  'product.resume.save': 'บันทึก',
} satisfies Record<keyof typeof source, string>
