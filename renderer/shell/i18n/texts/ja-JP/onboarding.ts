/*
 * Japanese texts for the welcome screen, which offers signing in, skipping, or looking around
 * first.
 */
import type { onboarding as source } from '../zh-CN/onboarding.ts'

/**
 * The source type fixes the key set.
 */
export const onboarding = {
  'onboarding.skip': 'スキップ',
  'onboarding.login.kicker': 'Larkspindleへようこそ',
  'onboarding.login.greeting': '本を書き始めましょう',
  'onboarding.login.subtitle':
    'サインインすると、作品はこのコンピューター上の自分のアカウントに保存されます。',
  'onboarding.login.localOnly': '先に見てみる',
} satisfies Record<keyof typeof source, string>
