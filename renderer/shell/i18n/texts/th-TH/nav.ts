/*
 * Supplies the Thai texts for the sidebar and the window's back and forward controls, with the
 * same keys as zh-CN.
 */
import type { nav as source } from '../zh-CN/nav.ts'

/**
 * nav.author and nav.localAuthor share one wording here but remain separate keys, because the type
 * check requires both. The expand and collapse texts name the action, not the sidebar's present
 * state.
 */
export const nav = {
  'nav.sidebar': 'การนำทางหลัก',
  'nav.home': 'หน้าแรก',
  'nav.aiAssistant': 'ผู้ช่วย AI',
  'nav.trash': 'ถังขยะ',
  'nav.settings': 'การตั้งค่า',
  'nav.userGuide': 'คู่มือใช้งาน',
  'nav.recentProjects': 'นิยายล่าสุด',
  'nav.author': 'ผู้เขียน',
  'nav.localAuthor': 'ผู้เขียน',
  'nav.localSandbox': 'ในคอมพิวเตอร์เครื่องนี้',
  'nav.signedOut': 'ยังไม่ได้ลงชื่อเข้าใช้',
  'nav.expandSidebar': 'แสดงแถบข้าง',
  'nav.collapseSidebar': 'ซ่อนแถบข้าง',
  'nav.resizeSidebar': 'ความกว้างของแถบข้าง',
  'reference.window.navigation': 'การนำทางในหน้าต่าง',
  'reference.window.back': 'ย้อนกลับ',
  'reference.window.forward': 'ไปข้างหน้า',
  'nav.account': 'บัญชี',
} satisfies Record<keyof typeof source, string>
