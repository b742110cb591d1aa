/*
 * Supplies the Thai texts for reading a chapter aloud and for typing by voice. The two features
 * have separate key groups, editor.readAloud and voice. The index spreads this section last, so
 * its text wins over an equal key elsewhere.
 */
import type { voice as source } from '../zh-CN/voice.ts'

/**
 * In editor.readAloud.noVoiceFor the word "ภาษา" is joined to {language}, so a name that already
 * starts with it would show the word twice. The × follows {rate} directly: 1.5 reads as "1.5×".
 */
export const voice = {
  'editor.readAloud.start': 'อ่านออกเสียง',
  'editor.readAloud.pause': 'หยุดอ่านชั่วคราว',
  'editor.readAloud.resume': 'อ่านต่อ',
  'editor.readAloud.stop': 'หยุดอ่าน',
  'editor.readAloud.options': '{rate}× ความเร็วและเสียง',
  'editor.readAloud.rate': 'ความเร็ว',
  'editor.readAloud.noVoice':
    'อ่านออกเสียงไม่ได้ เครื่องนี้อาจไม่มีเสียงอ่าน บน Linux ให้ติดตั้ง speech-dispatcher และ espeak-ng บนระบบอื่นเพิ่มได้ในการตั้งค่าระบบ',
  'editor.readAloud.noVoiceFor':
    'เครื่องนี้ไม่มีเสียงอ่านภาษา{language} บน Linux ให้ติดตั้ง speech-dispatcher และ espeak-ng บนระบบอื่นเพิ่มได้ในการตั้งค่าระบบ',
  'voice.start': 'พิมพ์ด้วยเสียง',
  'voice.stop': 'หยุดพิมพ์ด้วยเสียง',
  'voice.preparingModel': 'กำลังเตรียมพิมพ์ด้วยเสียง',
  'voice.error.permission': 'ระบบไม่ให้ใช้ไมโครโฟน อนุญาตได้ในการตั้งค่าระบบ',
  'voice.error.unsupported': 'เครื่องนี้ฟังภาษานี้ไม่ได้',
  'voice.error.model': 'เตรียมโมเดลเสียงไม่สำเร็จ ลองอีกครั้ง',
  'voice.error.audio': 'ไม่ได้ยินเสียงจากไมโครโฟน ตรวจดูว่าเสียบอยู่หรือไม่',
  'voice.error.crashed': 'พิมพ์ด้วยเสียงหยุดลง ลองอีกครั้ง',
} satisfies Record<keyof typeof source, string>
