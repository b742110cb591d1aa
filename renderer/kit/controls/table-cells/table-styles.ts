import * as stylex from '@stylexjs/stylex'
import { color, font, layout, overlay, spacing, text } from '../../tokens.stylex.ts'

// Rows of which not all are in the page say themselves whether they are even.
const EVEN = ':is([data-parity="even"], :nth-child(even):not([data-parity]))'
const SELECTED = ':is([data-state="selected"])'

export const tableStyles = stylex.create({
  table: {
    width: '100%',
    borderCollapse: 'separate',
    borderSpacing: spacing[0],
    color: color.textPrimary,
    fontSize: text.bodySize,
    lineHeight: text.bodyLeading,
  },
  fixed: { tableLayout: 'fixed' },
  minWidth: (minWidth: number) => ({ minWidth }),
})

export const rowStyles = stylex.create({
  row: {
    '--table-row-overlay': { default: 'transparent', [SELECTED]: color.accentMuted },
    backgroundColor: { default: 'transparent', [SELECTED]: color.accentMuted },
  },
  striped: {
    backgroundColor: { default: 'transparent', [EVEN]: color.backgroundMuted, [SELECTED]: color.accentMuted },
  },
  hover: {
    backgroundImage: {
      default: 'none',
      ':hover': { default: 'none', '@media (hover: hover)': overlay.hovered },
    },
  },
})

/** The heights are least heights: a cell of a table grows with its content. */
export const cellDensities = stylex.create({
  compact: { height: spacing[11] },
  balanced: { height: spacing[12] },
  spacious: { height: `calc(${spacing[7]} * 2)` },
})

/** How far content stands from the sides of its cell: a little more at the edges of the table. */
export const cellEdges = stylex.create({
  compact: {
    '--_cell-start': { default: spacing['1_5'], ':first-child': spacing[2] },
    '--_cell-end': { default: spacing['1_5'], ':last-child': spacing[2] },
  },
  balanced: {
    '--_cell-start': { default: spacing[2], ':first-child': spacing[3] },
    '--_cell-end': { default: spacing[2], ':last-child': spacing[3] },
  },
  spacious: {
    '--_cell-start': { default: spacing[3], ':first-child': spacing[4] },
    '--_cell-end': { default: spacing[3], ':last-child': spacing[4] },
  },
})

/** For the cell, or for whatever fills it. */
export const cellPaddings = stylex.create({
  compact: {
    paddingBlock: spacing[1],
    paddingInlineStart: 'var(--_cell-start)',
    paddingInlineEnd: 'var(--_cell-end)',
  },
  balanced: {
    paddingBlock: spacing[2],
    paddingInlineStart: 'var(--_cell-start)',
    paddingInlineEnd: 'var(--_cell-end)',
  },
  spacious: {
    paddingBlock: spacing[3],
    paddingInlineStart: 'var(--_cell-start)',
    paddingInlineEnd: 'var(--_cell-end)',
  },
})

export const cellStyles = stylex.create({
  cell: { boxSizing: 'border-box', padding: spacing[0], textAlign: 'start' },
  header: {
    height: spacing[8],
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontWeight: font.weightNormal,
    lineHeight: text.supportingLeading,
    verticalAlign: 'middle',
  },
  rowDivider: {
    borderBlockEndWidth: layout.borderWidth,
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.border,
  },
  columnDivider: {
    borderInlineEndWidth: { default: layout.borderWidth, ':last-child': spacing[0] },
    borderInlineEndStyle: 'solid',
    borderInlineEndColor: color.border,
  },
  truncate: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  wrap: { overflowWrap: 'anywhere' },
  top: { verticalAlign: 'top' },
  middle: { verticalAlign: 'middle' },
  bottom: { verticalAlign: 'bottom' },
  menuCell: { position: 'relative', isolation: 'isolate', padding: spacing[0] },
  // Reaches under the whole cell, so that the menu opens wherever the cell is asked for it.
  menuTrigger: {
    display: 'block',
    '::before': { content: '""', position: 'absolute', inset: spacing[0], zIndex: -1 },
  },
})
