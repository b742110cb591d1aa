/*
 * Lets the user clear this device after typing a confirmation phrase. The row opens a dialog that
 * lists the consequences and some figures, then asks quillVane to reset. A started reset is handed
 * to the shared reset store; any other answer returns the dialog to its editable state, with the
 * reason shown. That store's terminal flag also hides the dialog, without unmounting the component
 * that holds the phrase and the answer.
 */
import { Cloud, Trash2, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { PreTerminalResetCode, ResetAnswer, ResetPreview } from '../../../../shared/device/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import {
  ConfirmDialog,
  type MessageKey,
  quillVane,
  RESET_BUSY_COPY_KEYS,
  StatusMessage,
  useLocalDataResetStore,
  useTranslation,
} from '../../../shell/index.ts'
import { ConfirmationPhrase, matchesConfirmationPhrase } from '../layout/confirmation-phrase.tsx'
import { SettingsRow } from '../layout/settings-row.tsx'

/**
 * Only the last entry has isWarning, so the list tests whether the key is present and not what it
 * holds.
 */
const BULLETS = [
  { icon: Trash2, key: 'settings.dataReset.bullet.everything' },
  { icon: Cloud, key: 'settings.dataReset.bullet.cloud' },
  { icon: TriangleAlert, key: 'settings.dataReset.bullet.neverSynced', isWarning: true },
] as const

/**
 * The Record type demands a text for each code, so a new one cannot be forgotten; several codes
 * share the general text.
 */
const RESET_BLOCKED_COPY_KEYS: Record<PreTerminalResetCode, MessageKey> = {
  RUNTIME_UNAVAILABLE: 'settings.dataReset.blocked.unknown',
  ADMISSION_UNAVAILABLE: 'settings.dataReset.blocked.ending',
  ADMIT_FAILED: 'settings.dataReset.blocked.unknown',
  DATA_FOLDER_FIXED: 'settings.dataReset.blocked.folder',
  SAVE_FAILED: 'settings.dataReset.blocked.unsaved',
  UNKNOWN: 'settings.dataReset.blocked.unknown',
}

/** Clears this device. Nobody has to be signed in, or online, for that. */
export function LocalDataResetSection() {
  const { t } = useTranslation()
  // Closing unmounts the dialog, so a typed phrase or an old refusal is gone at the next opening.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <SettingsRow
        label={t('settings.dataReset.title')}
        description={`${t('settings.dataReset.description')} ${t('settings.dataReset.uninstallNote')}`}
        control={
          <Button
            size="sm"
            icon={Trash2}
            label={t('settings.dataReset.action')}
            className="text-(--color-text-error)"
            onClick={() => setOpen(true)}
          />
        }
      />
      {isOpen && <LocalDataResetDialog onClose={() => setOpen(false)} />}
    </>
  )
}

function LocalDataResetDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation()
  const { terminal, enterTerminalReset } = useLocalDataResetStore()
  const [phrase, setPhrase] = useState('')
  const [outcome, setOutcome] = useState<ResetAnswer>()
  const [isSubmitting, setSubmitting] = useState(false)
  // The phrase comes from the translations, so what has to be typed depends on the interface
  // language.
  const expected = t('settings.dataReset.confirmPhrase')

  // The previous outcome is cleared first, so an old refusal does not stand beside a running
  // attempt. While it runs, the dialog is pending and the phrase field disabled.
  const reset = async () => {
    setSubmitting(true)
    setOutcome(undefined)
    // A rejected call is turned into an ordinary failure answer with the code UNKNOWN, so the
    // lines below deal with one shape only and the pending state cannot get stuck on an exception.
    const answer = await quillVane
      .resetAllData()
      .catch((): ResetAnswer => ({ status: 'failed_before_terminal', code: 'UNKNOWN' }))
    // Returns without ending the submission: once the reset has started, the dialog must not
    // become usable again.
    if (answer.status === 'terminal_reset_started') return enterTerminalReset()
    setOutcome(answer)
    setSubmitting(false)
  }
  return (
    <ConfirmDialog
      // It gives way while the windows save, and comes back with the answer when one of them cannot.
      open={!terminal}
      isWide
      title={t('settings.dataReset.confirmTitle')}
      description={t('settings.dataReset.confirmIntro')}
      confirmLabel={t('settings.dataReset.confirmAction')}
      cancelLabel={t('common.cancel')}
      disabled={!matchesConfirmationPhrase(phrase, expected)}
      pending={isSubmitting}
      onConfirm={() => void reset()}
      onCancel={onClose}
    >
      <ul className="flex flex-col gap-2">
        {BULLETS.map(({ icon, key, ...look }) => (
          <li key={key} className="flex gap-2">
            <span
              aria-hidden="true"
              className={'isWarning' in look ? 'flex pt-0.5 text-(--color-text-warning)' : 'flex pt-0.5'}
            >
              <Icon icon={icon} />
            </span>
            {t(key)}
          </li>
        ))}
      </ul>
      <Facts />
      {outcome && <Outcome outcome={outcome} />}
      <ConfirmationPhrase
        label={t('settings.dataReset.phraseLabel', { phrase: expected })}
        value={phrase}
        isDisabled={isSubmitting}
        onChange={setPhrase}
      />
    </ConfirmDialog>
  )
}

/**
 * Tells how many accounts, projects, pending sync operations and local-only media are affected.
 * They are informative only: confirming does not wait for them.
 */
function Facts() {
  const { t } = useTranslation()
  const [facts, setFacts] = useState<ResetPreview>()
  useEffect(() => {
    // A rejection is swallowed on purpose of the display: the facts stay undefined, which reads
    // the same as a preview that is not ready.
    quillVane.getLocalDataResetPreview().then(setFacts, () => {})
  }, [])
  return (
    <p className="text-(--color-text-secondary)">
      {facts?.status === 'ready'
        ? t('settings.dataReset.facts', {
            accounts: facts.accountCount,
            projects: facts.projectCount,
            pending: facts.pendingSyncOperationCount,
            media: facts.localOnlyMediaCount,
          })
        : t('settings.dataReset.factsUnavailable')}
    </p>
  )
}

/**
 * Explains why a reset did not begin. Refusal because of active work is a warning that names each
 * kind of work; a failure before the start is an error worded by its code.
 */
function Outcome({ outcome }: { outcome: ResetAnswer }) {
  const { t } = useTranslation()
  if (outcome.status === 'refused_active_work') {
    return (
      <StatusMessage tone="warning">
        <strong className="block font-medium">{t('settings.dataReset.refusedTitle')}</strong>
        {t('settings.dataReset.refusedIntro')}
        {outcome.activeKinds.map((kind) => (
          <span key={kind} className="block">
            {t(RESET_BUSY_COPY_KEYS[kind])}
          </span>
        ))}
      </StatusMessage>
    )
  }
  // Rules out the remaining status, which also lets the compiler know that the outcome has a code.
  if (outcome.status !== 'failed_before_terminal') return null
  return (
    <StatusMessage tone="error">
      <strong className="block font-medium">{t('settings.dataReset.failedTitle')}</strong>
      {t(RESET_BLOCKED_COPY_KEYS[outcome.code])}
    </StatusMessage>
  )
}
