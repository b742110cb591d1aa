import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { Button, Spinner } from '../../kit/index.ts'
import { loadHomeSnapshot } from '../data/use-home-snapshot.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { quillVane } from '../quill-vane.ts'
import { Delayed } from '../shared-ui/delayed.tsx'
import { FullWindowDialog } from '../shared-ui/full-window-dialog.tsx'
import { useAppModalsStore } from '../stores/app-modals-store.ts'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { selectAccountStorage } from './account-storage.ts'
import { useAuthStore } from './auth-store.ts'
import { flushEditorsForUpdate } from './editor-saves.ts'

/** Who the main process says this page is for; undefined until it has answered. */
type Owner = string | null | undefined

/**
 * Stands around everything that belongs to an account. It draws the application only while the page's idea of
 * who is signed in agrees with the main process, and carries the page through an account switch: freeze, save,
 * go home, say so.
 */
export function AccountAccessGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation()
  const [owner, setOwner] = useState<Owner>()
  const [isCheckingSession, setCheckingSession] = useState(true)
  const [isChanging, setChanging] = useState(false)
  const [retry, setRetry] = useState<() => void>()
  const [hasEntered, setEntered] = useState(false)
  const content = useRef<HTMLDivElement>(null)
  const isOurs = useAuthStore(({ isAuthenticated, user }) =>
    owner === null ? !isAuthenticated : isAuthenticated && user?.id === owner,
  )
  const ownsSession = owner !== undefined && !isCheckingSession && isOurs
  if (ownsSession && !hasEntered) setEntered(true)

  const saveFor = useCallback(async function save(requestId: string) {
    setRetry(undefined)
    try {
      await flushEditorsForUpdate()
      history.replaceState(null, '', '#/')
      await quillVane.accountEditorsSaved({ requestId, saved: true })
    } catch {
      setRetry(() => () => void save(requestId))
    }
  }, [])

  useEffect(() => {
    let isDisposed = false
    let isConnected = false
    let pendingRequest: string | undefined
    let handledRequest: string | undefined

    const change = (requestId: string) => {
      if (isDisposed || requestId === handledRequest) return
      if (!isConnected) {
        pendingRequest = requestId
        return
      }
      handledRequest = requestId
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      setChanging(true)
      useAuthStore.getState().handleSessionEvicted()
      void saveFor(requestId)
    }

    const connect = async () => {
      setRetry(undefined)
      try {
        const ready = await quillVane.accountRendererReady()
        if (isDisposed) return
        isConnected = true
        selectAccountStorage(ready.userId)
        setOwner(ready.userId)
        const requestId = ready.requestId ?? pendingRequest
        if (requestId) {
          change(requestId)
          return
        }
        setChanging(false)
        // The greeting and the shelf depend on these, and belong in the first picture.
        void useAppPreferencesStore.getState().load()
        const sessionChecked = useAuthStore.getState().checkSession()
        void loadHomeSnapshot()
        await sessionChecked
        if (!isDisposed) setCheckingSession(false)
      } catch {
        if (isDisposed) return
        setChanging(true)
        setRetry(() => () => void connect())
      }
    }

    const stopChanging = quillVane.onAccountChanging(({ requestId }) => change(requestId))
    const stopSignIn = quillVane.onSignInRequired(() => {
      if (!handledRequest) useAppModalsStore.getState().openAuthModal()
    })
    void connect()
    return () => {
      isDisposed = true
      stopChanging()
      stopSignIn()
    }
  }, [saveFor])

  const isShown = ownsSession || (isChanging && hasEntered)
  return (
    <>
      {isShown && (
        <div ref={content} inert={isChanging} className="contents">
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
          <p>{t(retry ? 'auth.switchSaveFailed' : 'auth.switchingAccount')}</p>
          {retry && <Button variant="primary" label={t('auth.retrySave')} onClick={retry} />}
        </div>
      </FullWindowDialog>
    </>
  )
}
