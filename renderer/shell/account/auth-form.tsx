/*
 * Offers sign-in with Google or Apple and shows how the attempt goes, with all of its state read
 * from the auth store. A click starts the store's attempt and waits for it; the caller hears of it
 * only when it ends in a session. The status line and the section about linking follow the store
 * by themselves, so the form keeps no state of its own.
 */
import { useEffect } from 'react'
import type { SignInProvider } from '../../../shared/account/requests.ts'
import { Button, Heading, Spinner, Text } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { ErrorState } from '../shared-ui/states/error-state.tsx'
import { cancelActiveOAuthLogin, useAuthStore } from './auth-store.ts'
import { AppleIcon, GoogleIcon } from './provider-icons.tsx'

interface AuthFormProps {
  onAuthenticated: () => void
  /**
   * Turned off where the surroundings bring their own heading, as LoginStep does.
   */
  showHeader?: boolean
}

/** Signing in happens in the system browser; the form starts it and says how it goes. */
export function AuthForm({ onAuthenticated, showHeader = true }: AuthFormProps) {
  const { t } = useTranslation()
  const auth = useAuthStore()
  const { clearError } = auth
  // Drops an error left by an earlier attempt when the form appears. The store creates clearError
  // once, so rendering again does not run this again and wipe a new error.
  useEffect(() => clearError(), [clearError])

  const signIn = async (provider: SignInProvider) => {
    // The store answers false at once while another sign-in is active, and rejects when the
    // attempt fails. Both end here without onAuthenticated.
    const attempt = provider === 'google' ? auth.signInWithGoogle() : auth.signInWithApple()
    // What went wrong stands in the store, where the status line reads it.
    if (await attempt.catch(() => false)) onAuthenticated()
  }

  // The buttons follow isLoading, so they are also disabled during a session check; aria-busy
  // follows activeProvider and marks only a sign-in.
  return (
    <div className="flex flex-col gap-4">
      {showHeader && (
        <header className="flex flex-col gap-1 pe-8">
          <Heading level={2}>{t('auth.loginTitle')}</Heading>
          <Text color="secondary">{t('auth.loginSubtitle')}</Text>
        </header>
      )}
      <div className="flex flex-col gap-2" aria-busy={auth.activeProvider !== null}>
        <Button
          label={t('auth.googleLogin')}
          icon={<GoogleIcon />}
          size="lg"
          isDisabled={auth.isLoading}
          onClick={() => void signIn('google')}
        />
        <Button
          label={t('auth.appleLogin')}
          icon={<AppleIcon />}
          size="lg"
          isDisabled={auth.isLoading}
          onClick={() => void signIn('apple')}
        />
      </div>
      <div className="flex items-center justify-between gap-2 empty:hidden">
        <SignInStatus />
      </div>
      {auth.linkRequired && (
        <section className="flex flex-col items-start gap-1 border-t border-(--color-border) pt-4">
          <Heading level={3}>{t('auth.linkRequiredTitle')}</Heading>
          <Text color="secondary">{t('auth.linkRequiredBody', { email: auth.linkRequired.email })}</Text>
          <Button
            variant="link"
            size="sm"
            label={t('auth.linkRequiredDismiss')}
            onClick={auth.dismissLinkRequired}
          />
        </section>
      )}
    </div>
  )
}

/**
 * The order of the cases matters: during a sign-in isLoading is true as well, so asking for it
 * first would show the session check and leave no way to cancel.
 */
function SignInStatus() {
  const { t } = useTranslation()
  const { activeProvider, lastError, isLoading } = useAuthStore()
  if (activeProvider) {
    return (
      <>
        <span role="status" className="flex items-center gap-2 text-(--color-text-secondary)">
          <Spinner size="sm" />
          {t(activeProvider === 'apple' ? 'auth.applePending' : 'auth.googlePending')}
        </span>
        <Button
          variant="ghost"
          size="sm"
          label={t('auth.cancelLogin')}
          onClick={() => void cancelActiveOAuthLogin()}
        />
      </>
    )
  }
  if (lastError) {
    return <ErrorState>{t(lastError)}</ErrorState>
  }
  // Loading without a provider is a session check. Null leaves the surrounding row empty, and its
  // empty:hidden then takes it out of the layout.
  return isLoading ? <p role="status">{t('auth.checkingSession')}</p> : null
}
