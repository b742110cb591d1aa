import { BROWSER_FLOW_MS } from '../limits.ts'
import type { Provider } from './accounts.ts'
import { codeChallengeOf, isSameSecret, newSecret } from './secrets.ts'

/**
 * One visit to the sign-in page. The program begins it and learns its `state`; the browser answers once, by
 * a deep link with that state; the code in the link is good for one exchange, by whoever began the flow.
 */
export interface BrowserFlow {
  state: string
  /** Stands in the page's forms, so that no other page can send them. */
  formToken: string
  purpose: 'sign-in' | 'link' | 'confirm-deletion'
  provider: Provider
  /** Whose account is linked or deleted; a sign-in has none yet. */
  accountId?: string
  codeChallenge: string
  /** The program's own address, to which the answer is added. */
  returnTo: string
  /** Leads back to the program, once the author has answered. */
  deepLink?: string
}

/** What the deep link says besides the state. */
export type FlowAnswer =
  | { accountId: string }
  | { linked: Provider }
  | { error: 'link_required'; email: string; provider: Provider }
  | { error: 'already_linked' | 'access_denied' }

interface PendingFlow extends BrowserFlow {
  endsAt: number
  code?: { secret: string; accountId: string }
}

export class BrowserFlows {
  readonly #flows = new Map<string, PendingFlow>()
  readonly #now: () => number

  constructor(now: () => number) {
    this.#now = now
  }

  begin(
    wanted: Pick<BrowserFlow, 'purpose' | 'provider' | 'accountId' | 'codeChallenge' | 'returnTo'>,
  ): BrowserFlow {
    for (const [state, { endsAt }] of this.#flows) {
      if (endsAt <= this.#now()) this.#flows.delete(state)
    }
    const flow = {
      ...wanted,
      state: newSecret(),
      formToken: newSecret(),
      endsAt: this.#now() + BROWSER_FLOW_MS,
    }
    this.#flows.set(flow.state, flow)
    return flow
  }

  find(state: string): BrowserFlow | undefined {
    return this.#current(state)
  }

  /** Ends the browser's part; answers the deep link that leads back to the program. */
  answer({ state }: BrowserFlow, answer: FlowAnswer): string {
    const link = new URLSearchParams({ state })
    const flow = this.#flows.get(state)
    if (!flow) throw new Error('The flow was redeemed before its answer')
    if ('accountId' in answer) {
      flow.code = { secret: newSecret(), accountId: answer.accountId }
      link.set('code', flow.code.secret)
    } else {
      for (const [name, value] of Object.entries(answer)) link.set(name, value)
    }
    return (flow.deepLink = `${flow.returnTo}?${link}`)
  }

  /** The account that the author chose. The first attempt uses the code up, whatever comes of it. */
  redeem(
    { state, code, codeVerifier }: { state: string; code: string; codeVerifier: string },
    purpose: BrowserFlow['purpose'],
  ): string | undefined {
    const flow = this.#current(state)
    if (!flow?.code) return undefined
    this.#flows.delete(state)
    const isBound =
      flow.purpose === purpose &&
      isSameSecret(code, flow.code.secret) &&
      isSameSecret(codeChallengeOf(codeVerifier), flow.codeChallenge)
    return isBound ? flow.code.accountId : undefined
  }

  #current(state: string): PendingFlow | undefined {
    const flow = this.#flows.get(state)
    return flow && flow.endsAt > this.#now() ? flow : undefined
  }
}
