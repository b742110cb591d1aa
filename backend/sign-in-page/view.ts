/*
 * Builds the HTML of the sign-in pages as strings and changes nothing that is stored. The exported
 * functions hand a title, a note and their forms to page, which sets them in one frame. The forms
 * have no action, so they post back to the address they were loaded from, with the flow's token
 * and the fields that decide in routes.ts reads: account, name, email and cancel.
 */
import type { Account } from '../identity/accounts.ts'
import type { BrowserFlow } from '../identity/browser-flows.ts'
import { EMAIL_CHARACTERS, NAME_CHARACTERS } from '../limits.ts'
import { html, Markup } from './html.ts'
import styles from './page.css?raw'
import type { Texts } from './texts.ts'

interface ListedAccount extends Account {
  /** Whether the account has an identity with the flow's provider. */
  isLinked: boolean
}

/** What the author typed, with the reason why it was not taken. */
export interface Entry {
  name?: string
  /**
   * On the link page this starts as the account's own address; what was typed replaces it, even
   * when that is empty.
   */
  email?: string
  fault?: 'nameMissing' | 'emailInvalid' | 'emailTaken'
  /** The author's account may have to be made anew. */
  hasLostAccounts?: boolean
}

export function signInPage(texts: Texts, flow: BrowserFlow, accounts: ListedAccount[], entry: Entry): string {
  const newAccount = html`<form method="post" novalidate>
    ${formToken(flow)} ${nameField(texts, entry)} ${emailField(texts, texts.emailOptional, entry)}
    <button class="primary">${texts.create}</button>
  </form>`
  // With accounts to choose from, the form for a new one starts folded. After a fault it stands
  // open, or the message and the typed text would be hidden.
  return page(texts, texts.signIn, texts.aboutAccounts(flow.provider), [
    entry.hasLostAccounts ? html`<p role="alert">${texts.accountsLost}</p>` : undefined,
    accountList(texts, flow, accounts),
    accounts.length && !entry.fault
      ? html`<details>
          <summary>${texts.newAccount}</summary>
          ${newAccount}
        </details>`
      : newAccount,
    cancelForm(texts, flow),
  ])
}

export function confirmDeletionPage(texts: Texts, flow: BrowserFlow, accounts: ListedAccount[]): string {
  // The routes pass only accounts that are linked with the flow's provider. With none, accountList
  // gives undefined and cancelling is all that remains.
  return page(texts, texts.confirmDeletion, texts.aboutDeletion, [
    accountList(texts, flow, accounts),
    cancelForm(texts, flow),
  ])
}

export function linkPage(texts: Texts, flow: BrowserFlow, entry: Entry): string {
  return page(texts, texts.link(flow.provider), texts.aboutLink(flow.provider), [
    html`<form method="post" novalidate>
      ${formToken(flow)} ${emailField(texts, texts.email, entry, true)}
      <button class="primary">${texts.linkAction}</button>
    </form>`,
    cancelForm(texts, flow),
  ])
}

/** Opens the program at once; the link is for a browser that waits to be asked. */
export function returnPage(texts: Texts, deepLink: string): string {
  // The refresh has to stand in the head, and its 0 is the delay in seconds.
  return page(
    texts,
    texts.returning,
    texts.returningNote,
    [html`<a class="primary" href="${deepLink}">${texts.open}</a>`],
    html`<meta http-equiv="refresh" content="0;url=${deepLink}" />`,
  )
}

export function overPage(texts: Texts): string {
  return page(texts, texts.over, texts.overNote, [])
}

/**
 * Markup, since escaping would change the CSS. The style-src hash in routes.ts is made from the
 * same text, so even a space added inside the tags would make the browser drop the styles.
 */
const stylesheet = new Markup(`<style>${styles}</style>`)

function page(
  texts: Texts,
  title: string,
  note: string,
  parts: (Markup | undefined)[],
  head?: Markup,
): string {
  return html`<!doctype html>
    <html lang="${texts.lang}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${title}</title>
        ${head} ${stylesheet}
      </head>
      <body>
        <main>
          <h1>${title}</h1>
          <p class="note">${note}</p>
          ${parts}
        </main>
      </body>
    </html>`.text
}

function accountList(texts: Texts, flow: BrowserFlow, accounts: ListedAccount[]): Markup | undefined {
  if (!accounts.length) return undefined
  // The pressed button sends its value as account, so one form serves the whole list. An account
  // that isn't linked can be pressed too; decide then answers link_required.
  const rows = accounts.map(
    (account) =>
      html`<li>
        <button name="account" value="${account.id}">
          <span class="name">${account.displayName}</span>
          <span class="note">${account.isLinked ? account.email : texts.notLinked(flow.provider)}</span>
        </button>
      </li>`,
  )
  return html`<form method="post">
    ${formToken(flow)}
    <ul aria-label="${texts.accounts}">
      ${rows}
    </ul>
  </form>`
}

function nameField(texts: Texts, { name, fault }: Entry): Markup {
  // The name has the focus only while nothing is wrong; otherwise the field with the fault takes
  // it, so that two fields never ask for it together.
  return field({
    name: 'name',
    label: texts.name,
    longest: NAME_CHARACTERS,
    value: name,
    fault: fault === 'nameMissing' ? texts.nameMissing : undefined,
    hasFocus: fault === undefined,
  })
}

function emailField(texts: Texts, label: string, { email, fault }: Entry, hasFocus = false): Markup {
  return field({
    name: 'email',
    label,
    longest: EMAIL_CHARACTERS,
    value: email,
    fault: fault && fault !== 'nameMissing' ? texts[fault] : undefined,
    hasFocus,
  })
}

interface Field {
  name: string
  label: string
  longest: number
  value?: string
  fault?: string
  hasFocus: boolean
}

function field({ name, label, longest, value = '', fault, hasFocus }: Field): Markup {
  // html takes no numbers, so longest is made a string first. What was typed comes back escaped: a
  // double quote becomes &#34; and can't end the attribute.
  return html`<label for="${name}">${label}</label>
    <input
      id="${name}"
      name="${name}"
      value="${value}"
      maxlength="${`${longest}`}"
      autocomplete="${name}"
      ${fault || hasFocus ? 'autofocus' : ''}
      ${fault ? html`aria-invalid="true" aria-describedby="${name}-fault"` : undefined}
    />
    ${fault ? html`<p class="fault" id="${name}-fault">${ALERT} ${fault}</p>` : undefined}`
}

const ALERT = new Markup(
  '<svg viewBox="0 0 24 24" aria-hidden="true"><circle cx="12" cy="12" r="10" /><path d="M12 8v4m0 4h.01" /></svg>',
)

function cancelForm(texts: Texts, flow: BrowserFlow): Markup {
  // A form of its own, so that Enter in a text field doesn't press this button. decide looks for
  // cancel before it reads anything else.
  return html`<form method="post">
    ${formToken(flow)}
    <button class="quiet" name="cancel" value="yes">${texts.cancel}</button>
  </form>`
}

function formToken(flow: BrowserFlow): Markup {
  // The routes compare this with the flow's formToken and answer 403 when it differs or is absent,
  // so a new form needs it as well.
  return html`<input type="hidden" name="token" value="${flow.formToken}" />`
}
