import * as stylex from '@stylexjs/stylex'

/** Marks the row of a switch: hovering and pressing the label shows on the track. */
export const switchScope = stylex.defineMarker()
