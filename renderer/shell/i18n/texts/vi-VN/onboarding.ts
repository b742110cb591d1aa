/*
 * Supplies the Vietnamese texts for the welcome and first sign-in screen, including the choice to
 * look around first.
 */
import type { onboarding as source } from '../zh-CN/onboarding.ts'

export const onboarding = {
  'onboarding.skip': 'Bỏ qua',
  'onboarding.login.kicker': 'Chào mừng bạn đến với Larkspindle',
  'onboarding.login.greeting': 'Bắt đầu viết cuốn sách của bạn',
  'onboarding.login.subtitle': 'Khi đăng nhập, tác phẩm được lưu trên máy này, trong tài khoản của bạn.',
  'onboarding.login.localOnly': 'Xem qua trước',
} satisfies Record<keyof typeof source, string>
