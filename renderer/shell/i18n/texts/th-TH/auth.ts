import type { auth as source } from '../zh-CN/auth.ts'

export const auth = {
  'auth.loginTitle': 'เข้าสู่ระบบ Larkspindle',
  'auth.loginSubtitle': 'เมื่อเข้าสู่ระบบ นิยายจะเก็บไว้ในเครื่องนี้ ในบัญชีของคุณเอง',
  'auth.googleLogin': 'ดำเนินการต่อด้วย Google',
  'auth.appleLogin': 'ดำเนินการต่อด้วย Apple',
  'auth.googlePending': 'เข้าสู่ระบบ Google ให้เสร็จในเบราว์เซอร์',
  'auth.applePending': 'เข้าสู่ระบบ Apple ให้เสร็จในเบราว์เซอร์',
  'auth.cancelLogin': 'ยกเลิกการเข้าสู่ระบบ',
  'auth.checkingSession': 'กำลังตรวจสอบการเข้าสู่ระบบ',
  'auth.linkRequiredTitle': 'อีเมลนี้มีบัญชีอยู่แล้ว',
  'auth.linkRequiredBody': '{email} ลงทะเบียนด้วยวิธีอื่น เข้าสู่ระบบด้วยวิธีเดิมก่อน แล้วเชื่อมโยงในการตั้งค่า',
  'auth.linkRequiredDismiss': 'เข้าใจแล้ว',
  'auth.error.cancelled': 'ยกเลิกการเข้าสู่ระบบแล้ว',
  'auth.error.timeout': 'หมดเวลาเข้าสู่ระบบ โปรดลองอีกครั้ง',
  'auth.error.network': 'เชื่อมต่อบริการเข้าสู่ระบบไม่ได้ ตรวจสอบเครือข่าย',
  'auth.error.failed': 'เข้าสู่ระบบไม่สำเร็จ โปรดลองอีกครั้ง',
  'auth.error.logoutFailed': 'ออกจากระบบไม่สำเร็จ โปรดลองอีกครั้ง',
  'auth.switchingAccount': 'กำลังสลับบัญชี',
  'auth.switchSaveFailed': 'ยังมีข้อความที่ไม่ได้บันทึก จึงยังไม่สลับบัญชี',
  'auth.retrySave': 'บันทึกอีกครั้ง',
} satisfies Record<keyof typeof source, string>
