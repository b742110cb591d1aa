/*
 * Renders the main slot of a layout and the bars above and below it. Padding travels through
 * custom properties: a slot sets `--container-padding-*` for its four edges, `padded.box` applies
 * them, and a nested Layout reads the same values to pull itself out to the edges.
 * `LayoutSlotsContext` decides which edges of the content lie at the rim of the layout, and
 * `LayoutDividerContext` gives the bars their default divider. The order of the styles matters,
 * since a later StyleX style wins over an earlier one for the same property.
 */
import * as stylex from '@stylexjs/stylex'
import { useContext, type HTMLAttributes, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, layout, spacing } from '../tokens.stylex.ts'
import { overrideEdges } from './container.ts'
import { LayoutDividerContext, LayoutSlotsContext } from './layout-context.tsx'
import { getBoxSizeStyles, type Length, type SpacingStep } from './spacing.ts'

interface SlotProps extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  /** The accessible name. */
  label?: string
  /** All four edges; 0 lets the children reach the edge of the layout. */
  padding?: SpacingStep
  /**
   * Not picked out by the components below, so it reaches the outermost div through the attribute
   * spread.
   */
  ref?: Ref<HTMLDivElement>
}

interface LayoutContentProps extends SlotProps {
  isScrollable?: boolean
}

interface LayoutFooterProps extends SlotProps {
  hasDivider?: boolean
  height?: Length
}

export interface LayoutHeaderProps extends LayoutFooterProps {
  /**
   * The edge that faces the content; a footer has no such prop.
   */
  paddingBlockEnd?: SpacingStep
}

/**
 * Outer padding is for edges at the rim of the layout, inner padding for edges that face another
 * slot. Step 4 applies where no value is inherited.
 */
const outerX = `var(--layout-padding-outer-x, ${spacing[4]})`
const outerY = `var(--layout-padding-outer-y, ${spacing[4]})`
const innerX = `var(--layout-padding-inner-x, ${spacing[4]})`
const innerY = `var(--layout-padding-inner-y, ${spacing[4]})`
const ringStart = 'var(--_layout-ring-start, 0px)'
const ringEnd = 'var(--_layout-ring-end, 0px)'

/** What is left of the row beside a column of the alignment width; nothing where no width was set. */
const spare = '(100cqi - var(--layout-alignment-width, 100cqi))'
/**
 * These need no fallback, because the element that reads them also sets them, in `content` or in
 * the padding styles of the bars.
 */
const padStart = 'var(--container-padding-inline-start)'
const padEnd = 'var(--container-padding-inline-end)'

const padded = stylex.create({
  // The published padding is the padding applied, so that children can reach the edges.
  box: {
    boxSizing: 'border-box',
    paddingInlineStart: padStart,
    paddingInlineEnd: padEnd,
    paddingBlockStart: 'var(--container-padding-block-start)',
    paddingBlockEnd: 'var(--container-padding-block-end)',
  },
})

/**
 * With a row of 1000px, an alignment width of 600px and 16px of padding, `spare` is 400px.
 * `centred` pads both sides by 216px, so the column is 600px wide with its padding; `heldAtStart`
 * keeps 16px at the start and pads the end by 416px. In a row of 500px `spare` is -100px, and
 * `max` keeps the plain 16px. `ringRoom` moves the clipping edge outwards and adds as much
 * padding, so the children stay in place.
 */
const contentStyles = stylex.create({
  content: {
    flexGrow: 1,
    minWidth: 0,
    '--container-padding-inline-start': innerX,
    '--container-padding-inline-end': innerX,
    '--container-padding-block-start': `var(--_layout-content-block-start, ${innerY})`,
    '--container-padding-block-end': `var(--_layout-content-block-end, ${innerY})`,
  },
  atStart: { '--container-padding-inline-start': outerX },
  atEnd: { '--container-padding-inline-end': outerX },
  atTop: { '--container-padding-block-start': outerY },
  atBottom: { '--container-padding-block-end': outerY },
  scrollable: { minHeight: 0, overflow: 'auto' },
  // What scrolls is cut off at its edge. Where no padding is left there, the focus ring of the first control and of
  // the last one lies over the padding of the header and the footer.
  ringRoom: {
    marginBlockStart: `calc(-1 * ${ringStart})`,
    marginBlockEnd: `calc(-1 * ${ringEnd})`,
    paddingBlockStart: `calc(var(--container-padding-block-start) + ${ringStart})`,
    paddingBlockEnd: `calc(var(--container-padding-block-end) + ${ringEnd})`,
  },
  centred: {
    paddingInlineStart: `max(${padStart}, ${spare} / 2 + ${padStart})`,
    paddingInlineEnd: `max(${padEnd}, ${spare} / 2 + ${padEnd})`,
  },
  // Beside a panel the column stays with the panel, and what is spare lies on the far side.
  heldAtStart: { paddingInlineEnd: `max(${padEnd}, ${spare} + ${padEnd})` },
  heldAtEnd: { paddingInlineStart: `max(${padStart}, ${spare} + ${padStart})` },
})

