import { Button } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { StatusMessage, type StatusTone } from '../shared-ui/states/status-message.tsx'
import { useAppModalsStore } from '../stores/app-modals-store.ts'
import { useAuthStore } from './auth-store.ts'

/** What an author has to know who is signed out without having done so; undefined for everybody else. */
export function useLostSessionText(): { tone: StatusTone; title: string; body: string } | undefined {
  const { t } = useTranslation()
  const lostSession = useAuthStore((state) => state.lostSession)
  if (!lostSession) return undefined
  const { email, isDeleted } = lostSession
  if (isDeleted) return { tone: 'neutral', title: t('auth.deleted.title'), body: t('auth.deleted.body') }
  return {
    tone: 'warning',
    title: t('auth.lost.title'),
    body: email ? t('auth.lost.bodyNamed', { email }) : t('auth.lost.body'),
  }
}

/** Stands where the novels would be, so that nobody takes them for lost. */
export function LostSessionNotice({ className }: { className?: string }) {
  const { t } = useTranslation()
  const openAuthModal = useAppModalsStore((modals) => modals.openAuthModal)
  const text = useLostSessionText()
  if (!text) return null
  return (
    <StatusMessage
      tone={text.tone}
      className={className}
      action={<Button size="sm" label={t('auth.login')} onClick={openAuthModal} />}
    >
      <strong className="block font-medium">{text.title}</strong>
      {text.body}
    </StatusMessage>
  )
}
