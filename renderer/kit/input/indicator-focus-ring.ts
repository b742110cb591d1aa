import { useMemo, type FocusEvent, type RefObject } from 'react'

/** The kit's focus ring as inline declarations, for an indicator that does not take focus itself. */
export const FOCUS_OUTLINE_PARTS = {
  outlineColor: 'var(--focus-outline-color)',
  outlineOffset: 'var(--focus-outline-offset)',
  outlineStyle: 'var(--focus-outline-style)',
  outlineWidth: 'var(--focus-outline-width)',
} as const

export const FOCUS_OUTLINE_PARTS_NONE = {
  outlineColor: '',
  outlineOffset: '',
  outlineStyle: '',
  outlineWidth: '',
} as const

/** Shows on the drawn indicator that the keyboard has reached the hidden input behind it. */
export function useIndicatorFocusRing(containerRef: RefObject<HTMLElement | null>, isDisabled = false) {
  return useMemo(() => {
    const paint = (ring: typeof FOCUS_OUTLINE_PARTS | typeof FOCUS_OUTLINE_PARTS_NONE) => {
      const indicator = containerRef.current?.firstElementChild
      if (indicator instanceof HTMLElement) Object.assign(indicator.style, ring)
    }
    return {
      focusProps: {
        onFocus: (event: FocusEvent<HTMLElement>) => {
          if (!isDisabled && event.target.matches(':focus-visible')) paint(FOCUS_OUTLINE_PARTS)
        },
        onBlur: () => paint(FOCUS_OUTLINE_PARTS_NONE),
      },
    }
  }, [containerRef, isDisabled])
}
