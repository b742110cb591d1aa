import { useMediaQuery } from '../../theme/root/media-query.ts'

/** Where a menu or a list of options appears: beside its trigger, or as a sheet at the bottom of the window. */
export type ListPresentation = 'popover' | 'bottom-sheet'

/** Narrower than any window of the application; only a page shown elsewhere gets here. */
const HAND_SIZED = '(width < 640px)'

/** The surface for a list that would like to be a sheet: it becomes one only where there is no room beside
 * anything. */
export function useAdaptivePresentation(requested: ListPresentation = 'popover'): ListPresentation {
  const isHandSized = useMediaQuery(HAND_SIZED)
  return requested === 'bottom-sheet' && isHandSized ? 'bottom-sheet' : 'popover'
}
