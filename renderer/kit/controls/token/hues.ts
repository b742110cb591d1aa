import * as stylex from '@stylexjs/stylex'
import { color } from '../../tokens.stylex.ts'

/** Colours that mean nothing by themselves, for pages to tell kinds of things apart. */
export const hues = stylex.create({
  blue: { backgroundColor: color.backgroundBlue, color: color.textBlue },
  cyan: { backgroundColor: color.backgroundCyan, color: color.textCyan },
  green: { backgroundColor: color.backgroundGreen, color: color.textGreen },
  orange: { backgroundColor: color.backgroundOrange, color: color.textOrange },
  pink: { backgroundColor: color.backgroundPink, color: color.textPink },
  purple: { backgroundColor: color.backgroundPurple, color: color.textPurple },
  red: { backgroundColor: color.backgroundRed, color: color.textRed },
  teal: { backgroundColor: color.backgroundTeal, color: color.textTeal },
  yellow: { backgroundColor: color.backgroundYellow, color: color.textYellow },
})
