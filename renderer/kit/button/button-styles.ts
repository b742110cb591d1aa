/*
 * Holds the style tables that the button component layers into one look. It applies them in a
 * fixed order: the base, the size, the icon-only width, the held fill, the variant, then the
 * disabled looks. StyleX lets the later style win property by property, conditions included, so
 * the split between these tables depends on that order. A property added to an earlier table has
 * no effect where a later one sets it too.
 */
import * as stylex from '@stylexjs/stylex'
import { color, duration, font, layout, radius, size, spacing, text } from '../tokens.stylex.ts'

/**
 * The held fill is applied before the variant, so a variant with its own background, such as
 * navigation, replaces it. The disabled colour comes after both and also removes their hover
 * colours, because the whole property is replaced. The label may shrink below its text's width,
 * which lets the ellipsis appear; textLabel makes the overflow visible again for text that wraps.
 */
export const buttonStyles = stylex.create({
  base: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing['1_5'],
    flexShrink: 0,
    boxSizing: 'border-box',
    minWidth: 0,
    maxWidth: '100%',
    margin: spacing[0],
    borderStyle: 'none',
    borderRadius: radius.element,
    backgroundColor: 'transparent',
    color: color.textPrimary,
    fontFamily: 'inherit',
    fontWeight: font.weightMedium,
    lineHeight: text.bodyLeading,
    letterSpacing: 'inherit',
    textDecorationLine: 'none',
    whiteSpace: 'nowrap',
    cursor: 'default',
    userSelect: 'none',
    transitionProperty: 'background-color, color',
    transitionDuration: { default: duration.fast, '@media (prefers-reduced-motion: reduce)': '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  label: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' },
  rowLabel: { flexGrow: 1, textAlign: 'start' },
  textLabel: { flexGrow: 1, overflow: 'visible', textAlign: 'start' },
  icon: { display: 'inline-flex', flexShrink: 0 },
  rowIcon: { color: color.iconSecondary },
  currentIcon: { color: color.iconAccent },
  plainIcon: {
    width: spacing[5],
    color: { default: color.iconSecondary, ':hover': color.iconPrimary },
  },
  /** Opened, pressed or current: the fill stays while it is so. */
  held: {
    backgroundColor: {
      default: 'transparent',
      ':is([aria-pressed="true"], [aria-expanded="true"])': color.neutral,
    },
  },
  disabled: { color: color.textDisabled },
  disabledFill: { backgroundColor: color.neutral },
})

/**
 * Variants come later and may undo parts of this. A link, a disclosure or a plain icon sets its
 * height to auto and its padding to zero, so of the size only the font size remains, while a
 * navigation row keeps the height too.
 */
export const sizeStyles = stylex.create({
  sm: {
    height: size.elementSm,
    paddingInline: `calc(${spacing[2]} + ${spacing['0_5']})`,
    fontSize: font.sizeSm,
  },
  md: { height: size.elementMd, paddingInline: spacing[3], fontSize: text.bodySize },
  lg: { height: size.elementLg, paddingInline: spacing[5], fontSize: text.bodySize },
})

/**
 * The width equals the height of the same size, which makes a square, and the padding must go or
 * it would eat into the room for the icon.
 */
export const iconOnlyStyles = stylex.create({
  sm: { width: size.elementSm, paddingInline: spacing[0] },
  md: { width: size.elementMd, paddingInline: spacing[0] },
  lg: { width: size.elementLg, paddingInline: spacing[0] },
})

/**
 * The keys are the variant names that the button accepts. A new key also needs a decision in
 * button.tsx: unless listed there as filled or bare, it gets the held fill and the surface
 * overlay.
 */
export const variantStyles = stylex.create({
  primary: { backgroundColor: color.accent, color: color.onAccent },
  secondary: { backgroundColor: color.neutral },
  ghost: {
    color: {
      default: color.textSecondary,
      ':is([aria-pressed="true"], [aria-expanded="true"])': color.textPrimary,
    },
  },
  destructive: { backgroundColor: color.error, color: color.onError, outlineColor: color.error },
  'danger-muted': { color: color.textError, outlineColor: color.error },
  link: {
    height: 'auto',
    paddingInline: spacing[0],
    color: color.textAccent,
    textDecorationLine: 'underline',
    textDecorationThickness: {
      default: layout.borderWidth,
      ':hover': `calc(${layout.borderWidth} * 2)`,
    },
    textUnderlineOffset: `calc(${spacing['0_5']} + ${layout.borderWidth})`,
  },
  // A row of a rail. The current one takes the colour of the sheet and stays open towards it, as an index tab.
  navigation: {
    display: 'flex',
    justifyContent: 'flex-start',
    gap: spacing[2],
    width: '100%',
    paddingInline: spacing[2],
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: {
      default: 'transparent',
      ':is([aria-current]:not([aria-current="false"]))': color.border,
    },
    borderInlineEndWidth: spacing[0],
    borderStartEndRadius: radius.none,
    borderEndEndRadius: radius.none,
    backgroundColor: {
      default: 'transparent',
      ':is([aria-current]:not([aria-current="false"]))': color.backgroundSurface,
    },
    fontWeight: {
      default: font.weightNormal,
      ':is([aria-current]:not([aria-current="false"]))': font.weightMedium,
    },
    outlineOffset: `calc(${spacing['0_5']} * -1)`,
  },
  // Text that opens something below it: no box, so it lines up with the words around it.
  disclosure: {
    display: 'flex',
    justifyContent: 'flex-start',
    width: '100%',
    height: 'auto',
    minHeight: spacing[5],
    paddingInline: spacing[0],
    color: { default: color.textSecondary, ':hover': color.textPrimary },
    fontWeight: font.weightNormal,
    textAlign: 'start',
    whiteSpace: 'normal',
  },
  // An icon inside a line of text or a field, or a name with its picture, without a box of its own.
  'icon-plain': {
    height: 'auto',
    minHeight: spacing[5],
    paddingInline: spacing[0],
    color: { default: color.textSecondary, ':hover': color.textPrimary },
  },
})
