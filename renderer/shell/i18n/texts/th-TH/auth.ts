/*
 * Supplies the Thai texts for signing in and out, linking a second sign-in method and switching
 * accounts. The zh-CN import is type-only and leaves no trace at run time, so this section loads
 * without the Chinese texts.
 */
import type { auth as source } from '../zh-CN/auth.ts'

/**
 * In auth.linkRequiredBody the sentence opens with {email} and tells the user to sign in the
 * earlier way first, then link in settings; that order must survive rewording. auth.loginSubtitle
 * has the same wording as onboarding.login.subtitle, so change both together.
 */
export const auth = {
  'auth.loginTitle': 'ลงชื่อเข้าใช้ Larkspindle',
  'auth.loginSubtitle': 'เมื่อลงชื่อเข้าใช้ นิยายจะเก็บไว้ในเครื่องนี้ ในบัญชีของคุณเอง',
  'auth.googleLogin': 'ดำเนินการต่อด้วย Google',
  'auth.appleLogin': 'ดำเนินการต่อด้วย Apple',
  'auth.googlePending': 'ลงชื่อเข้าใช้ Google ให้เสร็จในเบราว์เซอร์',
  'auth.applePending': 'ลงชื่อเข้าใช้ Apple ให้เสร็จในเบราว์เซอร์',
  'auth.cancelLogin': 'ยกเลิกการลงชื่อเข้าใช้',
  'auth.checkingSession': 'กำลังตรวจสอบการลงชื่อเข้าใช้',
  'auth.linkRequiredTitle': 'อีเมลนี้มีบัญชีอยู่แล้ว',
  'auth.linkRequiredBody': '{email} ลงทะเบียนด้วยวิธีอื่น ลงชื่อเข้าใช้ด้วยวิธีเดิมก่อน แล้วเชื่อมโยงในการตั้งค่า',
  'auth.linkRequiredDismiss': 'เข้าใจแล้ว',
  'auth.error.cancelled': 'ยกเลิกการลงชื่อเข้าใช้แล้ว',
  'auth.error.timeout': 'หมดเวลาลงชื่อเข้าใช้ โปรดลองอีกครั้ง',
  'auth.error.network': 'เชื่อมต่อบริการลงชื่อเข้าใช้ไม่ได้ ตรวจสอบเครือข่าย',
  'auth.error.failed': 'ลงชื่อเข้าใช้ไม่สำเร็จ โปรดลองอีกครั้ง',
  'auth.error.logoutFailed': 'ออกจากระบบไม่สำเร็จ โปรดลองอีกครั้ง',
  'auth.switchingAccount': 'กำลังสลับบัญชี',
  'auth.switchSaveFailed': 'ยังมีข้อความที่ไม่ได้บันทึก จึงยังไม่สลับบัญชี',
  'auth.retrySave': 'บันทึกอีกครั้ง',
  'auth.logout': 'ออกจากระบบ',
} satisfies Record<keyof typeof source, string>
