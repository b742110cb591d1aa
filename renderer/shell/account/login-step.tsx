/*
 * Lays out the sign-in step of the onboarding: a heading, the shared sign-in form and a button to
 * go on without an account. For an author whose session was lost, the heading and the text explain
 * that instead of greeting. What follows a sign-in or a skip is left to the caller's two
 * callbacks.
 */
import { useId } from 'react'
import { Button, Heading, Text } from '../../kit/index.ts'
import { ResetStartupNotice } from '../device/reset-notice.tsx'
import { useTranslation } from '../i18n/use-translation.ts'
import { AuthForm } from './auth-form.tsx'
import { useLostSessionText } from './lost-session-notice.tsx'

interface LoginStepProps {
  onAuthenticated: () => void
  onSkipLogin: () => void
}

export function LoginStep({ onAuthenticated, onSkipLogin }: LoginStepProps) {
  const { t } = useTranslation()
  // Ties the section's accessible name to the heading, whichever of the two titles it shows.
  const titleId = useId()
  // Undefined unless a session was lost; then the kicker goes, and title and body replace the
  // greeting and subtitle.
  const lostSession = useLostSessionText()
  return (
    <section
      aria-labelledby={titleId}
      // The greeting is read first; no button stands out before the author has looked.
      tabIndex={-1}
      data-autofocus
      className="m-auto flex w-full max-w-105 flex-col px-6 py-16 outline-none"
    >
      <ResetStartupNotice className="mb-8" />
      <header className="mb-8 flex flex-col gap-2">
        {!lostSession && (
          <Text type="supporting" color="secondary">
            {t('onboarding.login.kicker')}
          </Text>
        )}
        <Heading level={1} id={titleId}>
          {lostSession?.title ?? t('onboarding.login.greeting')}
        </Heading>
        <Text color="secondary">{lostSession?.body ?? t('onboarding.login.subtitle')}</Text>
      </header>
      <AuthForm showHeader={false} onAuthenticated={onAuthenticated} />
      <Button
        variant="ghost"
        size="sm"
        className="-ms-2.5 mt-2 self-start"
        label={t('onboarding.login.localOnly')}
        onClick={onSkipLogin}
      />
    </section>
  )
}
