/*
 * Supplies the Thai texts for the welcome and first sign-in screen, including the choice to look
 * around first.
 */
import type { onboarding as source } from '../zh-CN/onboarding.ts'

export const onboarding = {
  'onboarding.skip': 'ข้าม',
  'onboarding.login.kicker': 'ยินดีต้อนรับสู่ Larkspindle',
  'onboarding.login.greeting': 'เริ่มเขียนนิยายของคุณ',
  'onboarding.login.subtitle': 'เมื่อลงชื่อเข้าใช้ นิยายจะเก็บไว้ในเครื่องนี้ ในบัญชีของคุณเอง',
  'onboarding.login.localOnly': 'ดูรอบ ๆ ก่อน',
} satisfies Record<keyof typeof source, string>
