/*
 * Draws whichever guide the tour store names as active, and pairs each view's import with the
 * loading of the assistant texts.
 */
import { lateView, loadAssistantTexts } from '../shell/index.ts'
import { useTourStore } from './tour/tour-store.ts'

const RunningTour = lateView(async () => {
  const [{ RunningTour: View }] = await Promise.all([import('./tour/running-tour.tsx'), loadAssistantTexts()])
  return View
})
export const AiQualityGuide = lateView(async () => {
  const [{ AiQualityGuide: View }] = await Promise.all([
    import('./quality/ai-quality-guide.tsx'),
    loadAssistantTexts(),
  ])
  return View
})

/** The tour that the author has started, over whatever page they are on. */
export function Tours() {
  const tourId = useTourStore(({ activeTour }) => activeTour)
  if (!tourId) return null
  // Keyed by its id, the view is rebuilt when another tour starts, with no state left over.
  return tourId === 'ai-quality' ? <AiQualityGuide /> : <RunningTour key={tourId} tourId={tourId} />
}
