import { create } from 'zustand'
import type { AuthUser, LostSession, SignInProvider } from '../../../shared/account/requests.ts'
import { describeIpcError, describeRefusal } from '../errors/describe-error.ts'
import type { MessageKey } from '../i18n/translate.ts'
import { quillVane } from '../quill-vane.ts'
import { useAppModalsStore } from '../stores/app-modals-store.ts'

interface AuthState {
  /** A check or a sign-in is running; true until the first check has settled. */
  isLoading: boolean
  /** The provider whose sign-in goes on in the browser. */
  activeProvider: SignInProvider | null
  isAuthenticated: boolean
  user: AuthUser | null
  /** Nobody is signed in, and nobody has signed out either. */
  lostSession: LostSession | null
  lastError: MessageKey | null
  /** The e-mail belongs to an account that has to be linked with this provider first. */
  linkRequired: { email: string; provider: string } | null
}

interface AuthActions {
  checkSession: () => Promise<void>
  /** True when the author is signed in, false when the attempt ended without a session. */
  signInWithGoogle: () => Promise<boolean>
  signInWithApple: () => Promise<boolean>
  cancelGoogleLogin: () => Promise<void>
  cancelAppleLogin: () => Promise<void>
  logOut: () => Promise<void>
  clearError: () => void
  dismissLinkRequired: () => void
  handleSessionEvicted: () => void
}

const SIGNED_OUT = { isAuthenticated: false, user: null, lostSession: null } as const
const SETTLED = { isLoading: false, activeProvider: null } as const

const PROVIDERS = {
  google: {
    start: () => quillVane.authStartGoogleLogin(),
    cancel: () => quillVane.authCancelGoogleLogin(),
  },
  apple: { start: () => quillVane.authStartAppleLogin(), cancel: () => quillVane.authCancelAppleLogin() },
}

/** The page's mirror of who is signed in. */
export const useAuthStore = create<AuthState & AuthActions>()((set, get) => {
  /** Moves on with every action that overrides earlier ones; an answer of an older generation is dropped. */
  let generation = 0

  async function signIn(provider: SignInProvider): Promise<boolean> {
    if (get().activeProvider) return false
    const attempt = ++generation
    set({ lastError: null, linkRequired: null, isLoading: true, activeProvider: provider })
    try {
      const answer = await PROVIDERS[provider].start()
      if (attempt !== generation) return false
      if ('linkRequired' in answer) {
        set({ ...SETTLED, linkRequired: { email: answer.email, provider: answer.provider } })
        return false
      }
      generation += 1
      set({ ...SETTLED, isAuthenticated: true, user: answer.user, lostSession: null })
      return true
    } catch (error) {
      if (attempt !== generation) return false
      set({ ...SETTLED, lastError: signInErrorKey(error) })
      throw error
    }
  }

  async function cancel(provider: SignInProvider): Promise<void> {
    if (get().activeProvider !== provider) return
    const cancelled = ++generation
    await PROVIDERS[provider].cancel().catch(() => {})
    if (cancelled === generation) set(SETTLED)
  }

  return {
    ...SIGNED_OUT,
    isLoading: true,
    activeProvider: null,
    lastError: null,
    linkRequired: null,

    async checkSession() {
      if (get().activeProvider) return
      const asked = generation
      set({ isLoading: true, lastError: null })
      const session = await quillVane.authGetSession().catch(() => null)
      const lostSession = session ? null : await quillVane.authGetLostSession().catch(() => null)
      if (asked !== generation) return
      set({
        isLoading: false,
        isAuthenticated: session !== null,
        user: session?.user ?? null,
        lostSession,
      })
    },
    signInWithGoogle: () => signIn('google'),
    signInWithApple: () => signIn('apple'),
    cancelGoogleLogin: () => cancel('google'),
    cancelAppleLogin: () => cancel('apple'),

    async logOut() {
      const asked = generation
      set({ lastError: null })
      try {
        await quillVane.authLogOut()
      } catch {
        set({ lastError: 'auth.error.logoutFailed' })
        return
      }
      if (asked !== generation) return
      generation += 1
      set({ ...SIGNED_OUT, ...SETTLED })
    },
    clearError: () => set({ lastError: null }),
    dismissLinkRequired: () => set({ linkRequired: null }),

    handleSessionEvicted() {
      generation += 1
      set({ ...SIGNED_OUT, ...SETTLED, linkRequired: null })
    },
  }
})

function signInErrorKey(error: unknown): MessageKey {
  const message = error instanceof Error ? error.message : ''
  // Here, in the browser, or by a sign-in that began in another window.
  if (/cancel|denied|superseded/i.test(message)) return 'auth.error.cancelled'
  if (/timed? ?out/i.test(message)) return 'auth.error.timeout'
  const refusal = describeRefusal(error)
  if (refusal) return refusal.key
  return describeIpcError(error).kind === 'network' ? 'auth.error.network' : 'auth.error.failed'
}

export async function cancelActiveOAuthLogin(): Promise<void> {
  const { activeProvider, cancelGoogleLogin, cancelAppleLogin } = useAuthStore.getState()
  if (activeProvider === 'google') await cancelGoogleLogin()
  if (activeProvider === 'apple') await cancelAppleLogin()
}

/** Whoever needs an account asks here first; without one the sign-in dialog opens, and the answer is false. */
export function requireSignedInAccount(): boolean {
  const { isAuthenticated } = useAuthStore.getState()
  if (!isAuthenticated) useAppModalsStore.getState().openAuthModal()
  return isAuthenticated
}
