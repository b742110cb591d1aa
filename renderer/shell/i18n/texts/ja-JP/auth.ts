/*
 * Words signing in and out in Japanese, including waiting for the browser, switching accounts, and
 * a session that ended or an account that was deleted.
 */
import type { auth as source } from '../zh-CN/auth.ts'

/**
 * The two switching failures differ in their outcome. With unsaved text the switch is not made,
 * and saving can be tried again; an unfinished switch leaves the workspace locked and asks for a
 * restart. The text for a lost session comes in two versions, so that one can name the email
 * address to use and the other works without it.
 */
export const auth = {
  'auth.loginTitle': 'Larkspindleにサインイン',
  'auth.loginSubtitle': 'サインインすると、作品はこのコンピューター上の自分のアカウントに保存されます。',
  'auth.googleLogin': 'Googleで続ける',
  'auth.appleLogin': 'Appleで続ける',
  'auth.googlePending': 'ブラウザーでGoogleのサインインを完了してください',
  'auth.applePending': 'ブラウザーでAppleのサインインを完了してください',
  'auth.cancelLogin': 'サインインをやめる',
  'auth.checkingSession': 'サインイン状態を確認中…',
  'auth.linkRequiredTitle': 'このメールアドレスにはアカウントがあります',
  'auth.linkRequiredBody':
    '{email}は別の方法で登録されています。元の方法でサインインし、設定で連携してください。',
  'auth.linkRequiredDismiss': 'わかりました',
  'auth.error.cancelled': 'サインインをキャンセルしました。',
  'auth.error.timeout': 'サインインが時間切れになりました。もう一度お試しください。',
  'auth.error.network': 'サインインサービスに接続できません。通信環境をご確認ください。',
  'auth.error.failed': 'サインインできませんでした。しばらくしてからもう一度お試しください。',
  'auth.error.logoutFailed': 'サインアウトできませんでした。しばらくしてからもう一度お試しください。',
  'auth.switchingAccount': 'アカウントを切り替えています…',
  'auth.switchUnfinished':
    'アカウントの切り替えを完了できなかったため、作業画面はロックされています。作品はこのコンピューターに残っています。アプリを再起動してください。',
  'auth.switchSaveFailed': 'まだ保存されていない文章があるため、アカウントを切り替えませんでした。',
  'auth.retrySave': 'もう一度保存',
  'auth.logout': 'サインアウト',
  'auth.login': 'サインイン',
  'auth.deleted.title': 'アカウントを削除しました',
  'auth.deleted.body': 'クラウドの作品も削除しました。このコンピューターにあるものは残っています。',
  'auth.lost.title': 'サインインが切れました',
  'auth.lost.body':
    '作品はすべてこのコンピューターに残っています。もう一度サインインすると、元どおりになります。',
  'auth.lost.bodyNamed':
    '作品はすべてこのコンピューターに残っています。もう一度{email}でサインインすると、元どおりになります。',
} satisfies Record<keyof typeof source, string>
