/*
 * Offers to delete the account and, once that is pressed, opens a dialog that wants two things
 * first: an identity confirmed anew and a typed phrase. The dialog keeps the phrase, the pending
 * flag and the last refusal, while a hook keeps how far the identity check has come. The request
 * can be sent only when the check is verified and the phrase matches. An accepted request closes
 * the dialog; a refused one leaves it open with the reason, and may lead back to the identity
 * check.
 */
import { UserX } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type {
  DeletionRejection,
  ReauthRejection,
  SignInProvider,
} from '../../../../shared/account/requests.ts'
import { Button } from '../../../kit/index.ts'
import {
  ConfirmDialog,
  type MessageKey,
  quillVane,
  StatusMessage,
  useAccountStore,
  useTranslation,
} from '../../../shell/index.ts'
import { ConfirmationPhrase, matchesConfirmationPhrase } from '../layout/confirmation-phrase.tsx'
import { SettingsRow } from '../layout/settings-row.tsx'
import { type LinkedAccount, resolveReauthMethods } from './linked-accounts.ts'

const SUMMARY: readonly { headingKey: MessageKey; keys: readonly MessageKey[] }[] = [
  {
    headingKey: 'settings.accountDeletion.removesHeading',
    keys: ['settings.accountDeletion.removes.account', 'settings.accountDeletion.removes.cloud'],
  },
  {
    headingKey: 'settings.accountDeletion.keepsHeading',
    keys: ['settings.accountDeletion.keeps.local', 'settings.accountDeletion.keepsNote'],
  },
  {
    headingKey: 'settings.accountDeletion.recoveryHeading',
    keys: ['settings.accountDeletion.recoveryBody'],
  },
]

/**
 * A Record over the whole union: a new rejection code does not compile until it has a text here.
 * The same holds for the request's codes below.
 */
const REAUTH_REJECTION_COPY_KEYS: Record<ReauthRejection, MessageKey> = {
  wrong_credentials: 'settings.accountDeletion.reauth.wrongAccount',
  method_unavailable: 'settings.accountDeletion.reauth.unavailable',
  cancelled: 'settings.accountDeletion.reauth.cancelled',
  network: 'common.error.network',
  unknown: 'settings.accountDeletion.reauth.failed',
}
const REQUEST_REJECTION_COPY_KEYS: Record<DeletionRejection, MessageKey> = {
  reauth_required: 'settings.accountDeletion.request.reauth',
  not_supported: 'settings.accountDeletion.request.notSupported',
  network: 'common.error.network',
  unknown: 'common.error.server',
}

