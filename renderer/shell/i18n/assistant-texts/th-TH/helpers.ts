/*
 * Provides the Thai texts for subagents: status while running, outcome when finished, message read
 * state, and the form for assigning a chapter. A subagent waiting for an answer is described as
 * waiting for the assistant, not the user; the user's next message is what lets the assistant
 * reply.
 */
import type { helpers as source } from '../zh-CN/helpers.ts'

/**
 * Interrupted and cancelled are worded differently, as cut off and as stopped, and partial differs
 * from blocked in that some work was completed. Keep these apart when rewording. hasText and
 * hasNoText begin with {title} and go on to say whether that chapter already has prose, which
 * matters when choosing one to write.
 */
export const helpers = {
  'ai.assistant.subagent.title': 'เอเจนต์ย่อย',
  'ai.assistant.subagent.open': 'ดูข้างบทสนทนาว่ากำลังทำอะไร',
  'ai.assistant.subagent.directoryTitle': 'เอเจนต์ย่อย',
  'ai.assistant.subagent.statusRunning': 'กำลังทำงาน',
  'ai.assistant.subagent.waitingParent': 'กำลังรอคำตอบ',
  'ai.assistant.subagent.resultCompleted': 'เสร็จแล้ว',
  'ai.assistant.subagent.resultPartial': 'เสร็จบางส่วน',
  'ai.assistant.subagent.resultBlocked': 'ทำต่อไม่ได้',
  'ai.assistant.subagent.resultFailed': 'ไม่สำเร็จ',
  'ai.assistant.subagent.resultCancelled': 'หยุดแล้ว',
  'ai.assistant.subagent.statusInterrupted': 'ถูกขัดจังหวะ',
  'ai.assistant.subagent.leftBehind': 'เมื่อคุณส่งข้อความถัดไป ผู้ช่วย AI จะให้ทำงานต่อได้',
  'ai.assistant.subagent.asksYou': 'มีเอเจนต์ย่อยรอคำตอบจากผู้ช่วย AI เมื่อคุณส่งข้อความถัดไป ผู้ช่วย AI จะตอบให้ก่อน',
  'ai.assistant.subagent.waitCollected': 'ผลจากเอเจนต์ย่อย: {count}',
  'ai.assistant.subagent.notStopped': 'หยุดไม่สำเร็จ โปรดลองอีกครั้ง',
  'ai.assistant.subagent.messageAccepted': 'ยังไม่ได้อ่าน',
  'ai.assistant.subagent.messageHandled': 'อ่านแล้ว',
  'ai.assistant.subagent.messageClosed': 'จบก่อนที่จะมีใครอ่าน',
  'ai.assistant.subagent.spawnTitle': 'ให้เอเจนต์ย่อยเขียนตอนที่ {number}',
  'ai.assistant.subagent.chapterField': 'ตอน',
  'ai.assistant.subagent.briefField': 'สิ่งที่มอบหมาย',
  'ai.assistant.subagent.hasText': '{title} มีเนื้อหาแล้ว',
  'ai.assistant.subagent.hasNoText': '{title} ยังไม่มีเนื้อหา',
  'ai.assistant.subagent.mayWrite':
    'จะเขียนเนื้อหาตอนนี้โดยตรงโดยไม่ถามทุกครั้ง และเมื่อให้ทำต่อภายหลังก็เช่นกัน ส่วนตอนอื่นและข้อมูลในเรื่องอ่านได้อย่างเดียว',
} satisfies Record<keyof typeof source, string>
