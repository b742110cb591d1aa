/*
 * Deleting an account takes two steps: a browser flow yields a receipt, kept in memory with a
 * fresh idempotency key, and a later request sends both to the backend. Without that pair the
 * request is refused before anything is sent. A failed flow or backend call comes back as a
 * rejection code, looked up by its Connect code where it has one. Once the backend accepts, the
 * pair is dropped and the session evicted.
 */
import { Code, ConnectError } from '@connectrpc/connect'
import type { DeletionRejection, ReauthRejection, SignInProvider } from '../../../shared/account/requests.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Env, systemEnv } from '../../runtime/index.ts'
import type { AuthService } from './auth-service.ts'
import type { BrowserSignIn } from './browser-sign-in.ts'

/** Proof that the account's holder was there. Every attempt with it carries the same key, and counts once. */
interface Confirmation {
  reauthReceipt: string
  idempotencyKey: string
}

/** Deletes the account at the backend, once its holder has been confirmed in the browser. */
export class AccountDeletion {
  readonly #auth: AuthService
  readonly #browser: BrowserSignIn
  readonly #env: Env
  #confirmation: Confirmation | undefined

  constructor(auth: AuthService, browser: BrowserSignIn, env = systemEnv) {
    this.#auth = auth
    this.#browser = browser
    this.#env = env
  }

  async verifyIdentity(
    provider: SignInProvider,
  ): Promise<{ status: 'verified' } | { status: 'rejected'; code: ReauthRejection }> {
    try {
      const outcome = await this.#browser.startFlow(provider, 'reauth')
      if (outcome.kind !== 'reauth') return { status: 'rejected', code: 'unknown' }
      // The key is made once per confirmation, not per request, so a repeated request carries the
      // same one. Verifying again replaces receipt and key together.
      this.#confirmation = { reauthReceipt: outcome.receipt, idempotencyKey: this.#env.uuid() }
      return { status: 'verified' }
    } catch (error) {
      return { status: 'rejected', code: toReauthRejection(error) }
    }
  }

  /** Local data stays; the session ends as by any sign-out. */
  async acceptAccountDeletion(): Promise<
    { status: 'accepted' } | { status: 'rejected'; code: DeletionRejection }
  > {
    if (!this.#confirmation) return { status: 'rejected', code: 'reauth_required' }
    try {
      await this.#auth.identity.requestAccountDeletion(this.#confirmation)
    } catch (error) {
      const code = toRequestRejection(error)
      // Only a refusal of the proof itself drops it. After a code such as 'network' it stays, so
      // the request can be repeated without another trip to the browser.
      if (code === 'reauth_required') this.forgetReauthReceipt()
      return { status: 'rejected', code }
    }
    this.forgetReauthReceipt()
    await this.#auth.evictSession('deleted')
    return { status: 'accepted' }
  }

  forgetReauthReceipt(): void {
    this.#confirmation = undefined
  }
}

const REAUTH_REJECTIONS: Partial<Record<Code, ReauthRejection>> = {
  [Code.Unauthenticated]: 'wrong_credentials',
  [Code.PermissionDenied]: 'wrong_credentials',
  [Code.FailedPrecondition]: 'method_unavailable',
  [Code.InvalidArgument]: 'method_unavailable',
  [Code.NotFound]: 'method_unavailable',
  [Code.Canceled]: 'cancelled',
  [Code.Unavailable]: 'network',
  [Code.DeadlineExceeded]: 'network',
}

function toReauthRejection(error: unknown): ReauthRejection {
  if (error instanceof ConnectError) return REAUTH_REJECTIONS[error.code] ?? 'unknown'
  if (error instanceof AppIpcError) return 'method_unavailable'
  // The flow's own failures are plain errors, told apart by their text alone: 'google reauth timed
  // out' gives 'cancelled', and so does an 'access_denied' brought back by the browser. Rewording
  // those messages in the sign-in flow changes the answer here.
  const wasGivenUp = error instanceof Error && /cancel|timed out|superseded|denied/i.test(error.message)
  return wasGivenUp ? 'cancelled' : 'unknown'
}

const REQUEST_REJECTIONS: Partial<Record<Code, DeletionRejection>> = {
  [Code.Unauthenticated]: 'reauth_required',
  [Code.PermissionDenied]: 'reauth_required',
  [Code.FailedPrecondition]: 'not_supported',
  [Code.Unavailable]: 'network',
  [Code.DeadlineExceeded]: 'network',
  [Code.Canceled]: 'network',
}

function toRequestRejection(error: unknown): DeletionRejection {
  return (error instanceof ConnectError && REQUEST_REJECTIONS[error.code]) || 'unknown'
}
