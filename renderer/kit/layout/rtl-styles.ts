import * as stylex from '@stylexjs/stylex'

/** For transforms, which do not know the direction of the text: they always count from the left. */
export const rtlStyles = stylex.create({
  centerInline: { transform: { default: 'translateX(-50%)', ':dir(rtl)': 'translateX(50%)' } },
  center: { transform: { default: 'translate(-50%, -50%)', ':dir(rtl)': 'translate(50%, -50%)' } },
  /** An arrow along the line of reading. */
  mirrored: { transform: { default: null, ':dir(rtl)': 'scaleX(-1)' } },
})
