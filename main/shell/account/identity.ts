import { type Client, Code, ConnectError } from '@connectrpc/connect'
import { type IdentityService, type Session } from '../../../proto/index.ts'
import type { AccountSummary, LinkedIdentity, SignInProvider } from '../../../shared/account/requests.ts'
import { plainifyProto } from '../backend/index.ts'
import { IDENTITY_CALL_MS } from './limits.ts'
import { type AuthSession, sessionFromProto } from './session/session.ts'

/** Where the author answers in the browser, and the value that the answer will carry. */
export interface BrowserStart {
  authUrl: string
  state: string
}

/** How the browser hands its answer back. */
export type ReturnWay =
  | { redirectMode: 'custom-scheme' }
  | { redirectMode: 'loopback'; loopbackRedirectUri: string }

interface BrowserCode {
  state: string
  code: string
  codeVerifier: string
}

type CallProtected = <T>(call: () => Promise<T>) => Promise<T>

/** The identity service in our own terms. The calls that need the signed-in account go through `callProtected`. */
export class Identity {
  readonly #client: () => Client<typeof IdentityService>
  readonly #callProtected: CallProtected

  constructor(client: () => Client<typeof IdentityService>, callProtected: CallProtected) {
    this.#client = client
    this.#callProtected = callProtected
  }

  startGoogleLogin(codeChallenge: string, way: ReturnWay): Promise<BrowserStart> {
    return this.#client().startDesktopGoogleLogin({ codeChallenge, ...way }, SOON)
  }

  startAppleLogin(codeChallenge: string): Promise<BrowserStart> {
    return this.#client().startDesktopAppleLogin({ redirectMode: 'custom-scheme', codeChallenge }, SOON)
  }

  /** Takes the codes of both providers. */
  async exchangeGoogleCode(code: BrowserCode): Promise<AuthSession> {
    const { session } = await this.#client().exchangeDesktopLoginCode(
      { ...code, deviceLabel: 'Larkspindle', platform: process.platform },
      SOON,
    )
    return requireSession(session)
  }

  async refreshSession(refreshToken: string): Promise<AuthSession> {
    const { session } = await this.#client().refreshSession({ refreshToken }, SOON)
    return requireSession(session)
  }

  /** Carries the token that ends, and never a newer one. */
  async logout({
    accessToken,
    refreshToken,
  }: Pick<AuthSession, 'accessToken' | 'refreshToken'>): Promise<void> {
    await this.#client().logout(
      { refreshToken },
      { ...SOON, headers: { Authorization: `Bearer ${accessToken}` } },
    )
  }

  startAppleLink(): Promise<BrowserStart> {
    return this.#callProtected(() => this.#client().startAppleLink({ redirectMode: 'custom-scheme' }, SOON))
  }

  async listLinkedIdentities(): Promise<LinkedIdentity[]> {
    const answer = await this.#callProtected(() => this.#client().listLinkedIdentities({}, SOON))
    return plainifyProto(answer).identities
  }

  async getAccountSummary(): Promise<AccountSummary | null> {
    const answer = await this.#callProtected(() => this.#client().getAccountSummary({}, SOON))
    return plainifyProto(answer).summary ?? null
  }

  beginDeletionReauth(
    provider: SignInProvider,
    codeChallenge: string,
    way: ReturnWay,
  ): Promise<BrowserStart> {
    return this.#callProtected(() =>
      this.#client().beginDeletionReauth({ provider, codeChallenge, ...way }, SOON),
    )
  }

  async completeDeletionReauth(code: BrowserCode): Promise<string> {
    const answer = await this.#callProtected(() => this.#client().completeDeletionReauth(code, SOON))
    return answer.reauthReceipt
  }

  async requestAccountDeletion(confirmation: {
    reauthReceipt: string
    idempotencyKey: string
  }): Promise<void> {
    await this.#callProtected(() => this.#client().requestAccountDeletion(confirmation, SOON))
  }
}

const SOON = { timeoutMs: IDENTITY_CALL_MS }

/**
 * Whether the backend will never take this refresh token again, as opposed to being out of reach. What stands between, such as
 * a proxy, refuses in its own name, without a status of the backend's, and must sign nobody out.
 */
export function isRefreshRejected(error: unknown): boolean {
  if (!(error instanceof ConnectError) || !error.metadata.has('grpc-status')) return false
  return [Code.Unauthenticated, Code.PermissionDenied].includes(error.code)
}

function requireSession(session: Session | undefined): AuthSession {
  if (!session?.accessToken || !session.refreshToken)
    throw new Error('The backend answered without a session')
  return sessionFromProto(session)
}

export function isLoopbackHost(hostname: string): boolean {
  return ['127.0.0.1', '[::1]', 'localhost'].includes(hostname)
}
