import { Button } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'
import { useAppModalsStore } from '../stores/app-modals-store.ts'
import { useAuthStore } from './auth-store.ts'

/** What an author has to know who was signed out without asking; undefined for everybody else. */
export function useLostSessionText(): string | undefined {
  const { t } = useTranslation()
  const lostSession = useAuthStore((state) => state.lostSession)
  if (!lostSession) return undefined
  const { email } = lostSession
  return email ? t('auth.lost.bodyNamed', { email }) : t('auth.lost.body')
}

/** Stands where the novels would be, so that nobody takes them for lost. */
export function LostSessionNotice({ className }: { className?: string }) {
  const { t } = useTranslation()
  const openAuthModal = useAppModalsStore((modals) => modals.openAuthModal)
  const text = useLostSessionText()
  if (!text) return null
  return (
    <StatusMessage
      tone="warning"
      className={className}
      action={<Button size="sm" label={t('auth.login')} onClick={openAuthModal} />}
    >
      <strong className="block font-medium">{t('auth.lost.title')}</strong>
      {text}
    </StatusMessage>
  )
}
