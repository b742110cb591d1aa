import { type AccountRuntimeBoundary, accountRuntime } from '../account/account-runtime.ts'
import { type ActiveWorkKind, normalizeActiveWorkKinds } from './active-work.ts'

export interface WorkLease {
  readonly kind: ActiveWorkKind
  /** Ends the lease; a second call does nothing. */
  release(): void
}

export interface ExclusiveHold {
  release(): void
}

/**
 * Decides whether long work may start. Every unit of it holds a lease; a terminal action takes the one
 * exclusive hold, and from that step on nobody is let in. Null always means: do not start.
 */
export class RuntimeAdmissionGate {
  readonly #account: AccountRuntimeBoundary
  readonly #leases = new Map<number, ActiveWorkKind>()
  #nextLeaseId = 1
  #exclusive: ExclusiveHold | null = null

  constructor(account: AccountRuntimeBoundary = accountRuntime) {
    this.#account = account
  }

  isIntakeClosed(): boolean {
    return this.#exclusive !== null
  }

  hasExclusiveHolder(): boolean {
    return this.#exclusive !== null
  }

  enter(kind: ActiveWorkKind): WorkLease | null {
    if (this.isIntakeClosed() || !this.#account.isContextCurrent) return null
    const id = this.#nextLeaseId++
    this.#leases.set(id, kind)
    return { kind, release: () => void this.#leases.delete(id) }
  }

  leasedKinds(): ActiveWorkKind[] {
    return normalizeActiveWorkKinds(this.#leases.values())
  }

  countLeases(): number {
    return this.#leases.size
  }

  tryAcquireExclusive(): ExclusiveHold | null {
    if (this.#exclusive) return null
    const hold: ExclusiveHold = {
      release: () => {
        if (this.#exclusive === hold) this.#exclusive = null
      },
    }
    this.#exclusive = hold
    return hold
  }

  /** Lets work in again for the next account, once nothing of the last one is left. */
  reopenAfterAccountChange(): void {
    if (!this.#exclusive || this.#leases.size > 0) throw new Error('ACCOUNT_WORK_NOT_DRAINED')
    this.#exclusive.release()
  }
}

export const runtimeAdmissionGate = new RuntimeAdmissionGate()
