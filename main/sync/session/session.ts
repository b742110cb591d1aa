import type { Transport } from '@connectrpc/connect'
import { createRowCalls, type RowCalls } from '../cloud/row-calls.ts'
import { createTextCalls, type TextCalls } from '../cloud/text-calls.ts'
import { createPictureCalls, type PictureCalls } from '../pictures/picture-calls.ts'
import { type IdentityAuth, IdentityLease } from './lease.ts'

interface SessionOptions {
  userId: string
  auth: IdentityAuth
  transport: Transport
  /** Where the backend's HTTP API is. */
  apiUrl: () => string
}

/**
 * All work of cloud sync for one signed-in account goes through one of these, and ends with it. One that was revoked
 * never works again.
 */
export class CloudSyncSession {
  readonly userId: string
  readonly rows: RowCalls
  readonly texts: TextCalls
  readonly pictures: PictureCalls
  readonly #lease: IdentityLease
  readonly #end = new AbortController()

  constructor({ userId, auth, transport, apiUrl }: SessionOptions) {
    this.userId = userId
    this.#lease = new IdentityLease({ userId, auth, signal: this.#end.signal })
    this.rows = createRowCalls(transport, this.#lease.request)
    this.texts = createTextCalls(transport, this.#lease.request)
    this.pictures = createPictureCalls({ apiUrl, transport }, this.#lease.request)
  }

  /** Long work asks between its steps, and every write of what an answer said asks in the write itself. */
  isCurrent(): boolean {
    return this.#lease.isCurrent()
  }

  assertCurrent(): void {
    this.#lease.assertCurrent()
  }

  /** Ends it for good, with every call that is on its way. */
  revoke(): void {
    this.#end.abort()
  }
}
