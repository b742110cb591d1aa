import * as stylex from '@stylexjs/stylex'
import { useMemo, type ReactNode, type Ref } from 'react'
import { isShown } from '../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { focus, spacing } from '../tokens.stylex.ts'
import { supportsInternalContentWidthAlignment } from './content-width.ts'
import { Area, LayoutDividerContext, LayoutSlotsContext } from './layout-context.tsx'
import { spacingVar, toCssLength, type Length, type SpacingStep } from './spacing.ts'

interface LayoutProps extends StyledProps {
  header?: ReactNode
  footer?: ReactNode
  /** Panels beside the content. */
  start?: ReactNode
  end?: ReactNode
  /** The main slot; the children when absent. */
  content?: ReactNode
  children?: ReactNode
  /** Holds the content to this width. */
  contentWidth?: Length
  defaultHasDividers?: boolean
  /** "fill" takes the parent's height, "auto" that of the content. */
  height?: 'fill' | 'auto'
  /** The padding along the layout's edge; 0 lets the slots reach it. */
  padding?: SpacingStep
  ref?: Ref<HTMLDivElement>
}

const innerY = `var(--layout-padding-inner-y, ${spacing[4]})`
/** How far a focus ring reaches beyond its control. */
const ringWidth = `calc(${focus.offset} + ${focus.width})`

const styles = stylex.create({
  // A layout reaches the edges of the container that it stands in, and pads its slots instead.
  outer: {
    display: 'flex',
    flexDirection: 'column',
    boxSizing: 'border-box',
    minWidth: 0,
    minHeight: 0,
    marginInlineStart: 'calc(-1 * var(--container-padding-inline-start, 0px))',
    marginInlineEnd: 'calc(-1 * var(--container-padding-inline-end, 0px))',
    marginBlockStart: 'calc(-1 * var(--container-padding-block-start, 0px))',
    marginBlockEnd: 'calc(-1 * var(--container-padding-block-end, 0px))',
  },
  outerFill: {
    flexGrow: 1,
    height:
      'calc(100% + var(--container-padding-block-start, 0px) + var(--container-padding-block-end, 0px))',
  },
  // Its slots have nothing left to reach beyond. The widths are its own too, not those of a layout around it.
  // A header without a divider already keeps its distance from the content, and so does such a footer.
  inner: {
    display: 'flex',
    flexDirection: 'column',
    minWidth: 0,
    minHeight: 0,
    '--container-padding-inline-start': '0px',
    '--container-padding-inline-end': '0px',
    '--container-padding-block-start': '0px',
    '--container-padding-block-end': '0px',
    '--layout-content-width': 'initial',
    '--layout-alignment-width': 'initial',
    '--_layout-content-block-start': {
      default: innerY,
      ':has(> .velmor-layout-header:not([data-divider]))': '0px',
    },
    '--_layout-content-block-end': {
      default: innerY,
      ':has(> .velmor-layout-footer:not([data-divider]))': '0px',
    },
    '--_layout-ring-start': {
      default: '0px',
      ':has(> .velmor-layout-header:not([data-divider]))': ringWidth,
    },
    '--_layout-ring-end': {
      default: '0px',
      ':has(> .velmor-layout-footer:not([data-divider]))': ringWidth,
    },
  },
  fill: { flexGrow: 1 },
  fullBleed: { '--layout-padding-outer-x': '0px', '--layout-padding-outer-y': '0px' },
  outerPadding: (padding: string) => ({
    '--layout-padding-outer-x': padding,
    '--layout-padding-outer-y': padding,
  }),
  contentWidth: (width: string) => ({ '--layout-content-width': width }),
  alignmentWidth: (width: string) => ({ '--layout-alignment-width': width }),
  middle: { display: 'flex', flexGrow: 1, boxSizing: 'border-box', minWidth: 0, minHeight: 0 },
  // The row is as wide as the content, unless a scrolling content needs the whole row.
  heldRow: {
    width: '100%',
    maxWidth: {
      default: 'var(--layout-content-width)',
      ':has(> [data-layout-cell] > .velmor-layout-content)': 'none',
    },
    marginInline: { default: 'auto', ':has(> [data-layout-cell] > .velmor-layout-content)': spacing[0] },
  },
  // That one is then held from outside, by the row's padding,
  paddedRow: {
    paddingInline: {
      default: spacing[0],
      ':has(> [data-layout-cell] > .velmor-layout-content)':
        'max(0px, (100% - var(--layout-content-width)) / 2)',
    },
  },
  // or from inside: it measures itself against this row.
  measuredRow: {
    containerType: {
      default: 'normal',
      ':has(> [data-layout-cell] > .velmor-layout-content)': 'inline-size',
    },
  },
  cell: { display: 'flex', flexDirection: 'column', flexGrow: 1, flexBasis: 0, minWidth: 0, minHeight: 0 },
  autoCell: { flexBasis: 'auto' },
})

/** Divides a region into a header, panels around the content, and a footer. */
export function Layout({
  header,
  footer,
  start,
  end,
  children,
  content = children,
  contentWidth,
  defaultHasDividers,
  height = 'fill',
  padding,
  xstyle,
  className,
  style,
  ref,
}: LayoutProps) {
  const hasHeader = isShown(header)
  const hasFooter = isShown(footer)
  const hasStart = isShown(start)
  const hasEnd = isShown(end)
  const slots = useMemo(
    () => ({ hasHeader, hasFooter, hasStart, hasEnd }),
    [hasHeader, hasFooter, hasStart, hasEnd],
  )

  const width = contentWidth === undefined ? undefined : toCssLength(contentWidth)
  const isAlignedInside = width !== undefined && supportsInternalContentWidthAlignment(width)
  const isHeldInside = isAlignedInside && !(hasStart && hasEnd)
  const isFilling = height === 'fill'

  const tree = (
    <LayoutSlotsContext value={slots}>
      <div
        ref={ref}
        {...mergeProps(
          themeProps('layout', { height }),
          stylex.props(styles.outer, isFilling && styles.outerFill, xstyle),
          className,
          style,
        )}
      >
        <div
          {...stylex.props(
            styles.inner,
            isFilling && styles.fill,
            padding === 0 && styles.fullBleed,
            padding !== undefined && padding !== 0 && styles.outerPadding(spacingVar(padding)),
            width !== undefined && styles.contentWidth(width),
            isHeldInside && styles.alignmentWidth(width),
          )}
        >
          {hasHeader && <Area name="header">{header}</Area>}
          <div
            {...stylex.props(
              styles.middle,
              width !== undefined && styles.heldRow,
              width !== undefined && !isHeldInside && styles.paddedRow,
              isHeldInside && styles.measuredRow,
            )}
          >
            {hasStart && <Area name="start">{start}</Area>}
            <div data-layout-cell="" {...stylex.props(styles.cell, !isFilling && styles.autoCell)}>
              <Area name="content">{content}</Area>
            </div>
            {hasEnd && <Area name="end">{end}</Area>}
          </div>
          {hasFooter && <Area name="footer">{footer}</Area>}
        </div>
      </div>
    </LayoutSlotsContext>
  )
  return defaultHasDividers === undefined ? (
    tree
  ) : (
    <LayoutDividerContext value={defaultHasDividers}>{tree}</LayoutDividerContext>
  )
}
