/*
 * Holds the styles from which a token is put together: the base, one size, one colour and, where
 * it applies, the disabled look. Later styles win in StyleX, so the order in which the token lists
 * them matters.
 */
import * as stylex from '@stylexjs/stylex'
import { color, font, layout, radius, spacing, text } from '../../tokens.stylex.ts'
import { hues } from './hues.ts'

/**
 * The base has a border for each colour, though a transparent one, so a hue and the bordered
 * default take the same room. `disabled` sets only the text colour and must come after the token's
 * colour to show.
 */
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
    borderColor: 'transparent',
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

const plain = stylex.create({
  default: {
    borderColor: color.border,
    backgroundColor: color.backgroundSurface,
    color: color.textPrimary,
  },
})

/**
 * Hues set no border colour and keep the transparent one of the base; only `default` shows a line.
 */
export const tokenColors = { ...plain, ...hues }
