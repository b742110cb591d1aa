import { type Env, systemEnv, warnErrorMetadata } from '../../../runtime/index.ts'
import { type AuthSession, fromStoredTokens, type StoredSessionTokens, toStoredTokens } from './session.ts'
import type { TokenLoadResult } from './token-file.ts'

export interface SessionSnapshot {
  user: AuthSession['user'] | null
  accessToken: string | null
  refreshToken: string | null
  /** 0 while signed out. */
  expiresAt: number
}

export type EvictionReason = 'logout' | 'deleted' | 'corrupt' | 'refresh_failed'

export type SessionEvent =
  /** Nobody was signed in before. */
  | { kind: 'authenticated' }
  | { kind: 'auth_state_changed'; userId: string | null }
  /** The e-mail is empty when nobody knows it. */
  | { kind: 'evicted'; reason: EvictionReason; email: string }

export type ResetRevocation = 'confirmed' | 'unconfirmed' | 'not_authenticated'

interface SessionDependencies {
  loadTokens(): Promise<TokenLoadResult>
  storeTokens(tokens: StoredSessionTokens): Promise<void>
  deleteTokens(): Promise<void>
  /** Asks the backend for the session that follows. */
  refreshSession(refreshToken: string): Promise<AuthSession>
  /** Whether the backend refused the refresh token, rather than being out of reach. */
  isRefreshRejected(error: unknown): boolean
  onPersistenceError?(operation: 'store' | 'delete', error: unknown): void
}

type Tokens = Pick<AuthSession, 'accessToken' | 'refreshToken'>

/**
 * Holds the one signed-in session, in memory and in the token file. Every sign-in and every eviction moves
 * the generation on, and whatever was begun under an older one is thrown away when it arrives: a late refresh
 * cannot bring back a session that was signed out. Listeners are told only once all state is settled.
 */
export class SessionLifecycle {
  readonly #dependencies: SessionDependencies
  readonly #env: Env
  /** Replaced, never changed: whoever is being told may subscribe or leave meanwhile. */
  #listeners: readonly ((event: SessionEvent) => void)[] = []
  #generation = 0
  #session: AuthSession | null = null
  #refreshing: Promise<boolean> | undefined
  #loading: Promise<boolean> | undefined
  /** The last operation on the token file; they run one at a time, in the order in which they were asked for. */
  #fileIdle: Promise<unknown> = Promise.resolve()
  /** The file may still hold a session that was evicted, so it is not to be believed. */
  #isDeletionOwed = false

  constructor(dependencies: SessionDependencies, env: Env = systemEnv) {
    this.#dependencies = dependencies
    this.#env = env
  }

  getSnapshot(): SessionSnapshot {
    return {
      user: this.#session?.user ?? null,
      accessToken: this.#session?.accessToken ?? null,
      refreshToken: this.#session?.refreshToken ?? null,
      expiresAt: this.#session?.expiresAt ?? 0,
    }
  }

  /** Answers the function that removes the listener. */
  subscribe(listener: (event: SessionEvent) => void): () => void {
    const own = (event: SessionEvent) => listener(event)
    this.#listeners = [...this.#listeners, own]
    return () => {
      this.#listeners = this.#listeners.filter((other) => other !== own)
    }
  }

