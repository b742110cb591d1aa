/*
 * Draws a padded region as two nested boxes. Size, `xstyle` and the remaining attributes go to the
 * outer box, while padding, variant and dividers go to the inner one. A given `padding` is also
 * published as an inherited custom property for what lies inside.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, layout, radius } from '../tokens.stylex.ts'
import { overrideEdges, uniformContainer, type EdgePaddings } from './container.ts'
import { getBoxSizeStyles, spacingVar, type BoxSize, type SpacingStep } from './spacing.ts'

type SectionVariant = keyof typeof variantStyles

export interface SectionProps
  extends StyledProps, BoxSize, EdgePaddings, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  /** Absent, the padding of the section around it, else the theme's. */
  padding?: SpacingStep
  /**
   * Any string is accepted, and `string & {}` keeps the known names in editor suggestions. A name
   * that is not in `variantStyles` still reaches `themeProps` but gets no styles here.
   */
  variant?: SectionVariant | (string & {})
  dividers?: readonly (keyof typeof dividerStyles)[]
  ref?: Ref<HTMLDivElement>
}

/**
 * The inner box fills the outer one only where that has a definite height; otherwise `100%` acts
 * as `auto`. With `border-box` the padding and dividers count within that height.
 */
const styles = stylex.create({
  outer: { boxSizing: 'border-box', minWidth: 0 },
  inner: { boxSizing: 'border-box', height: '100%', color: color.textPrimary },
  // Set only when `padding` is given, so a section without one lets the value from further out
  // pass through. Overrides of single edges are not part of it.
  propagated: (padding: string) => ({ '--_section-padding-propagated': padding }),
})

const variantStyles = stylex.create({
  section: {},
  surface: { backgroundColor: color.backgroundSurface },
  muted: { borderRadius: radius.container, backgroundColor: color.backgroundMuted },
})

/**
 * The edges are logical: `start` is on the left in left-to-right text and on the right in
 * right-to-left text.
 */
const dividerStyles = stylex.create({
  top: {
    borderBlockStartWidth: layout.borderWidth,
    borderBlockStartStyle: 'solid',
    borderBlockStartColor: color.border,
  },
  bottom: {
    borderBlockEndWidth: layout.borderWidth,
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.border,
  },
  start: {
    borderInlineStartWidth: layout.borderWidth,
    borderInlineStartStyle: 'solid',
    borderInlineStartColor: color.border,
  },
  end: {
    borderInlineEndWidth: layout.borderWidth,
    borderInlineEndStyle: 'solid',
    borderInlineEndColor: color.border,
  },
})

/**
 * `Object.hasOwn` rather than `in`, so that an inherited name such as "toString" does not pass for
 * a variant.
 */
const isKitVariant = (variant: string): variant is SectionVariant => Object.hasOwn(variantStyles, variant)

/** A part of a surface with padding of its own. The caller styles the outer box; themes reach the padded one. */
export function Section({
  padding,
  paddingInline,
  paddingBlock,
  paddingInlineStart,
  paddingInlineEnd,
  paddingBlockStart,
  paddingBlockEnd,
  variant = 'section',
  dividers = [],
  width,
  height,
  maxWidth,
  minHeight,
  xstyle,
  className,
  style,
  ref,
  children,
  ...attributes
}: SectionProps) {
  // Within the inner box `overrideEdges` follows `uniformContainer`, so that a single edge can
  // depart from the uniform padding. Variant and dividers come last.
  return (
    <div
      ref={ref}
      {...mergeProps(
        stylex.props(styles.outer, getBoxSizeStyles({ width, height, maxWidth, minHeight }), xstyle),
        className,
        style,
      )}
      {...attributes}
    >
      <div
        {...mergeProps(
          themeProps('section', { variant }),
          stylex.props(
            styles.inner,
            uniformContainer('section', padding),
            padding !== undefined && styles.propagated(spacingVar(padding)),
            overrideEdges({
              paddingInline,
              paddingBlock,
              paddingInlineStart,
              paddingInlineEnd,
              paddingBlockStart,
              paddingBlockEnd,
            }),
            isKitVariant(variant) && variantStyles[variant],
            dividers.map((edge) => dividerStyles[edge]),
          ),
        )}
      >
        {children}
      </div>
    </div>
  )
}
