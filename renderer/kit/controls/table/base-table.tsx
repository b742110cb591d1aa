/*
 * Settles the column widths and the ranges of rows to draw, builds the header cells, and passes
 * the properties of each part through the plugins before rendering it. Cells are transformed
 * before the row that holds them, so a row transform receives finished cells as its children. Body
 * rows get the same plugin list and run their own transforms. Density is read from the table
 * context, which therefore has to be provided around this component; without it, `balanced`
 * applies.
 */
import * as stylex from '@stylexjs/stylex'
import { useMemo, type ComponentType, type HTMLAttributes, type Key, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { TableCell, TableHeaderCell } from '../table-cells/table-cell.tsx'
import { useTableContext } from '../table-cells/table-context.ts'
import type { TableDensity, TableSettings } from '../table-cells/table-context.ts'
import { TableRow } from '../table-cells/table-row.tsx'
import type { TableScrollWrapperProps } from '../table-cells/table-scroll-wrapper.tsx'
import { cellStyles, tableStyles } from '../table-cells/table-styles.ts'
import { useWindowedRows } from '../windowing/use-windowed-rows.ts'
import { BodyRow } from './body-row.tsx'
import { fieldOf } from './cell-text.ts'
import { resolveColumnWidths, type Column } from './columns.ts'
import { applyPlugins, type HeaderCellRenderProps, type RowRenderProps, type TablePlugin } from './plugins.ts'

export interface BaseTableProps<Item extends object>
  extends StyledProps, Omit<HTMLAttributes<HTMLTableElement>, 'className' | 'style' | 'children'> {
  data: readonly Item[]
  columns: readonly Column<Item>[]
  plugins: readonly TablePlugin<Item>[]
  textOverflow: TableSettings['textOverflow']
  ScrollWrapper: ComponentType<TableScrollWrapperProps>
  /** What an item keeps when the data changes. Without it: its `id`, else its place. */
  getRowKey?: (item: Item, index: number) => Key
  ref?: Ref<HTMLTableElement>
}

/**
 * The row height handed to the windowing for each density. Cells take their least heights from
 * `cellDensities`, which is not derived from these numbers, so a change to either needs a look at
 * the other.
 */
const ROW_HEIGHTS: Record<TableDensity, number> = { compact: 44, balanced: 48, spacious: 56 }

const styles = stylex.create({
  room: (height: number) => ({ height }),
})

function getIdOrPlace(item: object, index: number): Key {
  const id = fieldOf(item, 'id')
  // An `id` of 0 or an empty string still counts as a key. With the index as fallback, a key
  // belongs to the place: inserting an item at the front gives every later item a new key.
  return typeof id === 'string' || typeof id === 'number' ? id : index
}

/** Draws data as a table: a head from the columns, and of the body what can be seen. */
export function BaseTable<Item extends object>({
  data,
  columns,
  plugins,
  textOverflow,
  ScrollWrapper,
  getRowKey = getIdOrPlace,
  xstyle,
  className,
  style,
  ...attributes
}: BaseTableProps<Item>) {
  const density = useTableContext()?.density ?? 'balanced'
  const widths = useMemo(() => resolveColumnWidths(columns), [columns])
  const { listRef, parts, heightOf } = useWindowedRows<HTMLTableSectionElement>({
    count: data.length,
    rowHeight: ROW_HEIGHTS[density],
  })
  // True for an empty list of parts too. While it holds, the DOM contains every row, so the row
  // count and row indexes for assistive technology are left out.
  const isWhole = parts.every(({ isDrawn }) => isDrawn)

  const headerCells = columns.map((column, columnIndex) => {
    const initial: HeaderCellRenderProps<Item> = {
      htmlProps: {
        style: { ...widths.styles.get(column.key), ...(column.align && { textAlign: column.align }) },
      },
      xstyle: [],
      columnIndex,
      columns,
      children: column.header,
    }
    const cell = applyPlugins(plugins, (plugin) => plugin.transformHeaderCell, initial, column)
    return (
      <TableHeaderCell
        key={column.key}
        {...cell.htmlProps}
        contextMenuActions={cell.contextMenuActions}
        xstyle={cell.xstyle}
      >
        {cell.children}
      </TableHeaderCell>
    )
  })
  // The header is row 1, so the item at index 0 is row 2. With 100 items the count is 101, and the
  // last item, at index 99, gets 99 + 2 = 101.
  const initialHeader: RowRenderProps = {
    htmlProps: isWhole ? {} : { 'aria-rowindex': 1 },
    xstyle: [],
    children: headerCells,
  }
  const header = applyPlugins(plugins, (plugin) => plugin.transformHeaderRow, initialHeader)
  // These properties are spread after `aria-rowcount`, so a value from the caller or a plugin
  // replaces it.
  const table = applyPlugins(plugins, (plugin) => plugin.transformTable, {
    htmlProps: attributes,
    xstyle: [tableStyles.minWidth(widths.tableMinWidth)],
  })

  return (
    <ScrollWrapper {...applyPlugins(plugins, (plugin) => plugin.transformScrollWrapper, {})}>
      <table
        aria-rowcount={isWhole ? undefined : data.length + 1}
        {...table.htmlProps}
        {...mergeProps(
          themeProps('table', { density }),
          stylex.props(tableStyles.table, tableStyles.fixed, table.xstyle, xstyle),
          className,
          style,
        )}
      >
        <thead>
          <TableRow isHeaderRow {...header.htmlProps} ref={header.ref} xstyle={header.xstyle}>
            {header.children}
          </TableRow>
          {header.afterRow}
        </thead>
        <tbody ref={listRef}>
          {parts.flatMap(({ from, to, isDrawn }) => {
            // One empty row stands in for the whole undrawn range and takes up its height, so that
            // the rows after it keep their position.
            if (!isDrawn) {
              return [
                <tr key={`room ${from}`} aria-hidden="true">
                  <td
                    colSpan={columns.length}
                    {...stylex.props(cellStyles.cell, styles.room(heightOf({ from, to })))}
                  />
                </tr>,
              ]
            }
            return data.slice(from, to).map((item, offset) => {
              // The place in the full data, not in the slice: in a part from 20, the item at
              // offset 3 has index 23.
              const rowIndex = from + offset
              // Has to be unique across the data, and is turned into text below, so 1 and '1'
              // collide. `flatMap` puts the rows of all parts into one list, so a row keeps its
              // element when it passes from one part to another.
              const rowKey = getRowKey(item, rowIndex)
              return (
                <BodyRow
                  key={`row ${rowKey}`}
                  rowKey={rowKey}
                  rowIndex={rowIndex}
                  ariaRowIndex={isWhole ? undefined : rowIndex + 2}
                  item={item}
                  columns={columns}
                  plugins={plugins}
                  textOverflow={textOverflow}
                  RowComponent={TableRow}
                  CellComponent={TableCell}
                />
              )
            })
          })}
        </tbody>
      </table>
    </ScrollWrapper>
  )
}
