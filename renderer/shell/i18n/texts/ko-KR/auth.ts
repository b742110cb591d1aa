/*
 * Korean texts for signing in and out, switching accounts, and the notices after an account is
 * deleted or a session is lost. The error texts cover cancelling, timeout, network trouble and
 * other failures, and the switching texts tell an unfinished switch from one refused because of
 * unsaved writing.
 */
import type { auth as source } from '../zh-CN/auth.ts'

/**
 * The lost-session notice exists twice: bodyNamed needs an {email} value, body works without one.
 * A noun follows {email} in these texts, so the Korean particle fits whatever the address ends in.
 */
export const auth = {
  'auth.loginTitle': 'Larkspindle 로그인',
  'auth.loginSubtitle': '로그인하면 작품이 이 컴퓨터의 내 계정에 저장됩니다.',
  'auth.googleLogin': 'Google로 계속하기',
  'auth.appleLogin': 'Apple로 계속하기',
  'auth.googlePending': '브라우저에서 Google 로그인을 마치세요',
  'auth.applePending': '브라우저에서 Apple 로그인을 마치세요',
  'auth.cancelLogin': '로그인 취소',
  'auth.checkingSession': '로그인 상태 확인 중…',
  'auth.linkRequiredTitle': '이 이메일에는 이미 계정이 있습니다',
  'auth.linkRequiredBody':
    '{email} 주소는 다른 방법으로 가입되어 있습니다. 기존 방법으로 로그인한 뒤 설정에서 연결하세요.',
  'auth.linkRequiredDismiss': '확인',
  'auth.error.cancelled': '로그인을 취소했습니다.',
  'auth.error.timeout': '로그인 시간이 초과되었습니다. 다시 시도하세요.',
  'auth.error.network': '로그인 서비스에 연결할 수 없습니다. 네트워크를 확인하세요.',
  'auth.error.failed': '로그인할 수 없습니다. 잠시 후 다시 시도하세요.',
  'auth.error.logoutFailed': '로그아웃할 수 없습니다. 잠시 후 다시 시도하세요.',
  'auth.switchingAccount': '계정을 전환하는 중…',
  'auth.switchUnfinished':
    '계정 전환을 마치지 못해 작업 화면이 잠겼습니다. 작품은 이 컴퓨터에 그대로 있습니다. 앱을 다시 시작하세요.',
  'auth.switchSaveFailed': '아직 저장되지 않은 글이 있어 계정을 전환하지 않았습니다.',
  'auth.retrySave': '다시 저장',
  'auth.logout': '로그아웃',
  'auth.login': '로그인',
  'auth.deleted.title': '계정을 삭제했습니다',
  'auth.deleted.body': '클라우드의 작품도 함께 삭제했습니다. 이 컴퓨터에 있는 것은 그대로 있습니다.',
  'auth.lost.title': '로그인이 풀렸습니다',
  'auth.lost.body': '작품은 모두 이 컴퓨터에 그대로 있습니다. 다시 로그인하면 모두 돌아옵니다.',
  'auth.lost.bodyNamed':
    '작품은 모두 이 컴퓨터에 그대로 있습니다. {email} 계정으로 다시 로그인하면 모두 돌아옵니다.',
} satisfies Record<keyof typeof source, string>
