/*
 * Korean texts for the welcome screen, where a user can sign in, skip, or look around first.
 */
import type { onboarding as source } from '../zh-CN/onboarding.ts'

/**
 * Keys must match the zh-CN table exactly.
 */
export const onboarding = {
  'onboarding.skip': '건너뛰기',
  'onboarding.login.kicker': 'Larkspindle에 오신 것을 환영합니다',
  'onboarding.login.greeting': '이제 작품을 써 보세요',
  'onboarding.login.subtitle': '로그인하면 작품이 이 컴퓨터의 내 계정에 저장됩니다.',
  'onboarding.login.localOnly': '먼저 둘러보기',
} satisfies Record<keyof typeof source, string>
