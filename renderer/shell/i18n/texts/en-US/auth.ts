/*
 * English texts for signing in and out, linking an email that already has an account, switching
 * accounts, and explaining why a session ended. The Chinese table serves only as a type and fixes
 * which keys must be here.
 */
import type { auth as source } from '../zh-CN/auth.ts'

/**
 * The messages have to say exactly what happened to the novels. After a deletion they are gone
 * from the cloud but not from this computer; after a lost sign-in they are still here, and
 * bodyNamed adds the {email} to use where body has none. switchSaveFailed means that the switch
 * did not happen, whereas switchUnfinished means that it stopped midway and the workspace is
 * locked until a restart.
 */
export const auth = {
  'auth.loginTitle': 'Sign in to Larkspindle',
  'auth.loginSubtitle': 'Your novels are kept on this computer, in an account of your own.',
  'auth.googleLogin': 'Continue with Google',
  'auth.appleLogin': 'Continue with Apple',
  'auth.googlePending': 'Finish signing in with Google in your browser',
  'auth.applePending': 'Finish signing in with Apple in your browser',
  'auth.cancelLogin': 'Cancel',
  'auth.checkingSession': 'Checking your sign-in…',
  'auth.linkRequiredTitle': 'This email already has an account',
  'auth.linkRequiredBody':
    '{email} was registered another way. Sign in that way first, then link it in Settings.',
  'auth.linkRequiredDismiss': 'Got it',
  'auth.error.cancelled': 'Sign-in was cancelled.',
  'auth.error.timeout': 'Sign-in took too long. Please try again.',
  'auth.error.network': 'Unable to reach the sign-in service. Check your connection.',
  'auth.error.failed': 'Unable to sign in. Please try again.',
  'auth.error.logoutFailed': 'Unable to sign out. Please try again.',
  'auth.switchingAccount': 'Switching accounts…',
  'auth.switchUnfinished':
    'The account switch could not finish, so the workspace is locked. Your novels are still on this computer. Please restart the app.',
  'auth.switchSaveFailed': 'Some text is not saved yet, so the account was not switched.',
  'auth.retrySave': 'Save again',
  'auth.logout': 'Sign out',
  'auth.login': 'Sign in',
  'auth.deleted.title': 'Your account was deleted',
  'auth.deleted.body': 'Its novels are gone from the cloud. On this computer nothing was deleted.',
  'auth.lost.title': 'You were signed out',
  'auth.lost.body': 'Your novels are still on this computer. Sign in again, and everything is back.',
  'auth.lost.bodyNamed':
    'Your novels are still on this computer. Sign in again as {email}, and everything is back.',
} satisfies Record<keyof typeof source, string>
