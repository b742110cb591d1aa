import { createClient } from '@connectrpc/connect'
import type { Secrets } from '../../../desktop/index.ts'
import { IdentityService } from '../../../proto/index.ts'
import type { LostSession } from '../../../shared/account/requests.ts'
import {
  accountRuntime,
  type AccountRuntimeBoundary,
  type Env,
  systemEnv,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import {
  type BackendTransports,
  createTransports,
  isUnauthenticated,
  makeWithAuthRetry,
} from '../backend/index.ts'
import { Identity, isRefreshRejected } from './identity.ts'
import { PROACTIVE_REFRESH_SKEW_MS } from './limits.ts'
import { LostSessionFile } from './session/lost-session.ts'
import { type EvictionReason, type ResetRevocation, SessionLifecycle } from './session/session-lifecycle.ts'
import type { SessionEvent, SessionSnapshot } from './session/session-lifecycle.ts'
import { type AuthSession, expiresAtMs } from './session/session.ts'
import { TokenFile } from './session/token-file.ts'

interface AuthServiceOptions {
  secrets: Pick<Secrets, 'encrypt' | 'decrypt'>
  /** The token file of this device. */
  authFilePath: string
  resolveGrpcUrls: () => { mainUrl: string; syncUrl: string }
  boundary?: Pick<AccountRuntimeBoundary, 'assertAccessible'>
  env?: Env
}

/**
 * Who is signed in, and the way to the backend in their name. The process has one of these; its answers hold
 * for this moment, so whoever waits in between asks again.
 */
export class AuthService {
  /** The pair on which every backend client is built. */
  readonly resolveTransports: () => BackendTransports
  readonly identity: Identity
  readonly #sessions: SessionLifecycle
  readonly #tokenFile: TokenFile
  readonly #lostSession: LostSessionFile
  readonly #env: Env
  readonly #withAuthRetry: ReturnType<typeof makeWithAuthRetry>

  constructor({ secrets, authFilePath, resolveGrpcUrls, ...given }: AuthServiceOptions) {
    const { boundary = accountRuntime, env = systemEnv } = given
    const tokenFile = new TokenFile(authFilePath, secrets)
    this.#env = env
    this.#tokenFile = tokenFile
    this.#sessions = new SessionLifecycle(
      {
        loadTokens: () => tokenFile.load(),
        storeTokens: (tokens) => tokenFile.store(tokens),
        deleteTokens: () => tokenFile.delete(),
        refreshSession: (refreshToken) => this.identity.refreshSession(refreshToken),
        isRefreshRejected,
        onPersistenceError: (operation, error) =>
          warnErrorMetadata('[auth] The auth session file could not be changed', error, {
            ids: { operation },
          }),
      },
      env,
    )
    this.#lostSession = new LostSessionFile(`${authFilePath}.lost.json`)
    this.onSessionEvent((event) => this.#lostSession.hear(event))
    this.#withAuthRetry = makeWithAuthRetry({ isUnauthenticated, refresh: () => this.refreshAccessToken() })
    this.resolveTransports = createTransports({
      boundary,
      getAccessToken: () => this.getAccessToken(),
      resolveUrls: resolveGrpcUrls,
    })
    this.identity = new Identity(
      () => createClient(IdentityService, this.resolveTransports().main),
      (call) => this.callProtected(call),
    )
  }

  /** Restores the stored sign-in on the first call; true when somebody is signed in. */
  ensureAuthStateLoaded(): Promise<boolean> {
    return this.#sessions.ensureLoaded()
  }

  getAuthState(): SessionSnapshot {
    return this.#sessions.getSnapshot()
  }

  getCurrentUserId(): string | null {
    return this.getAuthState().user?.id || null
  }

  /** Whose session ended without their asking, or cannot be read now; null while somebody is signed in. */
  async getLostSession(): Promise<LostSession | null> {
    if (this.getCurrentUserId()) return null
    const isOutOfReach = (await this.#tokenFile.load()).kind === 'unavailable'
    return isOutOfReach ? { email: '' } : this.#lostSession.read()
  }

  getAccessToken(): string | null {
    return this.getAuthState().accessToken
  }

  /** Hears the id of whoever is signed in from now on, null for nobody. Answers the way to stop listening. */
  onAuthStateChanged(listener: (userId: string | null) => void): () => void {
    return this.onSessionEvent((event) => {
      if (event.kind === 'auth_state_changed') listener(event.userId)
    })
  }

  /** Hears that somebody is signed in after nobody was. */
  onAuthenticated(listener: () => void): () => void {
    return this.onSessionEvent((event) => {
      if (event.kind === 'authenticated') listener()
    })
  }

  onSessionEvent(listener: (event: SessionEvent) => void): () => void {
    return this.#sessions.subscribe(listener)
  }

  establishSession(session: AuthSession): Promise<void> {
    return this.#sessions.establishSession(session)
  }

  evictSession(reason: EvictionReason): Promise<void> {
    return this.#sessions.evictSession(reason)
  }

  /** Signs out at once; the backend hears of it when it can. */
  logOut(): Promise<void> {
    return this.#sessions.logout((tokens) => this.identity.logout(tokens))
  }

  /** True when new tokens are in place. */
  refreshAccessToken(): Promise<boolean> {
    return this.#sessions.refreshSession()
  }

  /** Ends the session at the backend but not here, for a reset that takes all local data away. */
  revokeCurrentSessionForReset(timeoutMs: number): Promise<ResetRevocation> {
    return this.#sessions.revokeCurrentSessionForReset({
      timeoutMs,
      revoke: (tokens) => this.identity.logout(tokens),
    })
  }

  /** Rejects unless the next start would find on disk whoever is signed in now, or nobody. */
  async waitForAuthPersistence(): Promise<void> {
    await this.#sessions.whenQueueIdle()
    const stored = await this.#tokenFile.load()
    const userId = this.getCurrentUserId()
    const isKept =
      userId === null ? stored.kind === 'absent' : stored.kind === 'ok' && stored.tokens.userId === userId
    if (!isKept) throw new Error('Account credentials could not be persisted')
  }

  /**
   * The one way to make a backend call for the signed-in user: a token that is about to end is renewed first,
   * and a call refused for its token is made once more with a new one.
   */
  async callProtected<T>(call: () => Promise<T>): Promise<T> {
    await this.ensureAuthStateLoaded()
    const { refreshToken, expiresAt } = this.getAuthState()
    const end = expiresAtMs(expiresAt)
    if (refreshToken && end > 0 && this.#env.now() >= end - PROACTIVE_REFRESH_SKEW_MS) {
      await this.refreshAccessToken()
    }
    return this.#withAuthRetry(call)
  }
}
