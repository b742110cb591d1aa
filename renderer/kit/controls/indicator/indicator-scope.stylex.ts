import * as stylex from '@stylexjs/stylex'

/** Put on a row by `xstyle`, it lets hover and press anywhere on the row reach the indicator inside. */
export const indicatorScope = stylex.defineMarker()
