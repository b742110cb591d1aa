import * as stylex from '@stylexjs/stylex'
import { color, font, layout, radius, spacing, text } from '../../tokens.stylex.ts'

export const tokenStyles = stylex.create({
  base: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: spacing[1],
    boxSizing: 'border-box',
    minWidth: 0,
    maxWidth: '100%',
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderRadius: radius.inner,
    fontFamily: font.familyBody,
    fontSize: font.sizeSm,
    fontWeight: font.weightNormal,
    lineHeight: text.supportingLeading,
    textDecorationLine: 'none',
    whiteSpace: 'nowrap',
    cursor: 'default',
  },
  disabled: { color: color.textDisabled },
  label: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  control: {
    display: 'inline-flex',
    textDecorationLine: 'none',
    cursor: 'inherit',
  },
  remove: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
    width: spacing[4],
    height: spacing[4],
    marginInlineEnd: `calc(${spacing[1]} * -1)`,
    padding: spacing[0],
    borderStyle: 'none',
    borderRadius: radius.inner,
    backgroundColor: 'transparent',
    color: { default: color.iconSecondary, ':hover': color.iconPrimary, ':disabled': color.iconDisabled },
    cursor: 'default',
    outlineOffset: spacing[0],
  },
})

export const tokenSizes = stylex.create({
  sm: { height: spacing[5], paddingInline: spacing['1_5'] },
  md: { height: spacing[6], paddingInline: spacing[2] },
})

export const tokenColors = stylex.create({
  default: {
    borderColor: color.border,
    backgroundColor: color.backgroundSurface,
    color: color.textPrimary,
  },
  blue: { borderColor: 'transparent', backgroundColor: color.backgroundBlue, color: color.textBlue },
  cyan: { borderColor: 'transparent', backgroundColor: color.backgroundCyan, color: color.textCyan },
  green: { borderColor: 'transparent', backgroundColor: color.backgroundGreen, color: color.textGreen },
  orange: { borderColor: 'transparent', backgroundColor: color.backgroundOrange, color: color.textOrange },
  pink: { borderColor: 'transparent', backgroundColor: color.backgroundPink, color: color.textPink },
  purple: { borderColor: 'transparent', backgroundColor: color.backgroundPurple, color: color.textPurple },
  red: { borderColor: 'transparent', backgroundColor: color.backgroundRed, color: color.textRed },
  teal: { borderColor: 'transparent', backgroundColor: color.backgroundTeal, color: color.textTeal },
  yellow: { borderColor: 'transparent', backgroundColor: color.backgroundYellow, color: color.textYellow },
})
