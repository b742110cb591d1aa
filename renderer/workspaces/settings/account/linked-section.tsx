/*
 * Lists the ways to sign in with whether each leads to this account, and lets the author link
 * Apple. The list comes from the account store; the linking has its own state in a hook, which
 * waits for the browser, has the store reload the identities and then reports one outcome.
 * Starting, cancelling and unmounting share a counter, by which a late answer is recognised and
 * dropped.
 */
import { useEffect, useRef, useState } from 'react'
import { Button } from '../../../kit/index.ts'
import {
  LinkedLoginMethods,
  quillVane,
  StatusMessage,
  useAccountStore,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { resolveLinkedAccounts } from './linked-accounts.ts'

const OUTCOMES = {
  linked: { tone: 'success', key: 'settings.account.linkSuccess' },
  already_linked: { tone: 'neutral', key: 'settings.account.linkAlreadyLinked' },
  method_unavailable: { tone: 'error', key: 'common.refusal.needsLinks' },
  failed: { tone: 'error', key: 'settings.account.linkFailed' },
} as const

/**
 * Asks for own keys only, so that a reason such as `toString` is not taken for an outcome; unknown
 * reasons end as `failed`.
 */
const isOutcome = (reason: string): reason is keyof typeof OUTCOMES => Object.hasOwn(OUTCOMES, reason)

/** How one signs in to this account. */
export function AccountLinkedAccountsSection() {
  const { t } = useTranslation()
  const { view, identitiesFailed, reloadIdentities } = useAccountStore()
  const link = useAppleLink()
  if (view.status !== 'ready') return null
  // Not knowing must not look like not linked: a failed load and missing identities both lead to
  // the row with the retry button.
  const accounts = identitiesFailed ? undefined : resolveLinkedAccounts(view.identities)
  if (!accounts) {
    return (
      <SettingsRow
        label={t('settings.account.linkedUnavailable')}
        control={<Button size="sm" label={t('account.retry')} clickAction={() => reloadIdentities()} />}
      />
    )
  }
  const action = (
    <span className="flex gap-2">
      {link.isWaiting && (
        <Button variant="ghost" size="sm" label={t('common.cancel')} onClick={link.cancel} />
      )}
      <Button
        size="sm"
        label={t(link.isWaiting ? 'settings.account.linking' : 'settings.account.linkApple')}
        isDisabled={link.isWaiting}
        onClick={() => void link.start()}
      />
    </span>
  )
  return (
    <>
      <LinkedLoginMethods
        linkedLabel={t('settings.account.linked')}
        notLinkedLabel={t('settings.account.notLinked')}
        methods={accounts.map(({ provider, label, email, linked }) => ({
          provider,
          label,
          linked,
          description: linked ? (email ?? t('settings.account.linked')) : t('settings.account.notLinked'),
          action: provider === 'apple' ? action : undefined,
        }))}
      />
      {link.outcome && (
        <StatusMessage tone={OUTCOMES[link.outcome].tone}>{t(OUTCOMES[link.outcome].key)}</StatusMessage>
      )}
    </>
  )
}

/** Whoever closes the browser's tab is never heard of again there, so waiting can be ended here. */
function useAppleLink() {
  const [isWaiting, setWaiting] = useState(false)
  const [outcome, setOutcome] = useState<keyof typeof OUTCOMES>()
  const attempt = useRef(0)

  const start = async () => {
    const own = ++attempt.current
    setWaiting(true)
    setOutcome(undefined)
    // A call that throws becomes an answer that is not linked, and so takes the same way to the
    // end of the waiting.
    const answer = await quillVane.startAppleLink().catch(() => ({ linked: false as const, reason: '' }))
    if (own !== attempt.current) return
    // Reloaded before success is announced, so that the message does not stand beside an old list.
    if (answer.linked) await useAccountStore.getState().reloadIdentities()
    // The reload takes time as well, and the author may have cancelled or left during it.
    if (own !== attempt.current) return
    setWaiting(false)
    if (answer.linked) setOutcome('linked')
    else setOutcome(isOutcome(answer.reason) ? answer.reason : 'failed')
  }
  const cancel = () => {
    // Waiting ends at once, without regard to when the call returns; its answer then carries an
    // old number.
    attempt.current += 1
    setWaiting(false)
    quillVane.authCancelAppleLogin().catch(() => {})
  }
  useEffect(
    () => () => {
      // Leaving only makes the answer late; unlike cancel, it does not end the exchange with the
      // browser.
      attempt.current += 1
    },
    [],
  )
  return { isWaiting, outcome, start, cancel }
}