export function AccountDeletionSection() {
  const { t } = useTranslation()
  const view = useAccountStore((account) => account.view)
  // The dialog is mounted only while this is true, so that each opening begins with an empty
  // phrase and no confirmed identity.
  const [isOpen, setOpen] = useState(false)
  if (view.status !== 'ready') return null
  return (
    <>
      <SettingsRow
        label={t('settings.accountDeletion.title')}
        description={`${t('settings.accountDeletion.description')} ${t('settings.accountDeletion.localDataNote')}`}
        control={
          <Button
            size="sm"
            icon={UserX}
            label={t('settings.accountDeletion.action')}
            className="text-(--color-text-error)"
            onClick={() => setOpen(true)}
          />
        }
      />
      {isOpen && (
        <AccountDeletionDialog
          methods={resolveReauthMethods(view.identities)}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

/**
 * Only `verified` lets the deletion be confirmed. `provider` says which button shows that it is
 * working, `code` which text explains the refusal.
 */
type Reauth =
  | { kind: 'idle' | 'verified' }
  | { kind: 'verifying'; provider: SignInProvider }
  | { kind: 'rejected'; code: ReauthRejection }

/** The confirmed identity belongs to one opening of the dialog: a late answer never arms the next one. */
function useReauth() {
  const [reauth, setReauth] = useState<Reauth>({ kind: 'idle' })
  // The number of the newest attempt. Both verify and reset raise it, and an answer with an older
  // number is dropped: verify takes 1, reset makes it 2, and the answer to 1 then finds 1 !== 2
  // and changes nothing.
  const attempt = useRef(0)
  // A ref and not state: the cleanup on unmount calls the reset of the first render, in whose
  // closure the state would still be idle.
  const isWaiting = useRef(false)

  const verify = async (provider: SignInProvider) => {
    const own = ++attempt.current
    isWaiting.current = true
    setReauth({ kind: 'verifying', provider })
    // A call that throws counts as an unknown rejection, so that the wait ends with a message and
    // the buttons can be used again.
    const answer = await quillVane
      .accountDeletionVerifyIdentity({ provider })
      .catch(() => ({ status: 'rejected' as const, code: 'unknown' as const }))
    if (own !== attempt.current) return
    isWaiting.current = false
    setReauth(answer.status === 'verified' ? { kind: 'verified' } : { kind: 'rejected', code: answer.code })
  }
  const reset = () => {
    // Comes before the cancelling, so that whatever the ended check still answers is already out
    // of date.
    attempt.current += 1
    // Ends any exchange with the browser.
    if (isWaiting.current) quillVane.authCancelAppleLogin().catch(() => {})
    isWaiting.current = false
    setReauth({ kind: 'idle' })
  }
  return { reauth, verify, reset }
}

function AccountDeletionDialog({
  methods,
  onClose,
}: {
  /**
   * Has at least one entry: where no linked identity is known, resolveReauthMethods gives all
   * providers.
   */
  methods: readonly LinkedAccount[]
  onClose: () => void
}) {
  const { t } = useTranslation()
  const { reauth, verify, reset } = useReauth()
  const [phrase, setPhrase] = useState('')
  const [failure, setFailure] = useState<DeletionRejection>()
  const [isSubmitting, setSubmitting] = useState(false)
  const expected = t('settings.accountDeletion.confirmPhrase')
  // The reset of the first render will do for later, as it touches only refs and a state setter,
  // which stay the same from render to render.
  const leave = useRef(reset)
  // However the dialog closes, by cancelling, by success or with the section around it, a check
  // that still waits is ended.
  useEffect(() => () => leave.current(), [])

  const remove = async () => {
    setSubmitting(true)
    setFailure(undefined)
    const answer = await quillVane
      .accountDeletionRequest()
      .catch(() => ({ status: 'rejected' as const, code: 'unknown' as const }))
    // Pending stays on here, as onClose takes the dialog away; a second request can't be sent in
    // between.
    if (answer.status === 'accepted') return onClose()
    setFailure(answer.code)
    // The confirmed identity did not suffice, so the check goes back to idle: the confirm button
    // is disabled and the providers are offered again. The typed phrase stays.
    if (answer.code === 'reauth_required') reset()
    setSubmitting(false)
  }
  return (
    <ConfirmDialog
      open
      isWide
      title={t('settings.accountDeletion.confirmTitle')}
      description={t('settings.accountDeletion.confirmIntro')}
      confirmLabel={t('settings.accountDeletion.confirmAction')}
      cancelLabel={t('common.cancel')}
      disabled={reauth.kind !== 'verified' || !matchesConfirmationPhrase(phrase, expected)}
      pending={isSubmitting}
      onConfirm={() => void remove()}
      onCancel={onClose}
    >
      {SUMMARY.map(({ headingKey, keys }) => (
        <section key={headingKey}>
          <h3 className="text-[14px] leading-5 font-medium">{t(headingKey)}</h3>
          {keys.map((key) => (
            <p key={key} className="text-(--color-text-secondary)">
              {t(key)}
            </p>
          ))}
        </section>
      ))}
      <Verification
        methods={methods}
        reauth={reauth}
        isDisabled={isSubmitting}
        onVerify={(provider) => {
          // The refusal of the last request would otherwise stay on show beside the new check.
          setFailure(undefined)
          void verify(provider)
        }}
        onCancel={reset}
      />
      <ConfirmationPhrase
        label={t('settings.accountDeletion.phraseLabel', { phrase: expected })}
        value={phrase}
        isDisabled={isSubmitting}
        onChange={setPhrase}
      />
      {failure && (
        <StatusMessage tone="error">
          <strong className="block font-medium">{t('settings.accountDeletion.request.failedTitle')}</strong>
          {t(REQUEST_REJECTION_COPY_KEYS[failure])}
        </StatusMessage>
      )}
    </ConfirmDialog>
  )
}

interface VerificationProps {
  methods: readonly LinkedAccount[]
  reauth: Reauth
  isDisabled: boolean
  onVerify: (provider: SignInProvider) => void
  onCancel: () => void
}

/**
 * Offers one button for each method until the identity is verified, then only the success message.
 * While one method waits, all of them are disabled and a further button can end the waiting; after
 * a rejection they can be pressed again.
 */
function Verification({ methods, reauth, isDisabled, onVerify, onCancel }: VerificationProps) {
  const { t } = useTranslation()
  if (reauth.kind === 'verified') {
    return <StatusMessage tone="success">{t('settings.accountDeletion.reauth.verified')}</StatusMessage>
  }
  const isWaiting = reauth.kind === 'verifying'
  return (
    <section className="flex flex-col gap-2">
      <div>
        <h3 className="text-[14px] leading-5 font-medium">{t('settings.accountDeletion.reauth.title')}</h3>
        <p className="text-(--color-text-secondary)">{t('settings.accountDeletion.reauth.description')}</p>
      </div>
      <div className="flex flex-wrap gap-2">
        {methods.map(({ provider, label }) => (
          <Button
            key={provider}
            size="sm"
            label={t('settings.accountDeletion.reauth.with', { provider: label })}
            isLoading={isWaiting && reauth.provider === provider}
            isDisabled={isDisabled || isWaiting}
            onClick={() => onVerify(provider)}
          />
        ))}
        {isWaiting && (
          <Button variant="ghost" size="sm" label={t('settings.account.stopWaiting')} onClick={onCancel} />
        )}
      </div>
      {reauth.kind === 'rejected' && (
        <StatusMessage tone="error">{t(REAUTH_REJECTION_COPY_KEYS[reauth.code])}</StatusMessage>
      )}
    </section>
  )
}
