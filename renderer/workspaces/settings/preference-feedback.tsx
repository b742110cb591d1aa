/*
 * Shows a loading or error message until the preferences are loaded, then the children, with an
 * error below them if a write of one of the named fields failed. The fields only select which
 * failures are reported; they do not limit what the children can change.
 */
import type { ReactNode } from 'react'
import type { AppPreferences, AppPreferencesPatch } from '../../../shared/preferences/index.ts'
import { Button } from '../../kit/index.ts'
import { StatusMessage, useAppPreferencesStore, useTranslation } from '../../shell/index.ts'

interface PreferenceFeedbackProps {
  /** The preferences that the children change. */
  fields: readonly (keyof AppPreferences)[]
  children: ReactNode
}

/** Holds controls back until their values are known, and says when one of their changes was not saved. */
export function PreferenceFeedback({ fields, children }: PreferenceFeedbackProps) {
  const { t } = useTranslation()
  const { loaded, loadFailed, failedWrites, load, patch } = useAppPreferencesStore()

  if (!loaded) {
    return loadFailed ? (
      <StatusMessage
        tone="error"
        action={<Button variant="ghost" size="sm" label={t('common.retry')} onClick={() => void load()} />}
      >
        {t('common.loadFailed')}
      </StatusMessage>
    ) : (
      <StatusMessage tone="working">{t('common.loading')}</StatusMessage>
    )
  }
  // Fields without a failed write add nothing, so an empty list means there is nothing to report.
  const failed = fields.flatMap((field) => failedWrites[field] ?? [])
  // The failed patches are merged into one write; if two set the same preference, the later one
  // wins.
  const retry = () => void patch(Object.assign({}, ...failed) as AppPreferencesPatch)
  return (
    <>
      {children}
      {failed.length > 0 && (
        <StatusMessage
          tone="error"
          action={<Button variant="ghost" size="sm" label={t('common.retry')} onClick={retry} />}
        >
          {t('common.saveFailed')}
        </StatusMessage>
      )}
    </>
  )
}
