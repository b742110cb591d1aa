/*
 * Renders the data and header cells of a table, styled by the settings found in the table context.
 * With no settings there, a cell keeps its theme props and the caller's styles, but gets no
 * density, padding or dividers. The caller's `xstyle` comes last in each style list and so wins
 * over the table's choice. Both cells pass their children through the context menu wrapper, but
 * only a data cell changes its own styles when it has actions.
 */
import * as stylex from '@stylexjs/stylex'
import type { Ref, TdHTMLAttributes, ThHTMLAttributes } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { hasTableActions, wrapInTableContextMenu, type TableActions } from './table-context-menu.tsx'
import { useTableContext, type TableSettings } from './table-context.ts'
import { cellDensities, cellEdges, cellPaddings, cellStyles } from './table-styles.ts'

interface CellProps extends StyledProps {
  contextMenuActions?: TableActions
}

export interface TableCellProps
  extends CellProps, Omit<TdHTMLAttributes<HTMLTableCellElement>, 'className' | 'style'> {
  ref?: Ref<HTMLTableCellElement>
}

interface TableHeaderCellProps
  extends CellProps, Omit<ThHTMLAttributes<HTMLTableCellElement>, 'className' | 'style'> {
  ref?: Ref<HTMLTableCellElement>
}

/**
 * "grid" draws both kinds of line. These two read from the settings directly, so a caller has to
 * rule out a missing table first.
 */
const hasColumnLines = ({ dividers }: TableSettings) => dividers === 'columns' || dividers === 'grid'
const hasRowLines = ({ dividers }: TableSettings) => dividers === 'rows' || dividers === 'grid'

export function TableCell({
  contextMenuActions,
  xstyle,
  className,
  style,
  children,
  ...attributes
}: TableCellProps) {
  const table = useTableContext()
  const hasMenu = hasTableActions(contextMenuActions)
  // Goes on the cell itself, or on the menu's trigger if there are actions. Left on the cell, it
  // would be a strip around the trigger that does not belong to it.
  const padding = table && cellPaddings[table.density]
  // Without a table this comes out as wrapping, but both places that use it check for the table
  // first.
  const overflow = table?.textOverflow === 'truncate' ? cellStyles.truncate : cellStyles.wrap
  return (
    <td
      {...attributes}
      {...mergeProps(
        themeProps('table-cell', { density: table?.density }),
        stylex.props(
          table && [
            cellStyles.cell,
            cellDensities[table.density],
            cellEdges[table.density],
            !hasMenu && padding,
            overflow,
            cellStyles[table.verticalAlign],
            hasRowLines(table) && cellStyles.rowDivider,
            hasColumnLines(table) && cellStyles.columnDivider,
          ],
          hasMenu && cellStyles.menuCell,
          xstyle,
        ),
        className,
        style,
      )}
    >
      {wrapInTableContextMenu(children, contextMenuActions, [
        cellStyles.menuTrigger,
        padding,
        table && overflow,
      ])}
    </td>
  )
}

/** The name of a column. It never takes a second line. */
export function TableHeaderCell({
  contextMenuActions,
  xstyle,
  className,
  style,
  children,
  scope = 'col',
  ...attributes
}: TableHeaderCellProps) {
  const table = useTableContext()
  // Truncation and the line below do not depend on the table's settings here, unlike in a data
  // cell; only the column line does. A header for a row needs `scope="row"`, since the default
  // ties it to its column.
  return (
    <th
      {...attributes}
      scope={scope}
      {...mergeProps(
        themeProps('table-header-cell', { density: table?.density }),
        stylex.props(
          table && [
            cellStyles.cell,
            cellPaddings[table.density],
            cellStyles.header,
            cellStyles.rowDivider,
            cellStyles.truncate,
            cellEdges[table.density],
            hasColumnLines(table) && cellStyles.columnDivider,
          ],
          xstyle,
        ),
        className,
        style,
      )}
    >
      {wrapInTableContextMenu(children, contextMenuActions)}
    </th>
  )
}
