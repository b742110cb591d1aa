import { useTranslation } from '../i18n/use-translation.ts'
import { Modal } from '../shared-ui/dialogs/modal.tsx'
import { AuthForm } from './auth-form.tsx'
import { cancelActiveOAuthLogin } from './auth-store.ts'

export function AuthModal({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation()
  const leave = () => {
    void cancelActiveOAuthLogin()
    onClose()
  }
  return (
    <Modal
      title={t('auth.loginTitle')}
      closeLabel={t('common.close')}
      // A stray click would end the sign-in that goes on in the browser.
      dismissOnOutside={false}
      onClose={leave}
    >
      <AuthForm onAuthenticated={onClose} />
    </Modal>
  )
}
