import { type ReactNode, useState } from 'react'
import { Button, Spinner } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { FullWindowDialog } from '../shared-ui/dialogs/full-window-dialog.tsx'
import { Delayed } from '../shared-ui/states/delayed.tsx'
import { useAuthStore } from './auth-store.ts'
import { usePageOwner } from './use-page-owner.ts'

/**
 * Stands around everything that belongs to an account. It draws the application only while the page's idea of
 * who is signed in agrees with the main process.
 */
export function AccountAccessGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation()
  const { owner, isCheckingSession, isChanging, isLocked, retry } = usePageOwner()
  const [hasEntered, setEntered] = useState(false)
  const isOurs = useAuthStore(({ isAuthenticated, user }) =>
    owner === null ? !isAuthenticated : isAuthenticated && user?.id === owner,
  )
  const ownsSession = owner !== undefined && !isCheckingSession && isOurs
  if (ownsSession && !hasEntered) setEntered(true)

  const state = isLocked ? 'auth.switchUnfinished' : retry ? 'auth.switchSaveFailed' : 'auth.switchingAccount'
  const isShown = ownsSession || (isChanging && hasEntered)
  return (
    <>
      {isShown && (
        <div inert={isChanging} className="contents">
          {children}
        </div>
      )}
      {!isShown && !isChanging && (
        <div className="flex h-dvh items-center justify-center" role="status">
          <Delayed>
            <Spinner label={t('common.loading')} />
          </Delayed>
        </div>
      )}
      {/* Above the dialogs that the author may have open, most likely the one in which they signed in. */}
      <FullWindowDialog isOpen={isChanging} label={t('auth.switchingAccount')}>
        <div role="status" className="m-auto flex flex-col items-center gap-4 p-8 text-center">
          <p className="max-w-[440px] text-balance">{t(state)}</p>
          {retry && <Button variant="primary" label={t('auth.retrySave')} onClick={retry} />}
        </div>
      </FullWindowDialog>
    </>
  )
}
