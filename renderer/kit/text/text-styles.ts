/*
 * Holds the style tables for text and the two functions through which `Text` and `Heading` apply
 * layout. A component first calls `takeTextLayout` to split its props, then gives the layout to
 * `getLayoutStyles` and puts the resulting list into its own `stylex.props` call. In such a list a
 * later entry wins over an earlier one that sets the same property, so the order in which the
 * components name the tables decides what overrides what.
 */
import * as stylex from '@stylexjs/stylex'
import { color, font, text } from '../tokens.stylex.ts'

export type TextColor = 'primary' | 'secondary' | 'disabled' | 'placeholder' | 'accent' | 'inherit'
export type TextWeight = 'normal' | 'medium' | 'semibold' | 'bold'
export type HeadingLevel = 1 | 2 | 3 | 4 | 5 | 6

/**
 * `Text` looks a colour up among these keys at run time, and takes a name that is not here for a
 * theme's own. `placeholder` shares its token with `secondary`.
 */
export const colorStyles = stylex.create({
  primary: { color: color.textPrimary },
  secondary: { color: color.textSecondary },
  disabled: { color: color.textDisabled },
  placeholder: { color: color.textSecondary },
  accent: { color: color.textAccent },
  inherit: { color: 'inherit' },
})

/**
 * The keys make up `TextType` in `text.tsx`. A new one needs its counterpart in
 * `typeWeightStyles`, which is indexed by the same name.
 */
export const typeStyles = stylex.create({
  body: { fontFamily: font.familyBody, fontSize: text.bodySize, lineHeight: text.bodyLeading },
  large: { fontFamily: font.familyBody, fontSize: text.largeSize, lineHeight: text.largeLeading },
  label: { fontFamily: font.familyBody, fontSize: text.labelSize, lineHeight: text.labelLeading },
  code: { fontFamily: font.familyCode, fontSize: text.codeSize, lineHeight: text.codeLeading },
  supporting: {
    fontFamily: font.familyBody,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
  },
  'display-1': {
    fontFamily: font.familyHeading,
    fontSize: text.display1Size,
    lineHeight: text.display1Leading,
  },
  'display-2': {
    fontFamily: font.familyHeading,
    fontSize: text.display2Size,
    lineHeight: text.display2Leading,
  },
  'display-3': {
    fontFamily: font.familyHeading,
    fontSize: text.display3Size,
    lineHeight: text.display3Leading,
  },
})

/**
 * Applied before `weightStyles`, so that a weight named by the caller replaces the type's.
 */
export const typeWeightStyles = stylex.create({
  body: { fontWeight: text.bodyWeight },
  large: { fontWeight: text.largeWeight },
  label: { fontWeight: text.labelWeight },
  code: { fontWeight: text.codeWeight },
  supporting: { fontWeight: text.supportingWeight },
  'display-1': { fontWeight: text.display1Weight },
  'display-2': { fontWeight: text.display2Weight },
  'display-3': { fontWeight: text.display3Weight },
})

/**
 * No level sets a weight here; from these tables a heading gets one only through a display type or
 * its `weight`.
 */
export const levelStyles = stylex.create({
  1: { fontFamily: font.familyHeading, fontSize: text.heading1Size, lineHeight: text.heading1Leading },
  2: { fontFamily: font.familyHeading, fontSize: text.heading2Size, lineHeight: text.heading2Leading },
  3: { fontFamily: font.familyHeading, fontSize: text.heading3Size, lineHeight: text.heading3Leading },
  4: { fontFamily: font.familyHeading, fontSize: text.heading4Size, lineHeight: text.heading4Leading },
  5: { fontFamily: font.familyHeading, fontSize: text.heading5Size, lineHeight: text.heading5Leading },
  6: { fontFamily: font.familyHeading, fontSize: text.heading6Size, lineHeight: text.heading6Leading },
})

/**
 * Sets the font size alone: next to a type, the line height remains the type's.
 */
export const sizeStyles = stylex.create({
  '4xs': { fontSize: font.size4xs },
  '3xs': { fontSize: font.size3xs },
  '2xs': { fontSize: font.size2xs },
  xs: { fontSize: font.sizeXs },
  sm: { fontSize: font.sizeSm },
  base: { fontSize: font.sizeBase },
  lg: { fontSize: font.sizeLg },
  xl: { fontSize: font.sizeXl },
  '2xl': { fontSize: font.size2xl },
  '3xl': { fontSize: font.size3xl },
  '4xl': { fontSize: font.size4xl },
  '5xl': { fontSize: font.size5xl },
})

