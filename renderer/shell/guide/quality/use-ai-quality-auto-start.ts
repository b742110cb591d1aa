import { useEffect } from 'react'
import { useAppPreferencesStore } from '../../stores/app-preferences-store.ts'
import { useTourStore } from '../tour/tour-store.ts'

/** Opens the guide by itself, once, when its author could begin and has not. */
export function useAiQualityAutoStart(couldBegin: boolean): void {
  const isDue = useAppPreferencesStore(
    ({ loaded, preferences }) =>
      loaded && preferences.onboardingCompleted && !preferences.aiQualityGuideCompleted,
  )
  useEffect(() => {
    const { activeTour, completedTours, startTour } = useTourStore.getState()
    if (isDue && couldBegin && !activeTour && !completedTours.includes('ai-quality')) startTour('ai-quality')
  }, [isDue, couldBegin])
}
