import type { DesktopHost } from '../../../desktop/index.ts'
import type { SignedIn, SignInProvider } from '../../../shared/account/requests.ts'
import type { Language } from '../../../shared/text/index.ts'
import { refusal } from '../../ipc/index.ts'
import { type Env, systemEnv } from '../../runtime/index.ts'
import type { AuthService } from './auth-service.ts'
import { type BrowserStart, isLoopbackHost, type ReturnWay } from './identity.ts'
import { LOGIN_TIMEOUT_MS } from './limits.ts'
import { listenOnLoopback, type Loopback } from './loopback.ts'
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
  /** Where the browser answers while the system opens none of our links. */
  loopback?: Loopback
  resolve: (outcome: AuthFlowOutcome) => void
  reject: (error: Error) => void
}

interface SignInDesktop {
  openOutside: DesktopHost['openOutside']
  /** Makes the system bring our links here; false where it opens none. */
  takeLinks(): Promise<boolean>
  /** Called when the browser has answered here and the author looks at the program again. */
  comeForward(): void
  language(): Language
}

/**
 * The one exchange with the system's browser that may be under way. The browser brings its answer back by a
 * deep link, or to an address of this computer where nothing opens such links; an answer counts only when it
 * carries the state of the flow that waits. Once a flow has ended, none of its late steps does anything.
 */
export class BrowserSignIn {
  readonly #auth: AuthService
  readonly #desktop: SignInDesktop
  readonly #env: Env
  #pending: PendingAuthFlow | undefined

  constructor(auth: AuthService, desktop: SignInDesktop, env = systemEnv) {
    this.#auth = auth
    this.#desktop = desktop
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
      const flow: PendingAuthFlow = {
        provider,
        mode,
        state: '',
        codeVerifier: '',
        isExchanging: false,
        resolve,
        reject,
      }
      this.#pending = flow
      void this.#env.sleep(LOGIN_TIMEOUT_MS).then(() => this.#fail(flow, `${provider} ${mode} timed out`))
      void this.#openBrowser(flow)
    })
  }

  cancelDesktopOAuthFlow(): void {
    const flow = this.#pending
    if (flow) this.#fail(flow, `${flow.provider} ${flow.mode} cancelled`)
  }

  handleDeepLink(link: string): void {
    const query = callbackQuery(link)
    if (query) this.#take(query)
  }

  /** Takes the answer of the browser. Whatever is not meant for the flow that waits is ignored, and answers false. */
  #take(query: URLSearchParams): boolean {
    const flow = this.#pending
    if (!flow || flow.isExchanging || !flow.state || query.get('state') !== flow.state) return false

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
    return true
  }

  async #openBrowser(flow: PendingAuthFlow): Promise<void> {
    try {
      const { authUrl, state, codeVerifier } = await this.#begin(flow, await this.#openWayBack(flow))
      if (this.#pending !== flow) return
      flow.state = state
      flow.codeVerifier = codeVerifier
      await openOAuthAuthorizationUrl(authUrl, this.#desktop.openOutside)
    } catch (error) {
      this.#fail(flow, error, `${flow.provider} ${flow.mode} failed`)
    }
  }

  async #openWayBack(flow: PendingAuthFlow): Promise<ReturnWay> {
    // Whichever copy of the program started last has the links.
    if (await this.#desktop.takeLinks()) return { redirectMode: 'custom-scheme' }
    if (flow.provider === 'apple') {
      throw refusal('needs_links', 'Apple answers by links alone')
    }
    const loopback = await listenOnLoopback((query) => {
      const isTaken = this.#take(query)
      if (isTaken) this.#desktop.comeForward()
      return isTaken
    }, this.#desktop.language())
    if (this.#pending === flow) flow.loopback = loopback
    else loopback.close()
    return { redirectMode: 'loopback', loopbackRedirectUri: loopback.redirectUri }
  }

  async #begin(
    { provider, mode }: PendingAuthFlow,
    way: ReturnWay,
  ): Promise<BrowserStart & { codeVerifier: string }> {
    const { identity } = this.#auth
    if (mode === 'link') return { ...(await identity.startAppleLink()), codeVerifier: '' }
    const { codeVerifier, codeChallenge } = createPkcePair()
    if (mode === 'reauth') {
      return { ...(await identity.beginDeletionReauth(provider, codeChallenge, way)), codeVerifier }
    }
    const start =
      provider === 'apple'
        ? await identity.startAppleLogin(codeChallenge)
        : await identity.startGoogleLogin(codeChallenge, way)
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
    if (this.#end(flow)) flow.resolve(outcome)
  }

  #fail(flow: PendingAuthFlow, reason: unknown, otherwise = 'sign-in failed'): void {
    if (!this.#end(flow)) return
    flow.reject(reason instanceof Error ? reason : new Error(typeof reason === 'string' ? reason : otherwise))
  }

  /** False when it had ended before. */
  #end(flow: PendingAuthFlow): boolean {
    if (this.#pending !== flow) return false
    this.#pending = undefined
    flow.loopback?.close()
    return true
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
