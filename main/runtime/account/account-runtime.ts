import { AsyncLocalStorage } from 'node:async_hooks'

/**
 * Says which account the process serves and whether the calling work still belongs to it. Every switch
 * moves the generation on; work that was started under an older one finds itself expired, however late
 * it wakes. Work started outside any generation counts as current.
 */
export class AccountRuntimeBoundary {
  #owner: string | null = null
  #selected = false
  #changing = false
  #revision = 0
  readonly #context = new AsyncLocalStorage<number | undefined>()

  /** The one choice at start-up; null is the signed-out state. */
  select(userId: string | null): void {
    if (this.#selected) throw new Error('Account runtime already selected')
    this.#owner = userId
    this.#selected = true
  }

  get userId(): string | null {
    return this.#owner
  }

  get generation(): number {
    return this.#revision
  }

  get isChanging(): boolean {
    return this.#changing
  }

  get isContextCurrent(): boolean {
    const generation = this.#context.getStore()
    return generation === undefined || generation === this.#revision
  }

  get isAccessible(): boolean {
    return this.#selected && this.#owner !== null && !this.#changing && this.isContextCurrent
  }

  /** Closes account work to newcomers; false when there is nothing to change or a change is under way. */
  beginChange(nextUserId: string | null): boolean {
    if (!this.#selected || this.#changing || nextUserId === this.#owner) return false
    this.#changing = true
    return true
  }

  replace(userId: string | null): void {
    if (!this.#changing) throw new Error('Account replacement requires closed admission')
    this.#owner = userId
    this.#revision += 1
  }

  finishChange(): void {
    if (!this.#changing) throw new Error('No account transition is active')
    this.#changing = false
  }

  /** Everything that `task` starts, timers and callbacks included, belongs to the current generation. */
  run<T>(task: () => T): T {
    return this.#context.run(this.#revision, task)
  }

  withoutContext<T>(task: () => T): T {
    return this.#context.run(undefined, task)
  }

  assertCurrent(): void {
    if (!this.isContextCurrent) throw new Error('ACCOUNT_CONTEXT_EXPIRED')
  }

  assertAccessible(): void {
    if (!this.isAccessible) throw new Error('UNAUTHENTICATED')
  }
}

export const accountRuntime = new AccountRuntimeBoundary()
