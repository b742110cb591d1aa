/*
 * Lays out children with flexbox and lets callers align them either by screen axis or by
 * direction. Both kinds of prop are first reduced to one horizontal and one vertical value, which
 * then become the main and cross axis of the chosen direction. Spacing steps turn into theme
 * variables, and sizes are written as inline styles.
 */
import * as stylex from '@stylexjs/stylex'
import type { ElementType, HTMLAttributes, Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { getBoxSize, spacingVar, type BoxSize, type SpacingStep } from './spacing.ts'

type StackAlignment = 'start' | 'center' | 'end' | 'stretch' | 'baseline' | 'between' | 'around' | 'evenly'

interface StackProps extends StyledProps, BoxSize, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  direction?: 'vertical' | 'horizontal'
  /** Alignment on the horizontal and the vertical axis, whatever the direction. */
  hAlign?: StackAlignment
  vAlign?: StackAlignment
  /** Alignment along the direction, and across it. */
  justify?: StackAlignment
  align?: StackAlignment
  gap?: SpacingStep
  /**
   * Each narrower prop defaults to the wider one. With `padding` 4, `paddingInline` 2 and
   * `paddingInlineEnd` 0, the start edge gets 2, the end edge 0 and both block edges 4. An edge
   * left undefined gets no declaration, whereas 0 does.
   */
  padding?: SpacingStep
  paddingInline?: SpacingStep
  paddingBlock?: SpacingStep
  paddingInlineStart?: SpacingStep
  paddingInlineEnd?: SpacingStep
  paddingBlockStart?: SpacingStep
  paddingBlockEnd?: SpacingStep
  isScrollable?: boolean
  wrap?: 'wrap' | 'nowrap' | 'wrap-reverse'
  as?: ElementType
  ref?: Ref<HTMLElement>
}

/**
 * The direction names are looked up by the `direction` prop, so they must match its values. In
 * `scrollable` the zero minimums let the stack shrink below its content inside another flex box;
 * without them it would grow instead of scrolling.
 */
const styles = stylex.create({
  horizontal: { display: 'flex', flexDirection: 'row' },
  vertical: { display: 'flex', flexDirection: 'column' },
  scrollable: { minHeight: 0, minWidth: 0, overflow: 'auto' },
  gap: (gap: string) => ({ gap }),
  inlineStart: (paddingInlineStart: string) => ({ paddingInlineStart }),
  inlineEnd: (paddingInlineEnd: string) => ({ paddingInlineEnd }),
  blockStart: (paddingBlockStart: string) => ({ paddingBlockStart }),
  blockEnd: (paddingBlockEnd: string) => ({ paddingBlockEnd }),
})

/**
 * The empty entries add no `alignItems`, which leaves the flexbox default of stretching.
 */
const crossStyles = stylex.create({
  start: { alignItems: 'flex-start' },
  center: { alignItems: 'center' },
  end: { alignItems: 'flex-end' },
  stretch: { alignItems: 'stretch' },
  baseline: { alignItems: 'baseline' },
  // Sharing out space has a meaning along the direction only.
  between: {},
  around: {},
  evenly: {},
})

/**
 * `baseline` has no effect along the direction, so the children stay packed at the start.
 */
const mainStyles = stylex.create({
  start: { justifyContent: 'flex-start' },
  center: { justifyContent: 'center' },
  end: { justifyContent: 'flex-end' },
  stretch: { justifyContent: 'stretch' },
  baseline: {},
  between: { justifyContent: 'space-between' },
  around: { justifyContent: 'space-around' },
  evenly: { justifyContent: 'space-evenly' },
})

const wrapStyles = stylex.create({
  wrap: { flexWrap: 'wrap' },
  nowrap: { flexWrap: 'nowrap' },
  'wrap-reverse': { flexWrap: 'wrap-reverse' },
})

/** Children in a row or a column. */
export function Stack({
  direction = 'vertical',
  hAlign,
  vAlign,
  justify,
  align,
  gap,
  padding,
  paddingInline = padding,
  paddingBlock = padding,
  paddingInlineStart = paddingInline,
  paddingInlineEnd = paddingInline,
  paddingBlockStart = paddingBlock,
  paddingBlockEnd = paddingBlock,
  isScrollable = false,
  width,
  height,
  maxWidth,
  minHeight,
  wrap,
  as: Element = 'div',
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: StackProps) {
  const isRow = direction === 'horizontal'
  // `hAlign` and `vAlign` win over `justify` and `align`. In a row with `justify` "between" and
  // `vAlign` "center", horizontal is "between" and vertical "center", so main is "between" and
  // cross "center". In a column `justify` feeds the vertical axis instead, which is again the main
  // one.
  const horizontal = hAlign ?? (isRow ? justify : align)
  const vertical = vAlign ?? (isRow ? align : justify)
  const [main, cross] = isRow ? [horizontal, vertical] : [vertical, horizontal]
  // The sizes are spread after `style`, so `width` 200 beats a `style.width` of 100. An absent
  // size adds no key, and the value in `style` then stands.
  return (
    <Element
      ref={ref}
      {...mergeProps(
        themeProps('stack', { direction, gap, wrap }),
        stylex.props(
          styles[direction],
          cross && crossStyles[cross],
          main && mainStyles[main],
          gap !== undefined && styles.gap(spacingVar(gap)),
          wrap && wrapStyles[wrap],
          paddingInlineStart !== undefined && styles.inlineStart(spacingVar(paddingInlineStart)),
          paddingInlineEnd !== undefined && styles.inlineEnd(spacingVar(paddingInlineEnd)),
          paddingBlockStart !== undefined && styles.blockStart(spacingVar(paddingBlockStart)),
          paddingBlockEnd !== undefined && styles.blockEnd(spacingVar(paddingBlockEnd)),
          isScrollable && styles.scrollable,
          xstyle,
        ),
        className,
        { ...style, ...getBoxSize({ width, height, maxWidth, minHeight }) },
      )}
      {...attributes}
    />
  )
}
