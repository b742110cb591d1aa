import * as stylex from '@stylexjs/stylex'

/** Marks a tab that answers the pointer, for the fill drawn inside it. */
export const tabScope = stylex.defineMarker()
