/*
 * Supplies the Thai texts for creating and deleting a novel. Both dialogs share this section
 * although their keys start with dashboard.createNovel and project.delete.
 */
import type { novel as source } from '../zh-CN/novel.ts'

/**
 * Deletion has two confirm labels, "ลบ" for the novel and "ลบทั้งหมด" when its story material goes
 * too. Keep them different so the button shows the wider choice. The description promises that
 * material used by other novels stays.
 */
export const novel = {
  'dashboard.createNovel.title': 'นิยายใหม่',
  'dashboard.createNovel.subtitle': 'เปลี่ยนทั้งหมดได้ในภายหลัง',
  'dashboard.createNovel.close': 'ปิด',
  'dashboard.createNovel.titleLabel': 'ชื่อนิยาย',
  'dashboard.createNovel.titlePlaceholder': 'ใช้ชื่อชั่วคราวก่อนก็ได้',
  'dashboard.createNovel.genreLabel': 'แนวเรื่อง',
  'dashboard.createNovel.languageLabel': 'ภาษาที่ใช้เขียน',
  'dashboard.createNovel.wordCountLabel': 'จำนวนคำที่วางแผนไว้',
  'dashboard.createNovel.ideaLabel': 'ไอเดียของคุณ',
  'dashboard.createNovel.submit': 'สร้าง',
  'dashboard.createNovel.createFailed': 'ไม่สามารถสร้างนิยายได้ โปรดลองอีกครั้ง',
  'project.delete.title': 'ลบนิยายเรื่องนี้ไหม',
  'project.delete.message': '“{title}” จะย้ายไปถังขยะพร้อมทุกตอน',
  'project.delete.withAssetsLabel': 'ลบข้อมูลเรื่องด้วย',
  'project.delete.withAssetsDescription': 'ข้อมูลเรื่องที่นิยายเรื่องอื่นใช้อยู่จะยังคงอยู่',
  'project.delete.confirm': 'ลบ',
  'project.delete.confirmWithAssets': 'ลบทั้งหมด',
} satisfies Record<keyof typeof source, string>
