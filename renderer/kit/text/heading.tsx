/*
 * Renders a section title as `h1` to `h6`, styled from the tables that `Text` uses as well. The
 * props are parted twice: first into layout and others, then the others into what picks the styles
 * and what goes straight to the element. `useTruncatedText` takes the ref and style, and hands
 * back those to use along with a tooltip that is rendered after the element.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import {
  colorStyles,
  getLayoutStyles,
  levelStyles,
  takeTextLayout,
  typeStyles,
  typeWeightStyles,
  weightStyles,
  type HeadingLevel,
  type TextColor,
  type TextLayout,
  type TextWeight,
} from './text-styles.ts'
import { useTruncatedText, type Truncatable } from './truncated-text.tsx'

type HeadingType = 'display-1' | 'display-2' | 'display-3'

interface HeadingProps
  extends
    StyledProps,
    Omit<TextLayout, 'hasTabularNumbers'>,
    Truncatable,
    Omit<HTMLAttributes<HTMLHeadingElement>, 'className' | 'style' | 'color'> {
  level: HeadingLevel
  /** A look other than the level's: one of the display types, or a type of the theme. */
  type?: HeadingType | (string & {})
  /**
   * Stands after a display type's own weight in the style list, and so wins over it.
   */
  weight?: TextWeight
  /** The level for assistive technology, where the page's order differs from its look. */
  accessibilityLevel?: number
  color?: TextColor
  ref?: Ref<HTMLHeadingElement>
}

/**
 * Any other type has no display styles here: the level's look stands, and the name goes to
 * `themeProps` alone.
 */
const isHeadingType = (type: string | undefined): type is HeadingType =>
  type === 'display-1' || type === 'display-2' || type === 'display-3'

/** A section's title. */
export function Heading(props: HeadingProps) {
  const { layout, others } = takeTextLayout(props)
  const {
    level,
    type,
    weight,
    accessibilityLevel = level,
    color = 'primary',
    hasTruncateTooltip,
    xstyle,
    className,
    style,
    ref,
    children,
    ...attributes
  } = others
  // Level 2 gives the tag `h2`; `as const` keeps the literal type, which JSX needs to know the
  // element.
  const Element = `h${level}` as const
  const truncated = useTruncatedText({ maxLines: layout.maxLines, hasTruncateTooltip }, ref, style)
  // `attributes` are spread last, so an `aria-level` among them replaces the computed one.
  return (
    <>
      <Element
        ref={truncated.ref}
        {...mergeProps(
          themeProps('heading', { level, color, type, weight }),
          stylex.props(
            colorStyles[color],
            isHeadingType(type) ? typeStyles[type] : levelStyles[level],
            isHeadingType(type) && typeWeightStyles[type],
            weight && weightStyles[weight],
            getLayoutStyles({ ...layout, display: layout.display ?? 'block' }),
            xstyle,
          ),
          className,
          truncated.style,
        )}
        aria-level={accessibilityLevel === level ? undefined : accessibilityLevel}
        {...attributes}
      >
        {children}
      </Element>
      {truncated.tooltip}
    </>
  )
}