  /** The only entry for a completed sign-in. Settles when the session has been written, or could not be. */
  establishSession(session: AuthSession): Promise<void> {
    this.#moveOn()
    const events = this.#commit(session)
    const stored = this.#changeFile('store', async () => {
      try {
        await this.#dependencies.storeTokens(toStoredTokens(session))
      } catch (error) {
        // Whoever was signed in before must not return at the next start in this one's place.
        await this.#dependencies.deleteTokens()
        throw error
      }
    })
    this.#emit(events)
    return stored
  }

  /** The only way a session ends here. Settles when the file has been deleted, or could not be. */
  evictSession(reason: EvictionReason): Promise<void> {
    const previous = this.#session
    this.#moveOn()
    this.#session = null
    const deleted = this.#changeFile('delete', () => this.#dependencies.deleteTokens())
    const events: SessionEvent[] = [{ kind: 'evicted', reason, email: previous?.user.email ?? '' }]
    if (previous) events.push({ kind: 'auth_state_changed', userId: null })
    this.#emit(events)
    return deleted
  }

  /**
   * Signs out here first and tells the backend afterwards, as far as it can be reached. `revokeRemote` must
   * not refresh: that would replace the very token it revokes.
   */
  logout(revokeRemote?: (tokens: Tokens) => Promise<unknown>): Promise<void> {
    const session = this.#session
    const evicted = this.evictSession('logout')
    if (session?.refreshToken && revokeRemote) {
      setImmediate(() => {
        revokeRemote(session).catch(() => {})
      })
    }
    return evicted
  }

  /** Revokes the session at the backend and leaves it here: the reset moves the whole data folder away. */
  revokeCurrentSessionForReset({
    timeoutMs,
    revoke,
  }: {
    timeoutMs: number
    revoke: (tokens: Tokens) => Promise<unknown>
  }): Promise<ResetRevocation> {
    const attempt = async (): Promise<ResetRevocation> => {
      await this.ensureLoaded().catch(() => false)
      const session = this.#session
      if (!session?.accessToken || !session.refreshToken) return 'not_authenticated'
      const generation = this.#generation
      try {
        await revoke(session)
      } catch {
        return 'unconfirmed'
      }
      return generation === this.#generation ? 'confirmed' : 'unconfirmed'
    }
    const deadline = this.#env.sleep(Math.max(0, timeoutMs)).then((): ResetRevocation => 'unconfirmed')
    return Promise.race([attempt(), deadline])
  }

  /** Restores the stored sign-in, once; true when somebody is signed in. */
  ensureLoaded(): Promise<boolean> {
    if (this.#session) return Promise.resolve(true)
    this.#loading ??= this.#load().finally(() => (this.#loading = undefined))
    return this.#loading
  }

  /** True when new tokens are in place. Concurrent callers share one call to the backend. */
  refreshSession(): Promise<boolean> {
    if (this.#refreshing) return this.#refreshing
    if (!this.#session?.refreshToken) return Promise.resolve(false)
    const refreshing = this.#refresh(this.#session).finally(() => {
      if (this.#refreshing === refreshing) this.#refreshing = undefined
    })
    this.#refreshing = refreshing
    return refreshing
  }

  /** Settles when every operation on the token file so far has run. Never fails. */
  async whenQueueIdle(): Promise<void> {
    await this.#fileIdle
  }

  async #load(): Promise<boolean> {
    const generation = this.#generation
    const result = await this.#readFile()
    if (generation !== this.#generation) return this.#session !== null
    if (!result) {
      await this.#changeFile('delete', () => this.#dependencies.deleteTokens())
      return this.#session !== null
    }
    if (result.kind === 'ok') {
      this.#emit(this.#commit(fromStoredTokens(result.tokens)))
      return true
    }
    if (result.kind === 'corrupt') await this.evictSession('corrupt')
    return false
  }

  async #refresh(current: AuthSession): Promise<boolean> {
    const generation = this.#generation
    let session: AuthSession
    try {
      session = await this.#dependencies.refreshSession(current.refreshToken)
    } catch (error) {
      if (generation === this.#generation && this.#dependencies.isRefreshRejected(error)) {
        await this.evictSession('refresh_failed')
      }
      return false
    }
    if (generation !== this.#generation) return false
    // The backend need not repeat whose session it is.
    if (!session.user.id) session = { ...session, user: current.user }
    const events = this.#commit(session)
    const stored = this.#changeFile('store', () => this.#dependencies.storeTokens(toStoredTokens(session)))
    this.#emit(events)
    await stored
    return true
  }

  #moveOn(): void {
    this.#generation += 1
    // Its answer will be dropped, so nobody of the new generation may wait for it.
    this.#refreshing = undefined
  }

  /** Puts the session into memory and answers what there is to tell. */
  #commit(session: AuthSession): SessionEvent[] {
    const previous = this.#session
    this.#session = session
    const events: SessionEvent[] = []
    if (!session.accessToken) return events
    if (!previous) events.push({ kind: 'authenticated' })
    const userId = session.user.id || null
    if (userId !== (previous?.user.id || null)) events.push({ kind: 'auth_state_changed', userId })
    return events
  }

  #emit(events: SessionEvent[]): void {
    for (const event of events) {
      for (const listener of this.#listeners) {
        try {
          listener(event)
        } catch (error) {
          // The others still have to hear of it.
          warnErrorMetadata('[auth] A change of the session was not taken in', error, {
            ids: { event: event.kind },
          })
        }
      }
    }
  }

  /** Does nothing when its generation has passed by the time its turn comes. Never fails. */
  #changeFile(operation: 'store' | 'delete', change: () => Promise<void>): Promise<void> {
    const generation = this.#generation
    const changed = this.#fileIdle.then(async () => {
      if (generation !== this.#generation) return
      try {
        await change()
        this.#isDeletionOwed = false
      } catch (error) {
        if (operation === 'delete') this.#isDeletionOwed = true
        this.#dependencies.onPersistenceError?.(operation, error)
      }
    })
    this.#fileIdle = changed
    return changed
  }

  /** Answers undefined when the file is not to be believed, which is known only when its turn comes. */
  #readFile(): Promise<TokenLoadResult | undefined> {
    const read = this.#fileIdle.then(() =>
      this.#isDeletionOwed ? undefined : this.#dependencies.loadTokens(),
    )
    this.#fileIdle = read.catch(() => {})
    return read
  }
}
