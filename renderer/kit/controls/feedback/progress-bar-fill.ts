import * as stylex from '@stylexjs/stylex'
import { color } from '../../tokens.stylex.ts'

export type ProgressBarVariant = 'accent' | 'neutral' | 'success' | 'warning' | 'error'
/** A disabled bar keeps its variant, but its fill and marks have this one. */
export type ProgressBarFill = ProgressBarVariant | 'disabled'

export const fillStyles = stylex.create({
  accent: { backgroundColor: color.accent },
  neutral: { backgroundColor: color.iconSecondary },
  success: { backgroundColor: color.success },
  warning: { backgroundColor: color.warning },
  error: { backgroundColor: color.error },
  disabled: { backgroundColor: color.iconDisabled },
})

/** For the marks that the fill has reached. */
export const markOnFillStyles = stylex.create({
  accent: { backgroundColor: color.onAccent },
  neutral: { backgroundColor: color.backgroundSurface },
  success: { backgroundColor: color.onSuccess },
  warning: { backgroundColor: color.onWarning },
  error: { backgroundColor: color.onError },
  disabled: { backgroundColor: color.backgroundSurface },
})
