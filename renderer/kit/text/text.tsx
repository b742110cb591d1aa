/*
 * Renders a run of text as a `span` or the element given in `as`, with type, colour, size and
 * weight picked from the shared tables. Type and colour may be names the kit does not know:
 * `themeProps` receives them as given, while the kit's own styles fall back to `body` and
 * `primary`. Size and weight come after the type's styles and override them, and `xstyle` comes
 * last.
 */
import * as stylex from '@stylexjs/stylex'
import type { ElementType, HTMLAttributes, Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import {
  colorStyles,
  getLayoutStyles,
  sizeStyles,
  takeTextLayout,
  typeStyles,
  typeWeightStyles,
  weightStyles,
  type TextColor,
  type TextLayout,
  type TextWeight,
} from './text-styles.ts'
import { useTruncatedText, type Truncatable } from './truncated-text.tsx'

export type TextType = keyof typeof typeStyles
type TextSize = keyof typeof sizeStyles

/** A name that a theme may add to the kit's own, without losing completion for these. */
type OrTheme<Name extends string> = Name | (string & {})

interface TextProps
  extends
    StyledProps,
    TextLayout,
    Truncatable,
    Omit<HTMLAttributes<HTMLElement>, 'className' | 'style' | 'color'> {
  type?: OrTheme<TextType>
  size?: TextSize
  color?: OrTheme<TextColor>
  weight?: TextWeight
  as?: ElementType
  ref?: Ref<HTMLElement>
  /**
   * Meant for `as` set to `label`; the general HTML attributes do not include it.
   */
  htmlFor?: string
}

/** The colour a type has when the caller names none; the others are primary. */
const TYPE_COLORS: Partial<Record<TextType, TextColor>> = { supporting: 'secondary' }

/**
 * `Object.hasOwn` keeps inherited names such as `toString` from passing for a type.
 */
const isType = (type: string): type is TextType => Object.hasOwn(typeStyles, type)
const isColor = (color: string): color is TextColor => Object.hasOwn(colorStyles, color)

/** A run of text in one of the kit's type roles. */
export function Text(props: TextProps) {
  const { layout, others } = takeTextLayout(props)
  const {
    type = 'body',
    size,
    color,
    weight,
    hasTruncateTooltip,
    as: Element = 'span',
    xstyle,
    className,
    style,
    ref,
    children,
    ...attributes
  } = others
  const styledType = isType(type) ? type : 'body'
  // `supporting` without a colour becomes `secondary`. An unknown type such as `epigraph` is
  // looked up as `body`, which has no entry, and ends as `primary`.
  const resolvedColor = color ?? TYPE_COLORS[styledType] ?? 'primary'
  const truncated = useTruncatedText({ maxLines: layout.maxLines, hasTruncateTooltip }, ref, style)
  return (
    <>
      <Element
        ref={truncated.ref}
        {...mergeProps(
          themeProps('text', { type, size, color: resolvedColor }),
          stylex.props(
            colorStyles[isColor(resolvedColor) ? resolvedColor : 'primary'],
            typeStyles[styledType],
            size && sizeStyles[size],
            typeWeightStyles[styledType],
            weight && weightStyles[weight],
            getLayoutStyles(layout),
            xstyle,
          ),
          className,
          truncated.style,
        )}
        {...attributes}
      >
        {children}
      </Element>
      {truncated.tooltip}
    </>
  )
}
