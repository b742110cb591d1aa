/**
 * Chinese welcome texts, telling authors where their works are kept after sign-in.
 */
export const onboarding = {
  'onboarding.skip': '跳过',
  'onboarding.login.kicker': '欢迎来到 Larkspindle',
  'onboarding.login.greeting': '开始写你的书',
  'onboarding.login.subtitle': '登录后，作品保存在这台电脑上，归在你的账号下。',
  'onboarding.login.localOnly': '先看看',
}
