/*
 * Checks at a fixed interval, and whenever somebody signs in, whether the access token is close to
 * its end, and has `AuthService` renew it if so. `start` sets up both triggers and checks once at
 * once; `stop` removes them but lets a running check finish. Every trigger goes through `tick`,
 * which reads the state afresh.
 */
import { type Env, systemEnv, warnErrorMetadata } from '../../runtime/index.ts'
import type { AuthService } from './auth-service.ts'
import { CHECK_INTERVAL_MS, REFRESH_LEAD_MS } from './limits.ts'
import { expiresAtMs } from './session/session.ts'

type Auth = Pick<
  AuthService,
  'ensureAuthStateLoaded' | 'getAuthState' | 'onAuthenticated' | 'refreshAccessToken'
>

/** Renews the access token before it ends, so that calls rarely meet an expired one. Never signs anybody out. */
export class TokenRefreshScheduler {
  readonly #auth: Auth
  readonly #env: Env
  readonly #intervalMs: number
  readonly #leadMs: number
  #timer: NodeJS.Timeout | undefined
  #stopListening: (() => void) | undefined
  #isChecking = false

  constructor(
    auth: Auth,
    {
      intervalMs = CHECK_INTERVAL_MS,
      leadMs = REFRESH_LEAD_MS,
    }: { intervalMs?: number; leadMs?: number } = {},
    env = systemEnv,
  ) {
    this.#auth = auth
    this.#env = env
    this.#intervalMs = intervalMs
    this.#leadMs = leadMs
  }

  start(): void {
    // `unref` keeps this timer from holding the process open.
    this.#timer = setInterval(() => void this.tick(), this.#intervalMs).unref()
    this.#stopListening = this.#auth.onAuthenticated(() => void this.tick())
    void this.tick()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#stopListening?.()
    this.#timer = undefined
    this.#stopListening = undefined
  }

  /** One check; a second one meanwhile does nothing. Never fails: the next one tries again. */
  async tick(): Promise<void> {
    if (this.#isChecking) return
    this.#isChecking = true
    try {
      await this.#auth.ensureAuthStateLoaded()
      const { refreshToken, expiresAt } = this.#auth.getAuthState()
      const end = expiresAtMs(expiresAt)
      // An unknown end, 0, is never due. With `expiresAt` 1000 and a lead of 60,000 ms, renewal is
      // due from 940,000 ms on.
      const isDue = refreshToken !== null && end > 0 && this.#env.now() >= end - this.#leadMs
      if (isDue) await this.#auth.refreshAccessToken()
    } catch (error) {
      warnErrorMetadata('[auth] The access token is renewed at the next check', error)
    } finally {
      this.#isChecking = false
    }
  }
}
