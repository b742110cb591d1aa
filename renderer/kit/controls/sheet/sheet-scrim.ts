import * as stylex from '@stylexjs/stylex'
import { duration, layout } from '../../tokens.stylex.ts'

const STILL = '@media (prefers-reduced-motion: reduce)'
const appear = stylex.keyframes({ from: { opacity: 0 } })

/** What lies over the page behind a sheet. It is as strong as `--_sheet-scrim-opacity` of the dialog says. */
export const sheetScrim = stylex.create({
  backdrop: {
    '--_sheet-scrim-opacity': 'initial',
    '::backdrop': {
      backgroundColor: layout.overlayScrim,
      opacity: 'var(--_sheet-scrim-opacity, 1)',
      animationName: { default: appear, [STILL]: 'none' },
      animationDuration: duration.medium,
      transitionProperty: 'opacity',
      transitionDuration: { default: duration.fast, [STILL]: '0s' },
    },
  },
})