export const weightStyles = stylex.create({
  normal: { fontWeight: font.weightNormal },
  medium: { fontWeight: font.weightMedium },
  semibold: { fontWeight: font.weightSemibold },
  bold: { fontWeight: font.weightBold },
})

const displayStyles = stylex.create({
  inline: { display: 'inline' },
  block: { display: 'block' },
})

/**
 * One line is cut by `nowrap` and the ellipsis. `lines` only prepares the box: the number comes as
 * an inline `WebkitLineClamp` from `useTruncatedText`, and without it all lines show.
 */
const clampStyles = stylex.create({
  oneLine: { display: 'block', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  lines: { display: '-webkit-box', overflow: 'hidden', WebkitBoxOrient: 'vertical' },
})

const breakStyles = stylex.create({
  normal: { wordBreak: 'normal' },
  'break-all': { wordBreak: 'break-all' },
  'break-word': { wordBreak: 'break-word' },
  'keep-all': { wordBreak: 'keep-all' },
})

const wrapStyles = stylex.create({
  wrap: { textWrap: 'wrap' },
  nowrap: { textWrap: 'nowrap' },
  balance: { textWrap: 'balance' },
  pretty: { textWrap: 'pretty' },
})

/**
 * `start` sets nothing, so text inside a centred parent stays centred.
 */
const justifyStyles = stylex.create({
  start: {},
  center: { textAlign: 'center' },
  end: { textAlign: 'end' },
})

const detailStyles = stylex.create({
  capsize: { textBoxTrim: 'trim-both', textBoxEdge: 'cap alphabetic' },
  strikethrough: { textDecorationLine: 'line-through' },
  tabular: { fontVariantNumeric: 'tabular-nums' },
})

/** How a run of text is laid out, whether it is a `Text` or a `Heading`. */
export interface TextLayout {
  /**
   * Has no effect once `maxLines` is above 0, as the clamp brings its own display; `hasCapsize`
   * turns `inline` into `block`.
   */
  display?: 'inline' | 'block'
  /** 0 shows everything; 1 ends the line with an ellipsis; more allows that many lines. */
  maxLines?: number
  /**
   * Applied only while `maxLines` is above 0.
   */
  wordBreak?: keyof typeof breakStyles
  textWrap?: keyof typeof wrapStyles
  justify?: keyof typeof justifyStyles
  /** Trims the line box to the letters themselves, so that spacing is measured from them. */
  hasCapsize?: boolean
  hasStrikethrough?: boolean
  hasTabularNumbers?: boolean
}

/** Parts a component's properties into how its text is laid out, and all others. */
export function takeTextLayout<Props extends TextLayout>({
  display,
  maxLines,
  wordBreak,
  textWrap,
  justify,
  hasCapsize,
  hasStrikethrough,
  hasTabularNumbers,
  ...others
}: Props) {
  // A property that the caller left out stands here as undefined, which still lets the defaults of
  // `getLayoutStyles` take hold.
  const layout: TextLayout = {
    display,
    maxLines,
    wordBreak,
    textWrap,
    justify,
    hasCapsize,
    hasStrikethrough,
    hasTabularNumbers,
  }
  // `others` no longer contains the layout properties, so a component can spread its remainder on
  // an element without them turning up as attributes.
  return { layout, others }
}

/**
 * Without a `wordBreak`, `maxLines` 1 gives the one-line clamp with `break-all`, 3 gives the box
 * for several lines with `break-word`, and 0 gives the plain display and no word-break rule. The
 * default of `wordBreak` reads `maxLines`, which must therefore be destructured before it.
 */
export function getLayoutStyles({
  display = 'inline',
  maxLines = 0,
  wordBreak = maxLines === 1 ? 'break-all' : 'break-word',
  textWrap,
  justify = 'start',
  hasCapsize = false,
  hasStrikethrough = false,
  hasTabularNumbers = false,
}: TextLayout) {
  const box = maxLines === 1 ? clampStyles.oneLine : maxLines > 1 ? clampStyles.lines : undefined
  // Entries that come out false or undefined are skipped by `stylex.props`, so each condition can
  // stand in the list as it is.
  return [
    box ?? displayStyles[hasCapsize ? 'block' : display],
    maxLines > 0 && breakStyles[wordBreak],
    textWrap && wrapStyles[textWrap],
    justifyStyles[justify],
    hasCapsize && detailStyles.capsize,
    hasStrikethrough && detailStyles.strikethrough,
    hasTabularNumbers && detailStyles.tabular,
  ]
}
