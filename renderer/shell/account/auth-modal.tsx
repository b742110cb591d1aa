import { useId } from 'react'
import { Button, Dialog, Heading, Text } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { AuthForm } from './auth-form.tsx'
import { cancelActiveOAuthLogin } from './auth-store.ts'

export function AuthModal({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation()
  const titleId = useId()
  const leave = () => {
    void cancelActiveOAuthLogin()
    onClose()
  }
  return (
    <Dialog isOpen aria-labelledby={titleId} onOpenChange={leave}>
      <div className="flex flex-col gap-4 p-6">
        <header className="flex items-start gap-2">
          <div className="flex grow flex-col gap-1">
            <Heading level={2} id={titleId}>
              {t('auth.loginTitle')}
            </Heading>
            <Text color="secondary">{t('auth.loginSubtitle')}</Text>
          </div>
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon="close"
            label={t('common.close')}
            onClick={leave}
          />
        </header>
        <AuthForm showHeader={false} onAuthenticated={onClose} />
      </div>
    </Dialog>
  )
}
