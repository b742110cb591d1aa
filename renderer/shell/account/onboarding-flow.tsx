import { useEffect } from 'react'
import { Button } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { FullWindowDialog } from '../shared-ui/dialogs/full-window-dialog.tsx'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { cancelActiveOAuthLogin, useAuthStore } from './auth-store.ts'
import { LoginStep } from './login-step.tsx'

const COMPLETED = { onboardingCompleted: true }

/**
 * Greets whoever has not signed in yet, over the whole window. Skipping opens the application to look around:
 * signed out nothing is stored, the skip included, and the first thing to create asks to sign in.
 */
export function OnboardingFlow() {
  const { t } = useTranslation()
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated)
  const isDue = useAppPreferencesStore(
    ({ loaded, preferences }) => loaded && !preferences.onboardingCompleted,
  )
  useEffect(() => {
    if (isDue && isAuthenticated) void completeOnboarding()
  }, [isDue, isAuthenticated])

  return (
    <FullWindowDialog isOpen={isDue && !isAuthenticated} label={t('onboarding.login.greeting')}>
      <Button
        variant="ghost"
        className="absolute end-4 top-4"
        label={t('onboarding.skip')}
        onClick={lookAround}
      />
      <LoginStep onAuthenticated={() => {}} onSkipLogin={lookAround} />
    </FullWindowDialog>
  )
}

function lookAround(): void {
  void cancelActiveOAuthLogin()
  useAppPreferencesStore.getState().applyLocalPreferences(COMPLETED)
}

/** Should both tries fail, the next start tries again; the author is not asked twice either way. */
async function completeOnboarding(): Promise<void> {
  const { applyLocalPreferences, patch } = useAppPreferencesStore.getState()
  applyLocalPreferences(COMPLETED)
  if (!(await patch(COMPLETED))) await patch(COMPLETED)
}
