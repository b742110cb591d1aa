import { useEffect, useEffectEvent, useRef } from 'react'
import { useAppPreferencesStore } from '../../shell/index.ts'
import { useTourStore } from '../tour/tour-store.ts'
import { AiQualityGuide } from '../tours.tsx'

/**
 * Opens the guide by itself, once, for an author who could begin and has done nothing yet. It would come over whatever
 * is being written, so a single key is enough to keep it away for as long as this conversation is shown.
 */
export function useAiQualityAutoStart(couldBegin: boolean, hasBegun: boolean): void {
  const isDue = useAppPreferencesStore(
    ({ loaded, preferences }) =>
      loaded && preferences.onboardingCompleted && !preferences.aiQualityGuideCompleted,
  )
  const hasPressedKey = useRef(false)
  useEffect(() => {
    const note = () => {
      hasPressedKey.current = true
    }
    window.addEventListener('keydown', note, { capture: true, once: true })
    return () => window.removeEventListener('keydown', note, true)
  }, [])

  const open = useEffectEvent(() => {
    const { activeTour, completedTours, startTour } = useTourStore.getState()
    if (hasBegun || hasPressedKey.current || activeTour || completedTours.includes('ai-quality')) return
    startTour('ai-quality')
  })
  useEffect(() => {
    if (!isDue || !couldBegin) return undefined
    let isLeft = false
    // Its code takes a moment, in which the author may begin.
    void AiQualityGuide.preload().then(() => {
      if (!isLeft) open()
    })
    return () => {
      isLeft = true
    }
  }, [isDue, couldBegin])
}