/** The main slot of a layout, which scrolls by itself. */
export function LayoutContent({
  isScrollable = true,
  padding,
  label,
  xstyle,
  className,
  style,
  ...attributes
}: LayoutContentProps) {
  // Outside a Layout all four are false, so each edge counts as the rim.
  const { hasHeader, hasFooter, hasStart, hasEnd } = useContext(LayoutSlotsContext)
  // Rim edges and ring room apply only while the caller gives no padding. A given step goes to
  // `overrideEdges` instead, and 0 also drops the alignment to the column.
  const isPadded = padding === undefined
  return (
    <div
      aria-label={label}
      {...mergeProps(
        themeProps('layout-content'),
        stylex.props(
          padded.box,
          contentStyles.content,
          isPadded && !hasStart && contentStyles.atStart,
          isPadded && !hasEnd && contentStyles.atEnd,
          isPadded && !hasHeader && contentStyles.atTop,
          isPadded && !hasFooter && contentStyles.atBottom,
          isScrollable && contentStyles.scrollable,
          isScrollable && isPadded && contentStyles.ringRoom,
          overrideEdges({ paddingInline: padding, paddingBlock: padding }),
          padding !== 0 && !hasStart && !hasEnd && contentStyles.centred,
          padding !== 0 && hasStart && !hasEnd && contentStyles.heldAtStart,
          padding !== 0 && hasEnd && !hasStart && contentStyles.heldAtEnd,
          xstyle,
        ),
        className,
        style,
      )}
      {...attributes}
    />
  )
}

/**
 * `flexShrink: 0` keeps a bar at its height while the content gives way and scrolls.
 */
const barStyles = stylex.create({
  bar: { display: 'flex', flexDirection: 'column', flexShrink: 0, boxSizing: 'border-box', minWidth: 0 },
  inner: { flexGrow: 1, minWidth: 0 },
  headerPadding: {
    '--container-padding-inline-start': outerX,
    '--container-padding-inline-end': outerX,
    '--container-padding-block-start': outerY,
    '--container-padding-block-end': innerY,
  },
  footerPadding: {
    '--container-padding-inline-start': outerX,
    '--container-padding-inline-end': outerX,
    '--container-padding-block-start': innerY,
    '--container-padding-block-end': outerY,
  },
  headerDivider: {
    borderBlockEndWidth: layout.borderWidth,
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.border,
  },
  footerDivider: {
    borderBlockStartWidth: layout.borderWidth,
    borderBlockStartStyle: 'solid',
    borderBlockStartColor: color.border,
  },
})

interface BarProps extends LayoutHeaderProps {
  /**
   * Also part of the style keys and the theme name, so a new value needs its own `Divider` and
   * `Padding` entries in `barStyles`.
   */
  bar: 'header' | 'footer'
}

/**
 * The outer box carries the height, the divider and the caller's styles; the inner one grows to
 * fill it and holds the padding.
 */
function Bar({
  bar,
  hasDivider,
  height,
  label,
  padding,
  paddingBlockEnd,
  xstyle,
  className,
  style,
  children,
  ...attributes
}: BarProps) {
  const hasDividerByDefault = useContext(LayoutDividerContext)
  // An explicit false wins over a default of true. Without a divider the attribute is left out,
  // not set to "false", because the Layout tests for its presence with `:not([data-divider])` when
  // it drops the content's padding beside the bar.
  const isDivided = hasDivider ?? hasDividerByDefault
  return (
    <div
      aria-label={label}
      data-divider={isDivided ? 'true' : undefined}
      {...mergeProps(
        themeProps(`layout-${bar}`),
        stylex.props(
          barStyles.bar,
          getBoxSizeStyles({ height }),
          isDivided && barStyles[`${bar}Divider`],
          xstyle,
        ),
        className,
        style,
      )}
      {...attributes}
    >
      <div
        {...stylex.props(
          padded.box,
          barStyles.inner,
          barStyles[`${bar}Padding`],
          overrideEdges({ paddingInline: padding, paddingBlock: padding, paddingBlockEnd }),
        )}
      >
        {children}
      </div>
    </div>
  )
}

export function LayoutHeader(props: LayoutHeaderProps) {
  return <Bar bar="header" {...props} />
}

export function LayoutFooter(props: LayoutFooterProps) {
  return <Bar bar="footer" {...props} />
}
