import { type CallOptions, Code, ConnectError } from '@connectrpc/connect'
import { SYNC_RPC_TIMEOUT_MS } from './limits.ts'

/** Who is signed in, as a lease asks it anew before every call. */
export interface IdentityAuth {
  getCurrentUserId(): string | null
  getAccessToken(): string | null
  /** True when a new token is in place. */
  refresh(): Promise<boolean>
  /** Whether the backend refused the token. */
  isUnauthenticated(error: unknown): boolean
}

export class IdentityLeaseRevoked extends Error {
  override name = 'IdentityLeaseRevoked'
  readonly userId: string

  constructor(userId: string) {
    super(`Work for user ${userId} has ended: somebody else is signed in, or cloud sync is off.`)
    this.userId = userId
  }
}

/** Makes one call of the backend. */
export type CloudRequest = <T>(invoke: (options: CallOptions) => Promise<T>, timeoutMs?: number) => Promise<T>

interface LeaseOptions {
  userId: string
  signal: AbortSignal
  /** What else has to hold, beside who is signed in. */
  isCurrent?: () => boolean
  auth: IdentityAuth
}

/**
 * Binds calls of the backend to one user. None is sent once that user has gone, and an answer that comes later reaches
 * nobody.
 */
export class IdentityLease {
  readonly userId: string
  readonly signal: AbortSignal
  readonly #isCurrent: () => boolean
  readonly #auth: IdentityAuth

  constructor({ userId, signal, isCurrent = () => true, auth }: LeaseOptions) {
    this.userId = userId
    this.signal = signal
    this.#isCurrent = isCurrent
    this.#auth = auth
  }

  isCurrent(): boolean {
    return !this.signal.aborted && this.#auth.getCurrentUserId() === this.userId && this.#isCurrent()
  }

  assertCurrent(): void {
    if (!this.isCurrent()) throw new IdentityLeaseRevoked(this.userId)
  }

  readonly request: CloudRequest = async (invoke, timeoutMs = SYNC_RPC_TIMEOUT_MS) => {
    const send = () => invoke({ headers: this.#headers(), signal: this.signal, timeoutMs })
    const answer = await send().catch(async (error: unknown) => {
      this.assertCurrent()
      if (!this.#auth.isUnauthenticated(error)) throw error
      if (await this.#auth.refresh()) return send()
      // Whoever may not renew it is signed out by now. Otherwise the line was broken, and that passes.
      this.assertCurrent()
      throw new ConnectError(
        'The session could not be renewed.',
        Code.Unavailable,
        undefined,
        undefined,
        error,
      )
    })
    this.assertCurrent()
    return answer
  }

  /** Checks and reads the token in one step: the account cannot change in between. */
  #headers(): Record<string, string> {
    this.assertCurrent()
    const token = this.#auth.getAccessToken()
    if (!token) throw new IdentityLeaseRevoked(this.userId)
    return { Authorization: `Bearer ${token}` }
  }
}
