import type { IncomingMessage } from 'node:http'
import type { Database } from 'better-sqlite3'
import { ownHost, readForm, type HttpAnswer } from '../http.ts'
import {
  createAccount,
  findAccount,
  linkIdentity,
  listAccounts,
  listIdentities,
} from '../identity/accounts.ts'
import type { BrowserFlow, BrowserFlows, FlowAnswer } from '../identity/browser-flows.ts'
import { digest, isSameSecret } from '../identity/secrets.ts'
import { EMAIL_CHARACTERS, NAME_CHARACTERS } from '../limits.ts'
import styles from './page.css?raw'
import { textsFor, type Texts } from './texts.ts'
import { confirmDeletionPage, linkPage, overPage, returnPage, signInPage, type Entry } from './view.ts'

interface SignInPageParts {
  db: Database
  flows: BrowserFlows
  now: () => number
  hasLostAccounts: () => boolean
}

/**
 * The page that stands in for a provider's own: here the author chooses who to be. Its address holds the
 * flow's state, which only the program and the browser that it opened know, and its forms count only when they
 * were sent from the page itself.
 */
export function signInPageRoute({ db, flows, now, hasLostAccounts }: SignInPageParts) {
  return async (request: IncomingMessage, state: string): Promise<HttpAnswer> => {
    const texts = textsFor(request.headers['accept-language'])
    const form = request.method === 'POST' ? await readForm(request) : undefined
    const flow = flows.find(state)
    if (!flow) return page(410, overPage(texts))
    if (form) {
      const isOurs = request.headers.origin === `http://${ownHost(request)}`
      if (!isOurs || !isSameSecret(form.get('token') ?? '', flow.formToken)) return page(403, overPage(texts))
    }
    // A second press of the same button, or a reload, leads to the same link.
    if (flow.deepLink) return page(200, returnPage(texts, flow.deepLink))
    if (!form) return page(200, question(db, texts, flow, { hasLostAccounts: hasLostAccounts() }))
    const answer = decide(db, flow, form, now())
    return 'fault' in answer
      ? page(422, question(db, texts, flow, answer))
      : page(200, returnPage(texts, flows.answer(flow, answer)))
  }
}

function question(db: Database, texts: Texts, flow: BrowserFlow, entry: Entry): string {
  if (flow.purpose === 'link') {
    const email = flow.accountId && findAccount(db, flow.accountId)?.email
    return linkPage(texts, flow, { email, ...entry })
  }
  const accounts = listAccounts(db).map((account) => ({
    ...account,
    isLinked: isLinked(db, flow, account.id),
  }))
  return flow.purpose === 'sign-in'
    ? signInPage(texts, flow, accounts, entry)
    : confirmDeletionPage(
        texts,
        flow,
        accounts.filter((account) => account.isLinked),
      )
}

/** What the sent form means for the flow, or what is wrong with what the author typed. */
function decide(db: Database, flow: BrowserFlow, form: URLSearchParams, now: number): FlowAnswer | Refusal {
  if (form.has('cancel')) return { error: 'access_denied' }
  const name = (form.get('name') ?? '').trim().slice(0, NAME_CHARACTERS)
  const email = (form.get('email') ?? '').trim().slice(0, EMAIL_CHARACTERS)
  const { provider } = flow

  if (flow.purpose === 'link') {
    if (!isEmail(email)) return { email, fault: 'emailInvalid' }
    return linkIdentity(db, flow.accountId ?? '', { provider, email })
      ? { linked: provider }
      : { error: 'already_linked' }
  }
  const chosen = findAccount(db, form.get('account') ?? '')
  if (chosen) {
    return isLinked(db, flow, chosen.id)
      ? { accountId: chosen.id }
      : { error: 'link_required', email: chosen.email, provider }
  }
  if (!name || flow.purpose !== 'sign-in') return { name, email, fault: 'nameMissing' }
  if (email && !isEmail(email)) return { name, email, fault: 'emailInvalid' }
  const created = createAccount(db, { displayName: name, email, provider }, now)
  return created ? { accountId: created.id } : { name, email, fault: 'emailTaken' }
}

type Refusal = Entry & Required<Pick<Entry, 'fault'>>

function isLinked(db: Database, { provider }: BrowserFlow, accountId: string): boolean {
  return listIdentities(db, accountId).some((identity) => identity.provider === provider)
}

function isEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+$/.test(text)
}

function page(status: number, body: string): HttpAnswer {
  return { status, headers: PAGE_HEADERS, body }
}

const PAGE_HEADERS = {
  'content-type': 'text/html; charset=utf-8',
  'content-security-policy': [
    "default-src 'none'",
    `style-src 'sha256-${digest(styles).toString('base64')}'`,
    "form-action 'self'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; '),
  // Stricter than this, and the browser would no longer name the origin of our own forms.
  'referrer-policy': 'same-origin',
}
