/*
 * Renders a padded `div` whose look is put together from layers of styles: the base, a variant, an
 * elevation, the box size, the container padding and last the caller's own. Variants and
 * elevations work mostly by setting custom properties that the base reads for its radius and
 * shadow. The padding comes from the container styles, which publish it as variables, and the
 * bordered variants then recompute it from those variables. The order in the `stylex.props` call
 * therefore matters, since a later style wins over an earlier one for the same property.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, layout, radius, shadow } from '../tokens.stylex.ts'
import { uniformContainer } from './container.ts'
import { getBoxSizeStyles, type BoxSize, type SpacingStep } from './spacing.ts'

/**
 * Taken from the style tables below, so a new entry there becomes an accepted value without a
 * change here.
 */
type CardVariant = keyof typeof variantStyles
type CardElevation = keyof typeof elevationStyles

export interface CardProps
  extends StyledProps, BoxSize, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  /** Absent, the theme's padding of cards. */
  padding?: SpacingStep
  /** One of the kit's looks, or a theme's own, which its rules paint. */
  variant?: CardVariant | (string & {})
  elevation?: CardElevation
  ref?: Ref<HTMLDivElement>
}

/**
 * The ring and the elevation are joined in one `box-shadow` list. An empty one is written as `0 0
 * transparent`, because `none` inside a list would make the whole declaration invalid. With a
 * padding of 16px and a border of 1px, `borderInset` pads 15px, and the content still starts 16px
 * from the outer edge.
 */
const styles = stylex.create({
  base: {
    '--_card-radius': radius.container,
    '--_card-ring': '0 0 transparent',
    boxSizing: 'border-box',
    minWidth: 0,
    borderRadius: 'var(--_card-radius)',
    backgroundColor: color.backgroundCard,
    color: color.textPrimary,
    boxShadow: 'var(--_card-ring), var(--_card-elevation)',
  },
  scrollable: { overflow: 'auto' },
  // The border takes its width out of the padding, so that content stands where it does without one.
  borderInset: {
    paddingInlineStart: `calc(var(--container-padding-inline-start) - ${layout.borderWidth})`,
    paddingInlineEnd: `calc(var(--container-padding-inline-end) - ${layout.borderWidth})`,
    paddingBlockStart: `calc(var(--container-padding-block-start) - ${layout.borderWidth})`,
    paddingBlockEnd: `calc(var(--container-padding-block-end) - ${layout.borderWidth})`,
  },
})

/**
 * A variant that gains a border here must also be named in the condition for `borderInset` in
 * `Card`, or its content moves inwards by the width of the border.
 */
const variantStyles = stylex.create({
  default: { borderWidth: layout.borderWidth, borderStyle: 'solid', borderColor: color.border },
  muted: { backgroundColor: color.backgroundMuted },
  transparent: { backgroundColor: 'transparent' },
  /** The frame of the assistant's input: a field border, and ink while something is dragged over it. */
  composer: {
    '--_card-radius': radius.chat,
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: { default: color.borderEmphasized, ':is([data-dragging-over])': color.accent },
    backgroundColor: color.backgroundSurface,
    backgroundImage: {
      default: 'none',
      ':is([data-dragging-over])': `linear-gradient(${color.accentMuted}, ${color.accentMuted})`,
    },
  },
})

const elevationStyles = stylex.create({
  none: { '--_card-elevation': '0 0 transparent' },
  low: { '--_card-elevation': shadow.low },
  med: { '--_card-elevation': shadow.med },
  high: { '--_card-elevation': shadow.high },
})

/**
 * Asks for own keys only, so that a name such as "toString" does not pass as a variant. A theme's
 * own variant fails this test and gets the base styles without a kit look.
 */
const isKitVariant = (variant: string): variant is CardVariant => Object.hasOwn(variantStyles, variant)

/** A surface for something that can be answered or opened. */
export function Card({
  padding,
  variant = 'default',
  elevation = 'none',
  width,
  height,
  maxWidth,
  minHeight,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: CardProps) {
  // With a set height the content can outgrow the card, so the card scrolls. Without one, or with
  // "auto", it grows with its content.
  const hasFixedHeight = height !== undefined && height !== 'auto'
  return (
    <div
      ref={ref}
      {...mergeProps(
        themeProps('card', { variant, elevation }),
        stylex.props(
          styles.base,
          isKitVariant(variant) && variantStyles[variant],
          elevationStyles[elevation],
          hasFixedHeight && styles.scrollable,
          getBoxSizeStyles({ width, height, maxWidth, minHeight }),
          uniformContainer('card', padding),
          (variant === 'default' || variant === 'composer') && styles.borderInset,
          xstyle,
        ),
        className,
        style,
      )}
      {...attributes}
    />
  )
}
