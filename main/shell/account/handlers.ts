/*
 * Binds the IPC channels for sessions, sign-in, linking and account deletion to the account
 * services. Sign-in and Apple linking share one browser flow, and each turns the outcome's kind
 * into its own answer. Since one flow at most is pending, starting another ends it, and either
 * cancel channel stops whichever is waiting.
 */
import { z } from 'zod'
import type {
  AppleLinkAnswer,
  LinkRequired,
  SignedIn,
  SignInProvider,
} from '../../../shared/account/requests.ts'
import { answer, AppIpcError, noInput, sanitizeError } from '../../ipc/index.ts'
import type { AccountServices } from './services.ts'
import { setAuthoritativeUsage } from './storage-usage.ts'

const DONE = { ok: true } as const

export function registerAuthHandlers({ auth, browser }: AccountServices): void {
  answer('authLogOut', noInput, async () => {
    await auth.logOut()
    return DONE
  })
  answer('authGetSession', noInput, async () => {
    // The stored session is restored only while no user is known. The state is read again
    // afterwards, because loading may have changed it.
    if (!auth.getAuthState().user) await auth.ensureAuthStateLoaded()
    const { user, expiresAt } = auth.getAuthState()
    return user && { user, expiresAt }
  })
  answer('authGetLostSession', noInput, () => auth.getLostSession())
  answer('authStartGoogleLogin', noInput, () => signIn('google'))
  answer('authStartAppleLogin', noInput, () => signIn('apple'))
  for (const channel of ['authCancelGoogleLogin', 'authCancelAppleLogin'] as const) {
    answer(channel, noInput, () => {
      browser.cancelDesktopOAuthFlow()
      return DONE
    })
  }
  answer('authStartAppleLink', noInput, startAppleLinkFlow)
  answer('authListLinkedIdentities', noInput, () => auth.identity.listLinkedIdentities())
  answer('accountGetSummary', noInput, async () => {
    const summary = await auth.identity.getAccountSummary()
    if (summary) setAuthoritativeUsage(summary.storageUsedBytes, summary.storageLimitBytes)
    return summary
  })

  async function signIn(provider: SignInProvider): Promise<SignedIn | LinkRequired> {
    const outcome = await browser.startFlow(provider, 'login')
    // An account that must be linked first is an answer, not an error, and carries the email and
    // provider along. The remaining kinds, 'linked' and 'reauth', make the call fail.
    if (outcome.kind === 'session') return outcome.output
    if (outcome.kind !== 'link_required') throw new Error('The sign-in ended without a session')
    return { linkRequired: true, email: outcome.email, provider: outcome.provider }
  }

  async function startAppleLinkFlow(): Promise<AppleLinkAnswer> {
    try {
      const outcome = await browser.startFlow('apple', 'link')
      return outcome.kind === 'linked'
        ? { linked: true, provider: outcome.provider }
        : { linked: false, reason: 'unexpected' }
    } catch (error) {
      // Unlike sign-in, linking answers its failures instead of throwing them. This check comes
      // first, or the fixed reason would be lost to the general case below.
      if (error instanceof AppIpcError) return { linked: false, reason: 'method_unavailable' }
      return { linked: false, reason: error instanceof Error ? sanitizeError(error).message : 'failed' }
    }
  }
}

const verifyIdentityInput = z.strictObject({ provider: z.enum(['google', 'apple']) })

export function registerAccountDeletionHandlers({ deletion }: AccountServices): void {
  answer('accountDeletionVerifyIdentity', verifyIdentityInput, ({ provider }) =>
    deletion.verifyIdentity(provider),
  )
  // Answers 'reauth_required' unless a verification has succeeded before and its receipt is still
  // held.
  answer('accountDeletionRequest', noInput, () => deletion.acceptAccountDeletion())
}
