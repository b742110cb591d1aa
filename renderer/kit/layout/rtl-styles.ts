import * as stylex from '@stylexjs/stylex'

/** Centres an element on its inline start, which transforms do not know: they always count from the left. */
export const rtlStyles = stylex.create({
  centerInline: { transform: { default: 'translateX(-50%)', ':dir(rtl)': 'translateX(50%)' } },
  center: { transform: { default: 'translate(-50%, -50%)', ':dir(rtl)': 'translate(50%, -50%)' } },
})
