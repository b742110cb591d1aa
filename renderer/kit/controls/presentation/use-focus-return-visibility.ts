import { useCallback, useState } from 'react'
import { getInteractionModality, useInteractionModalityTracking } from '../../interaction/modality.ts'

/**
 * Hides the focus ring of a trigger that gets focus back because a pointer closed its menu: the author did not
 * ask where the keyboard is. The ring returns as soon as the keyboard does.
 */
export function useFocusReturnVisibility() {
  useInteractionModalityTracking()
  const [isFocusRingSuppressed, setSuppressed] = useState(false)
  return {
    isFocusRingSuppressed,
    /** Call it right before focus goes back to the trigger. */
    prepareFocusReturn: useCallback(() => setSuppressed(getInteractionModality() === 'pointer'), []),
    resetFocusReturn: useCallback(() => setSuppressed(false), []),
    onFocusReturnTargetFocus: useCallback(() => {
      if (getInteractionModality() === 'keyboard') setSuppressed(false)
    }, []),
  }
}
