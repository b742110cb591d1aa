import * as stylex from '@stylexjs/stylex'

/** For arrows that point along the line of reading. */
export const mirrorStyles = stylex.create({
  mirrored: { transform: { default: null, ':dir(rtl)': 'scaleX(-1)' } },
})
