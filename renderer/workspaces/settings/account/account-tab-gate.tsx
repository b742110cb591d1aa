/*
 * Asks for the account on mount and again whenever the window regains focus, and renders its
 * children only while the store's view is ready; signed out, failed and loading each get a screen
 * of their own.
 */
import { type ReactNode, useEffect } from 'react'
import {
  Delayed,
  ErrorState,
  LoadingState,
  SignInRequired,
  useAccountStore,
  useTranslation,
} from '../../../shell/index.ts'

/** Around all that needs the account: it alone asks for it, and the sections show what it got. */
export function AccountTabGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation()
  const { view, refresh } = useAccountStore()
  useEffect(() => {
    void refresh()
    // With showLoading off, coming back to the window need not replace the sections on show with
    // the loading state.
    const refreshQuietly = () => void refresh({ showLoading: false })
    window.addEventListener('focus', refreshQuietly)
    return () => window.removeEventListener('focus', refreshQuietly)
  }, [refresh])

  if (view.status === 'ready') return children
  if (view.status === 'signed_out') {
    return (
      <SignInRequired message={t('settings.account.signInMessage')} cta={t('settings.account.signInCta')} />
    )
  }
  return view.status === 'error' ? (
    <ErrorState retry={refresh}>{t('settings.account.loadFailed')}</ErrorState>
  ) : (
    <Delayed>
      <LoadingState>{t('settings.account.loading')}</LoadingState>
    </Delayed>
  )
}
