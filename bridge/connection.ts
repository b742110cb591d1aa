/*
 * Wraps the host for one page load and keeps two things between calls: the current account
 * generation and the listeners for a missing sign-in. Each request goes out behind an envelope
 * with that generation, and a failure is turned back into a typed error before it reaches the
 * caller.
 */
import type { HostConnection } from '../shared/host-connection.ts'
import {
  type IpcEnvelope,
  readIpcError,
  type RendererReadyAnswer,
  type RequestKey,
} from '../shared/requests/index.ts'

/** The failure of a request, as pages see it. */
export class QuillvaneIpcError extends Error {
  override name = 'QuillvaneIpcError'
  readonly code: string
  readonly details?: unknown
  /** The message was written for the author and is shown as it stands. */
  readonly forAuthor: boolean

  constructor(code: string, message: string, details?: unknown, forAuthor = false) {
    super(message)
    this.code = code
    this.details = details
    this.forAuthor = forAuthor
  }
}

/**
 * Gives `undefined` for anything that is no `Error` or holds no record, and the caller then
 * rethrows the original.
 */
export function parseSerializedIpcError(error: unknown): QuillvaneIpcError | undefined {
  const record = error instanceof Error ? readIpcError(error.message) : undefined
  return record && new QuillvaneIpcError(record.code, record.message, record.details, record.forAuthor)
}

export interface Connection {
  invokeIpc: (channel: RequestKey, ...args: unknown[]) => Promise<unknown>
  listen: HostConnection['listen']
  onSignInRequired: (listener: () => void) => () => void
}

/** One page load's line to the main process: every request carries the account generation it was loaded for. */
export function createConnection(host: HostConnection): Connection {
  let accountGeneration = 0
  const signInRequiredListeners = new Set<() => void>()

  return {
    async invokeIpc(channel, ...args) {
      try {
        const envelope: IpcEnvelope = { accountGeneration }
        const answer = await host.request(channel, [envelope, ...args])
        // Requests sent before this answer arrives still carry the previous number, which is 0 at
        // first.
        if (channel === 'authAccountRendererReady')
          accountGeneration = (answer as RendererReadyAnswer).generation
        return answer
      } catch (error) {
        const known = parseSerializedIpcError(error)
        // Both parts must match: `UNAUTHENTICATED` with `ACCOUNT_CONTEXT_EXPIRED` rejects the
        // request but tells no listener.
        if (known?.code === 'UNAUTHENTICATED' && known.message === 'SIGN_IN_REQUIRED') {
          for (const listener of signInRequiredListeners) listener()
        }
        throw known ?? error
      }
    },
    listen: (channel, listener) => host.listen(channel, listener),
    onSignInRequired(listener) {
      signInRequiredListeners.add(listener)
      return () => void signInRequiredListeners.delete(listener)
    },
  }
}
