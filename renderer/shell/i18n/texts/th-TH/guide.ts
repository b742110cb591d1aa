/*
 * Supplies the Thai texts for the feature tour, the advice on better assistant writing and the
 * writing pets. A key missing here or unknown to zh-CN fails the type check.
 */
import type { guide as source } from '../zh-CN/guide.ts'

/**
 * tour.aiQuality.settings.desc names five topics with one sentence each, matching the five
 * aiQuality entries in the same order, so a new topic needs both. The keywords values are separate
 * words divided by spaces, not sentences.
 */
export const guide = {
  'tour.help.aria': 'พาดูหน้านี้',
  'tour.settings.title': 'ทัวร์ฟีเจอร์',
  'tour.settings.desc': 'ห้าขั้นตอน จากชั้นหนังสือถึงการตั้งค่า',
  'tour.settings.action': 'เริ่ม',
  'tour.settings.keywords': 'ทัวร์ คู่มือ ช่วยเหลือ แนะนำ',
  'tour.aiQuality.title': 'ทำอย่างไรให้ผู้ช่วยเขียนดีขึ้น',
  'tour.aiQuality.settings.desc': 'กฎ ทักษะ ข้อมูลเรื่อง โครงเรื่อง และการปูเรื่อง อย่างละประโยค',
  'tour.aiQuality.settings.action': 'เปิด',
  'aiQuality.rules': 'บุรุษที่ใช้ มุมมอง คำที่ห้ามเขียน ผู้ช่วยจะทำตามในทุกประโยค',
  'aiQuality.skills': 'จดวิธีเขียนไว้ครั้งเดียว ไม่ต้องอธิบายซ้ำอีก',
  'aiQuality.assets': 'ก่อนเขียนถึงใคร ผู้ช่วยจะอ่านข้อมูลหลักของคนนั้นก่อน',
  'aiQuality.outline': 'ผู้ช่วยอ่านโครงเรื่องก่อนเขียนแต่ละตอน และรู้ว่าเรื่องจะไปทางไหน',
  'aiQuality.foreshadow': 'สิ่งที่ผู้อ่านรออยู่ ผู้ช่วยจะนึกขึ้นได้เมื่อถึงเวลา',
  'pets.title': 'สัตว์เลี้ยงคู่เขียน',
  'pets.keywords': 'สัตว์เลี้ยง เพื่อน แมว หมา กระต่าย พัก',
} satisfies Record<keyof typeof source, string>
