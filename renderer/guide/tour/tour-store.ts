/*
 * Holds the one active tour and those already ended, for the components that start, show and end
 * them.
 */
import { create } from 'zustand'

export type TourId = 'feature' | 'ai-quality' | 'assets' | 'skills'

interface Tours {
  activeTour: TourId | null
  /** Since the program has started. */
  completedTours: readonly TourId[]
  startTour: (id: TourId) => void
  endTour: () => void
}

/** Which tour leads the author now. */
export const useTourStore = create<Tours>()((set) => ({
  activeTour: null,
  completedTours: [],
  startTour: (activeTour) => set({ activeTour }),
  // The Set keeps a repeated tour from being listed twice. Without an active tour the list stays
  // as it is.
  endTour: () =>
    set(({ activeTour, completedTours }) => ({
      activeTour: null,
      completedTours: activeTour ? [...new Set([...completedTours, activeTour])] : completedTours,
    })),
}))
