/*
 * Greets the author with a form to sign in and a way to go on without an account. It keeps no
 * state of its own: both ways out are callbacks, and what follows is up to the caller.
 */
import { useId } from 'react'
import { Button, Heading, Text } from '../../kit/index.ts'
import { AuthForm } from '../account/auth-form.tsx'
import { useTranslation } from '../i18n/use-translation.ts'

interface LoginStepProps {
  onAuthenticated: () => void
  onSkipLogin: () => void
}

export function LoginStep({ onAuthenticated, onSkipLogin }: LoginStepProps) {
  const { t } = useTranslation()
  // Ties the section to its heading for screen readers, with an id that stays unique on the page.
  const titleId = useId()
  return (
    <section aria-labelledby={titleId} className="m-auto flex w-full max-w-105 flex-col gap-8 px-6 py-16">
      <header className="flex flex-col gap-2">
        <Text type="supporting" color="secondary">
          {t('onboarding.login.kicker')}
        </Text>
        <Heading level={1} id={titleId}>
          {t('onboarding.login.greeting')}
        </Heading>
        <Text color="secondary">{t('onboarding.login.subtitle')}</Text>
      </header>
      <AuthForm showHeader={false} onAuthenticated={onAuthenticated} />
      <Button
        variant="ghost"
        size="sm"
        className="self-start"
        label={t('onboarding.login.localOnly')}
        onClick={onSkipLogin}
      />
    </section>
  )
}
