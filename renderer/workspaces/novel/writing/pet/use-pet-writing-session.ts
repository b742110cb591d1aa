import { useEffect } from 'react'
import { PROSE_SCROLL_CLASS } from '../../../../editor/index.ts'
import { usePetWritingStore } from '../../../../shell/index.ts'

const TICK_MS = 15_000
const ACTIVITIES = ['input', 'keydown', 'pointerdown', 'scroll'] as const

/** Keeps the pet's clock by what the author does in the chapter. */
export function usePetWritingSession(visitId: string): void {
  useEffect(() => {
    const { startSession, updateSession, stopSession } = usePetWritingStore.getState()
    const isForeground = () => document.visibilityState === 'visible' && document.hasFocus()
    const tell = (isActivity: boolean) => updateSession(visitId, Date.now(), isForeground(), isActivity)
    const onActivity = ({ target }: Event) => {
      if (target instanceof Element && target.closest(`.${PROSE_SCROLL_CLASS}`)) tell(true)
    }
    const onFocus = () => tell(true)
    const onBlur = () => tell(false)
    const onVisibility = () => tell(isForeground())
    startSession(visitId, Date.now(), isForeground())
    for (const activity of ACTIVITIES) document.addEventListener(activity, onActivity, true)
    window.addEventListener('focus', onFocus)
    window.addEventListener('blur', onBlur)
    document.addEventListener('visibilitychange', onVisibility)
    const timer = setInterval(() => tell(false), TICK_MS)
    return () => {
      for (const activity of ACTIVITIES) document.removeEventListener(activity, onActivity, true)
      window.removeEventListener('focus', onFocus)
      window.removeEventListener('blur', onBlur)
      document.removeEventListener('visibilitychange', onVisibility)
      clearInterval(timer)
      stopSession(visitId)
    }
  }, [visitId])
}
