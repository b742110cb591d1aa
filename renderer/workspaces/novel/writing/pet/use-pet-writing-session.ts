import { useEffect } from 'react'
import { PROSE_SCROLL_CLASS } from '../../../../editor/index.ts'
import { usePetWritingStore } from '../../../../pet/index.ts'

const TICK_MS = 15_000
/** Whoever types does so many times a second, and the pet may say how long it has been: no letter waits for that. */
const ACTIVITY_MS = 1000
const ACTIVITIES = ['input', 'keydown', 'pointerdown', 'scroll'] as const

/** Keeps the pet's clock by what the author does in the chapter. */
export function usePetWritingSession(visitId: string): void {
  useEffect(() => {
    const { startSession, updateSession, stopSession } = usePetWritingStore.getState()
    const isForeground = () => document.visibilityState === 'visible' && document.hasFocus()
    const tell = (isActivity: boolean) => updateSession(visitId, Date.now(), isForeground(), isActivity)
    let toldAt = -Infinity
    const onActivity = ({ target }: Event) => {
      // A break ends with the first key.
      const isResting = usePetWritingStore.getState().session?.resting
      if (Date.now() - toldAt < ACTIVITY_MS && !isResting) return
      if (!(target instanceof Element && target.closest(`.${PROSE_SCROLL_CLASS}`))) return
      toldAt = Date.now()
      tell(true)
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
