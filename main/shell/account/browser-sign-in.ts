import type { DesktopHost } from '../../../desktop/index.ts'
import type { SignedIn, SignInProvider } from '../../../shared/account/requests.ts'
import { type Env, systemEnv } from '../../runtime/index.ts'
import type { AuthService } from './auth-service.ts'
import { type BrowserStart, isLoopbackHost } from './identity.ts'
import { LOGIN_TIMEOUT_MS } from './limits.ts'
import { createPkcePair } from './pkce.ts'

/** Sign in, link a provider to the signed-in account, or confirm who is there before the account is deleted. */
type FlowMode = 'login' | 'link' | 'reauth'

export type AuthFlowOutcome =
  | { kind: 'session'; output: SignedIn }
  | { kind: 'linked'; provider: string }
  | { kind: 'link_required'; email: string; provider: string }
  | { kind: 'reauth'; receipt: string }

interface PendingAuthFlow {
  provider: SignInProvider
  mode: FlowMode
  /** Empty until the backend has answered: no link can match before that. */
  state: string
  /** Leaves the process only in this flow's own exchange. */
  codeVerifier: string
  isExchanging: boolean
  resolve: (outcome: AuthFlowOutcome) => void
  reject: (error: Error) => void
}

/**
 * The one exchange with the system's browser that may be under way. The browser brings its answer back by a
 * deep link; a link counts only when it carries the state of the flow that waits. Once a flow has ended, none
 * of its late steps does anything.
 */
export class BrowserSignIn {
  readonly #auth: AuthService
  readonly #openOutside: DesktopHost['openOutside']
  readonly #env: Env
  #pending: PendingAuthFlow | undefined

  constructor(auth: AuthService, openOutside: DesktopHost['openOutside'], env = systemEnv) {
    this.#auth = auth
    this.#openOutside = openOutside
    this.#env = env
  }

  get pendingMode(): FlowMode | undefined {
    return this.#pending?.mode
  }

  /** Opens the browser and answers once it has; a flow that still waits gives way. */
  startFlow(provider: SignInProvider, mode: FlowMode): Promise<AuthFlowOutcome> {
    const previous = this.#pending
    if (previous) this.#fail(previous, `${previous.provider} ${previous.mode} superseded by a new sign-in`)
    return new Promise((resolve, reject) => {
      const flow = { provider, mode, state: '', codeVerifier: '', isExchanging: false, resolve, reject }
      this.#pending = flow
      void this.#env.sleep(LOGIN_TIMEOUT_MS).then(() => this.#fail(flow, `${provider} ${mode} timed out`))
      void this.#openBrowser(flow)
    })
  }

  cancelDesktopOAuthFlow(): void {
    const flow = this.#pending
    if (flow) this.#fail(flow, `${flow.provider} ${flow.mode} cancelled`)
  }

  /** Takes the answer of the browser. Whatever is not meant for the flow that waits is ignored. */
  handleDeepLink(link: string): void {
    const flow = this.#pending
    const query = callbackQuery(link)
    if (!query || !flow || flow.isExchanging || !flow.state || query.get('state') !== flow.state) return

    const [linked, error, code] = ['linked', 'error', 'code'].map((name) => query.get(name))
    if (linked) {
      this.#settle(flow, { kind: 'linked', provider: linked })
    } else if (error === 'link_required') {
      const provider = query.get('provider') || flow.provider
      this.#settle(flow, { kind: 'link_required', email: query.get('email') ?? '', provider })
    } else if (error) {
      this.#fail(flow, error)
    } else if (!code) {
      this.#fail(flow, 'Missing code in deep link')
    } else {
      flow.isExchanging = true
      void this.#finish(flow, code)
    }
  }

  async #openBrowser(flow: PendingAuthFlow): Promise<void> {
    try {
      const { authUrl, state, codeVerifier } = await this.#begin(flow)
      if (this.#pending !== flow) return
      flow.state = state
      flow.codeVerifier = codeVerifier
      await openOAuthAuthorizationUrl(authUrl, this.#openOutside)
    } catch (error) {
      this.#fail(flow, error, `${flow.provider} ${flow.mode} failed`)
    }
  }

  async #begin({ provider, mode }: PendingAuthFlow): Promise<BrowserStart & { codeVerifier: string }> {
    const { identity } = this.#auth
    if (mode === 'link') return { ...(await identity.startAppleLink()), codeVerifier: '' }
    const { codeVerifier, codeChallenge } = createPkcePair()
    if (mode === 'reauth') {
      return { ...(await identity.beginDeletionReauth(provider, codeChallenge)), codeVerifier }
    }
    const start =
      provider === 'apple'
        ? await identity.startAppleLogin(codeChallenge)
        : await identity.startGoogleLogin({ redirectMode: 'custom-scheme', codeChallenge })
    return { ...start, codeVerifier }
  }

  async #finish(flow: PendingAuthFlow, code: string): Promise<void> {
    const answer = { code, state: flow.state, codeVerifier: flow.codeVerifier }
    try {
      if (flow.mode === 'reauth') {
        const receipt = await this.#auth.identity.completeDeletionReauth(answer)
        this.#settle(flow, { kind: 'reauth', receipt })
        return
      }
      const session = await this.#auth.identity.exchangeGoogleCode(answer)
      if (this.#pending !== flow) return
      await this.#auth.establishSession(session)
      this.#settle(flow, { kind: 'session', output: { user: session.user, expiresAt: session.expiresAt } })
    } catch (error) {
      this.#fail(flow, error, `${flow.provider} ${flow.mode} failed`)
    }
  }

  #settle(flow: PendingAuthFlow, outcome: AuthFlowOutcome): void {
    if (this.#pending !== flow) return
    this.#pending = undefined
    flow.resolve(outcome)
  }

  #fail(flow: PendingAuthFlow, reason: unknown, otherwise = 'sign-in failed'): void {
    if (this.#pending !== flow) return
    this.#pending = undefined
    flow.reject(reason instanceof Error ? reason : new Error(typeof reason === 'string' ? reason : otherwise))
  }
}

function callbackQuery(link: string): URLSearchParams | undefined {
  if (!URL.canParse(link)) return undefined
  const { protocol, host, pathname, searchParams } = new URL(link)
  return protocol === 'larkspindle:' && host === 'auth' && pathname === '/callback' ? searchParams : undefined
}

/** The author types secrets there, so only an encrypted address will do, or one on this very machine. */
async function openOAuthAuthorizationUrl(
  authUrl: string,
  openOutside: DesktopHost['openOutside'],
): Promise<void> {
  const { protocol, hostname } = new URL(authUrl)
  const isSafe = protocol === 'https:' || (protocol === 'http:' && isLoopbackHost(hostname))
  if (!isSafe) throw new Error('The sign-in address is not safe to open')
  await openOutside(authUrl)
}
