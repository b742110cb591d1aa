import type { AppPreferences } from '../../../shared/preferences/index.ts'
import { useAppPreferencesStore } from '../../shell/index.ts'
import type { TourId } from './tour-store.ts'

const TOUR_COMPLETION_PREFERENCE: Partial<
  Record<TourId, 'featureTourCompleted' | 'aiQualityGuideCompleted'>
> = {
  feature: 'featureTourCompleted',
  'ai-quality': 'aiQualityGuideCompleted',
}

/** It doesn't come by itself again: not while the program runs, whether that could be saved or not, and not later. */
export async function persistTourCompletion(tourId: TourId): Promise<void> {
  const field = TOUR_COMPLETION_PREFERENCE[tourId]
  if (!field) return
  const done: Partial<AppPreferences> = { [field]: true }
  const { applyLocalPreferences, patch } = useAppPreferencesStore.getState()
  applyLocalPreferences(done)
  if (!(await patch(done))) await patch(done)
}
