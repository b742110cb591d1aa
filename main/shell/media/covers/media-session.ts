/** Who a session of the account's media acts for, and until when. */
export interface MediaIdentity {
  userId: string
  generation: number
  /** Aborted when the identity ends, with every call that is still on its way. */
  signal: AbortSignal
  isCurrent: () => boolean
}

/** The calls to the backend that the account's pictures need, under one lease. */
interface MediaTransport {
  /** A short-lived address of an object that the account owns. */
  requestDownloadUrl(storageKey: string): Promise<string>
}

interface AccountMediaClient extends MediaTransport {
  userId: string
}

interface MediaSessionDependencies<Lease extends Pick<MediaIdentity, 'userId' | 'signal'>> {
  getCurrentUserId(): string | null
  onAuthStateChanged(listener: (userId: string | null) => void): () => void
  createLease(identity: MediaIdentity): Lease
  createTransport(lease: Lease): MediaTransport
}

/**
 * Keeps exactly one client for whoever is signed in. Every lease of an earlier identity ends the moment the
 * identity changes, before there is a next one.
 */
export class AccountMediaSessionManager<
  Lease extends Pick<MediaIdentity, 'userId' | 'signal'> = MediaIdentity,
> {
  readonly #dependencies: MediaSessionDependencies<Lease>
  readonly #unsubscribe: () => void
  #client: AccountMediaClient | undefined
  #controller: AbortController | undefined
  #generation = 0
  #isDisposed = false

  constructor(dependencies: MediaSessionDependencies<Lease>) {
    this.#dependencies = dependencies
    this.#unsubscribe = dependencies.onAuthStateChanged((userId) => this.#reconcile(userId))
  }

  /** Takes up the identity that was signed in before this manager was there. */
  initialize(): void {
    this.#reconcile(this.#dependencies.getCurrentUserId())
  }

  getCurrentClient(): AccountMediaClient | undefined {
    return this.#client
  }

  getGeneration(): number {
    return this.#generation
  }

  dispose(): void {
    if (this.#isDisposed) return
    this.#isDisposed = true
    this.#unsubscribe()
    this.#drop()
  }

  #reconcile(userId: string | null): void {
    if (this.#isDisposed || (this.#client && this.#client.userId === userId)) return
    this.#drop()
    if (userId !== null) this.#build(userId)
  }

  #build(userId: string): void {
    const generation = ++this.#generation
    this.#controller = new AbortController()
    const lease = this.#dependencies.createLease({
      userId,
      generation,
      signal: this.#controller.signal,
      isCurrent: () => this.#generation === generation,
    })
    this.#client = { userId, ...this.#dependencies.createTransport(lease) }
  }

  #drop(): void {
    if (!this.#client && !this.#controller) return
    this.#generation += 1
    this.#controller?.abort()
    this.#client = undefined
    this.#controller = undefined
  }
}

type ActiveMediaSession = Pick<AccountMediaSessionManager, 'getCurrentClient'>
let active: ActiveMediaSession | undefined

/** Called when an account's media session begins, and with nothing when it ends. */
export function setActiveAccountMediaSessionManager(manager: ActiveMediaSession | undefined): void {
  active = manager
}

export function requestOwnedImageDownloadUrl(key: string): Promise<string> {
  const client = active?.getCurrentClient()
  return client ? client.requestDownloadUrl(key) : Promise.reject(new Error('No account media client.'))
}
