import * as stylex from '@stylexjs/stylex'
import type { KitStyles } from '../hooks/merge-props.ts'
import { focus, spacing } from '../tokens.stylex.ts'

// Written as longhands, which outrank shorthands: a caller's `outline: none` leaves the ring in place, and a
// caller who names one longhand changes exactly that.
const styles = stylex.create({
  focusVisible: {
    outlineColor: { default: null, ':focus-visible': focus.color },
    outlineOffset: { default: null, ':focus-visible': focus.offset },
    outlineStyle: { default: null, ':focus-visible': focus.style },
    outlineWidth: { default: null, ':focus-visible': focus.width },
  },
  focusWithin: {
    outlineColor: { default: null, ':has(:focus-visible)': focus.color },
    outlineOffset: { default: null, ':has(:focus-visible)': focus.offset },
    outlineStyle: { default: null, ':has(:focus-visible)': focus.style },
    outlineWidth: { default: null, ':has(:focus-visible)': focus.width },
  },
  suppressed: {
    outlineColor: 'transparent',
    outlineOffset: spacing[0],
    outlineStyle: 'none',
    outlineWidth: spacing[0],
  },
})

/** The ring, and its absence for a control that hides it while a menu it opened is showing. */
export const focusOutlineStyles = { focusVisible: styles.focusVisible, suppressed: styles.suppressed }

/** Composes like `stylex.props`, with the ring first, so that the given styles can change it. */
export function makeFocusOutlineProps(ring: KitStyles) {
  return (...own: KitStyles[]) => stylex.props(ring, ...own)
}

/** The ring for keyboard focus on the element itself, and for keyboard focus anywhere inside it. */
export const focusOutlineProps = {
  focusVisible: makeFocusOutlineProps(styles.focusVisible),
  focusWithin: makeFocusOutlineProps(styles.focusWithin),
}
