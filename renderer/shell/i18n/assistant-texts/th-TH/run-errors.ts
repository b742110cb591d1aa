/*
 * Explains in Thai why an assistant run failed or stopped early, and in most cases what the user
 * can do about it. Faults at the model provider, in the settings, on the network and on the local
 * disk have their own texts because the remedy differs: retry later, correct a key or address, or
 * free some space.
 */
import type { runErrors as source } from '../zh-CN/run-errors.ts'

/**
 * outputLimit and budgetExhausted quote “ต่อ” as the word to send, so the user can resume; the
 * quoted word has to stay a message the assistant would take as a request to go on. quote only
 * wraps {said} in quotation marks, and the wording inside comes from whatever fills the
 * placeholder.
 */
export const runErrors = {
  'ai.assistant.runError.outputLimit': 'คำตอบยาวถึงขีดจำกัดของโมเดลแล้ว ส่วนที่เขียนไว้ยังอยู่ โปรดส่ง “ต่อ” เพื่อเขียนต่อ',
  'ai.assistant.runError.contentFiltered': 'ผู้ให้บริการโมเดลระงับส่วนที่เหลือ ส่วนที่เขียนไว้ยังอยู่',
  'ai.assistant.runError.emptyAnswer': 'โมเดลไม่ตอบ โปรดลองอีกครั้งในภายหลัง',
  'ai.assistant.runError.unusableAnswer': 'ใช้คำตอบของโมเดลไม่ได้ โปรดลองอีกครั้งหรือเลือกโมเดลอื่น',
  'ai.assistant.runError.answerBrokeOff': 'คำตอบขาดตอนหลายครั้ง ส่วนที่เขียนไว้ยังอยู่ โปรดลองอีกครั้งในภายหลัง',
  'ai.assistant.runError.quotaExhausted': 'โควตากับผู้ให้บริการโมเดลหมดแล้ว โปรดเติมเงินหรือเลือกโมเดลอื่นในการตั้งค่า',
  'ai.assistant.runError.contextTooLong':
    'การสนทนานี้ยาวเกินไปสำหรับโมเดลที่เลือก โปรดเริ่มการสนทนาใหม่หรือเลือกโมเดลที่มีบริบทยาวกว่า',
  'ai.assistant.runError.contextTooSmall': 'บริบทของโมเดลที่เลือกสั้นเกินไปสำหรับผู้ช่วย โปรดเลือกโมเดลที่มีบริบทยาวกว่า',
  'ai.assistant.runError.modelUnavailable': 'ใช้โมเดลที่เลือกไม่ได้ โปรดตรวจสอบชื่อโมเดลและที่อยู่ในการตั้งค่า',
  'ai.assistant.runError.schedulerExhausted': 'ขณะนี้บริการเต็ม โปรดลองอีกครั้งในภายหลัง',
  'ai.assistant.runError.serverBusy': 'บริการไม่ว่าง โปรดลองอีกครั้งในภายหลัง',
  'ai.assistant.runError.providerUnavailable': 'ผู้ให้บริการโมเดลขัดข้อง โปรดลองอีกครั้งในภายหลัง',
  'ai.assistant.runError.unreachable': 'เชื่อมต่อผู้ให้บริการโมเดลไม่ได้ โปรดตรวจสอบเครือข่ายและที่อยู่ในการตั้งค่า',
  'ai.assistant.runError.accessDenied': 'ผู้ให้บริการโมเดลปฏิเสธคำขอนี้ โปรดตรวจสอบว่าบัญชีใช้โมเดลนี้ได้',
  'ai.assistant.runError.authenticationRequired': 'ผู้ให้บริการโมเดลไม่รับคีย์ API โปรดตรวจสอบในการตั้งค่า',
  'ai.assistant.runError.invalidRequest': 'ผู้ให้บริการโมเดลจัดการคำขอนี้ไม่ได้',
  'ai.assistant.runError.budgetExhausted':
    'รอบนี้ทำงานครบตามที่กำหนดแล้ว การเปลี่ยนแปลงที่บันทึกไว้ยังอยู่ โปรดส่ง “ต่อ” เพื่อทำต่อ',
  'ai.assistant.runError.saveFailed': 'บันทึกคำตอบในเครื่องนี้ไม่ได้ โปรดตรวจสอบพื้นที่ดิสก์แล้วลองอีกครั้ง',
  'ai.assistant.runError.questionUnanswered': 'ผู้ช่วย AI ไม่ได้ตอบคำถามทันเวลา',
  'ai.assistant.runError.requestFailed': 'คำขอไม่สำเร็จ โปรดลองอีกครั้งในภายหลัง',
  'ai.assistant.runError.quote': '“{said}”',
} satisfies Record<keyof typeof source, string>
