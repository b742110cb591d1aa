/*
 * Provides the Thai texts for fetching web pages: why a read failed or stopped, how many pages
 * were found, and where a page stands in the report reader.
 */
import type { web as source } from '../zh-CN/web.ts'

/**
 * fetch.browser is a progress state of its own, beside fetching and retrying. success, error and
 * cancelled describe ended reads, so their wording is in a completed form.
 */
export const web = {
  'ai.assistant.webSource.failed': 'อ่านไม่ได้',
  'ai.assistant.tool.empty': 'ไม่พบอะไร',
  'ai.assistant.tool.webFetch.pageCount': '{count} หน้า',
  'ai.assistant.tool.webFetch.errorAborted': 'หยุดอ่านแล้ว',
  'ai.assistant.tool.webFetch.errorTimeout': 'หน้าเว็บใช้เวลาตอบนานเกินไป',
  'ai.assistant.tool.webFetch.errorBlocked': 'ที่อยู่นี้ไม่ได้อยู่บนเว็บสาธารณะ ผู้ช่วยจึงไม่อ่าน',
  'ai.assistant.tool.webFetch.errorUnsupported': 'นี่ไม่ใช่หน้าเว็บหรือข้อความ',
  'ai.assistant.tool.webFetch.errorNetwork': 'เชื่อมต่อเว็บไซต์ไม่ได้',
  'reportReader.fetch.queued': 'กำลังรอ',
  'reportReader.fetch.fetching': 'กำลังอ่าน',
  'reportReader.fetch.retrying': 'กำลังลองใหม่',
  'reportReader.fetch.browser': 'กำลังเปิดในเบราว์เซอร์',
  'reportReader.fetch.success': 'อ่านแล้ว',
  'reportReader.fetch.error': 'อ่านไม่ได้',
  'reportReader.fetch.cancelled': 'หยุดแล้ว',
} satisfies Record<keyof typeof source, string>
