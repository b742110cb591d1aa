/*
 * Words the welcome screen, which offers signing in or looking around first.
 */
import type { onboarding as source } from '../zh-CN/onboarding.ts'

/**
 * The subtitle tells newcomers that signing in still keeps their novels on this computer.
 */
export const onboarding = {
  'onboarding.skip': 'Skip',
  'onboarding.login.kicker': 'Welcome to Larkspindle',
  'onboarding.login.greeting': 'Start writing your book',
  'onboarding.login.subtitle':
    'Sign in, and your novels are kept on this computer, in an account of your own.',
  'onboarding.login.localOnly': 'Look around first',
} satisfies Record<keyof typeof source, string>
