import { useCallback, useLayoutEffect, useState } from 'react'
import { loadHomeSnapshot } from '../data/use-home-snapshot.ts'
import { getPageLanguage } from '../i18n/translate.ts'
import { quillVane } from '../quill-vane.ts'
import { useAppModalsStore } from '../stores/app-modals-store.ts'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { keepUnsavedToTheEnd, recallUnsaved } from '../unsaved/unsaved-texts.ts'
import { selectAccountStorage } from './account-storage.ts'
import { useAuthStore } from './auth-store.ts'
import { flushEditorsAtTheEnd } from './editor-saves.ts'

interface PageOwner {
  /** Who the main process says this page is for; undefined until it has answered. */
  owner: string | null | undefined
  /** Who is signed in is not known yet. */
  isCheckingSession: boolean
  /** Another account takes over; nothing more may be typed. */
  isChanging: boolean
  /** An account switch failed, and the program answers nothing before it has been started anew. */
  isLocked: boolean
  /** Present when a step failed that the author can have done again. */
  retry: (() => void) | undefined
}

/** The main process has dialogs of its own. One word lost is no harm: the next page says it again. */
function speakLanguage(): void {
  quillVane.speakLanguage(getPageLanguage()).catch(() => {})
}

/** What an author hardly notices. A slow disk must not keep the window empty. */
const MOST_WAIT_MS = 100
const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Asks for whom this page is, and carries it through an account switch: freeze, save, go home, say so. */
export function usePageOwner(): PageOwner {
  const [owner, setOwner] = useState<PageOwner['owner']>()
  const [isCheckingSession, setCheckingSession] = useState(true)
  const [isChanging, setChanging] = useState(false)
  const [isLocked, setLocked] = useState(false)
  const [retry, setRetry] = useState<() => void>()

  const saveFor = useCallback(async function save(requestId: string) {
    setRetry(undefined)
    try {
      await flushEditorsAtTheEnd()
      history.replaceState(null, '', '#/')
      await quillVane.accountEditorsSaved({ requestId, saved: true })
    } catch {
      setRetry(() => () => void save(requestId))
    }
  }, [])

  // Before the first picture: the answer is on its way while the browser still draws.
  useLayoutEffect(() => {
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
        if (ready.isLocked) {
          setChanging(true)
          setLocked(true)
          return
        }
        isConnected = true
        selectAccountStorage(ready.userId)
        const requestId = ready.requestId ?? pendingRequest
        if (requestId) {
          setOwner(ready.userId)
          change(requestId)
          return
        }
        setChanging(false)
        speakLanguage()
        // The greeting and the shelf depend on these, and belong in the first picture.
        void useAppPreferencesStore.getState().load()
        const sessionChecked = useAuthStore.getState().checkSession()
        const isRecalled = Promise.all([sessionChecked, recallUnsaved()])
        // One picture with the shelf in it stands sooner than one without it and then another.
        await Promise.race([Promise.all([isRecalled, loadHomeSnapshot()]), delay(MOST_WAIT_MS)])
        if (isDisposed) return
        setOwner(ready.userId)
        await isRecalled
        if (!isDisposed) setCheckingSession(false)
      } catch {
        if (isDisposed) return
        setChanging(true)
        setRetry(() => () => void connect())
      }
    }

    const stopChanging = quillVane.onAccountChanging(({ requestId }) => change(requestId))
    const stopKeeping = keepUnsavedToTheEnd()
    const stopSignIn = quillVane.onSignInRequired(() => {
      if (!handledRequest) useAppModalsStore.getState().openAuthModal()
    })
    // Lists are saved whole: a window that knew only its own would take back what another one has changed.
    const readPreferencesAgain = () => {
      if (isConnected && !handledRequest) void useAppPreferencesStore.getState().load()
    }
    window.addEventListener('focus', readPreferencesAgain)
    window.addEventListener('language-change', speakLanguage)
    void connect()
    return () => {
      isDisposed = true
      stopChanging()
      stopKeeping()
      stopSignIn()
      window.removeEventListener('focus', readPreferencesAgain)
      window.removeEventListener('language-change', speakLanguage)
    }
  }, [saveFor])

  return { owner, isCheckingSession, isChanging, isLocked, retry }
}
