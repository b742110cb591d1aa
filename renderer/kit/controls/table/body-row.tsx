/*
 * Draws one data item as a row: every cell's properties go through the plugins, then the row's do,
 * with the finished cells as children. The row is memoized with its own comparison, which looks
 * into the item's fields but compares the other props by identity. Callers therefore need to keep
 * `columns` and `plugins` the same arrays between renders, or every row is drawn again.
 */
import { memo, type ComponentType, type Key, type ReactNode } from 'react'
import { Text } from '../../text/text.tsx'
import type { TableCellProps } from '../table-cells/table-cell.tsx'
import type { TableSettings } from '../table-cells/table-context.ts'
import type { TableRowProps } from '../table-cells/table-row.tsx'
import { defaultCellRenderer } from './cell-text.ts'
import type { Column } from './columns.ts'
import { applyPlugins, type BodyCellRenderProps, type RowRenderProps, type TablePlugin } from './plugins.ts'

interface BodyRowProps<Item extends object> {
  rowKey: Key
  rowIndex: number
  /** The row's place for assistive technology, when not all rows are in the page. */
  ariaRowIndex?: number
  item: Item
  columns: readonly Column<Item>[]
  plugins: readonly TablePlugin<Item>[]
  textOverflow: TableSettings['textOverflow']
  RowComponent: ComponentType<TableRowProps>
  CellComponent: ComponentType<TableCellProps>
}

/** Draws one item of a table's data. */
function TableRowInner<Item extends object>({
  rowIndex,
  ariaRowIndex,
  item,
  columns,
  plugins,
  textOverflow,
  RowComponent,
  CellComponent,
}: BodyRowProps<Item>) {
  const cells = columns.map((column, columnIndex) => {
    const initial: BodyCellRenderProps<Item> = {
      htmlProps: column.align ? { style: { textAlign: column.align } } : {},
      xstyle: [],
      columnIndex,
      columns,
    }
    const { htmlProps, xstyle, contextMenuActions, isContentSuppressed } = applyPlugins(
      plugins,
      (plugin) => plugin.transformBodyCell,
      initial,
      column,
      item,
      columnIndex,
      columns,
    )
    return (
      <CellComponent key={column.key} {...htmlProps} contextMenuActions={contextMenuActions} xstyle={xstyle}>
        {isContentSuppressed ? null : renderContent(column, item, textOverflow)}
      </CellComponent>
    )
  })

  const initial: RowRenderProps = {
    htmlProps: ariaRowIndex === undefined ? {} : { 'aria-rowindex': ariaRowIndex },
    xstyle: [],
    children: cells,
  }
  // Parity below counts from one, as `:nth-child` does: index 0 is odd, index 1 even. It is set
  // explicitly because filler rows would shift the count in CSS. Plugin properties are spread
  // later and can replace it.
  const row = applyPlugins(plugins, (plugin) => plugin.transformBodyRow, initial, item, rowIndex)
  return (
    <>
      <RowComponent
        data-list-row={rowIndex}
        data-parity={rowIndex % 2 === 0 ? 'odd' : 'even'}
        {...row.htmlProps}
        ref={row.ref}
        xstyle={row.xstyle}
      >
        {row.children}
      </RowComponent>
      {row.afterRow}
    </>
  )
}

function renderContent<Item extends object>(
  { key, renderCell }: Column<Item>,
  item: Item,
  textOverflow: TableSettings['textOverflow'],
): ReactNode {
  // A column's own renderer decides everything, so its result is not cut to one line even when the
  // table truncates.
  if (renderCell) return renderCell(item)
  const content = defaultCellRenderer(item, key)
  if (textOverflow !== 'truncate' || content === '') return content
  return (
    <Text type="body" maxLines={1}>
      {content}
    </Text>
  )
}

/** Whether a row may stay as it is drawn. */
export function areRowPropsEqual<Item extends object>(
  { item: last, ...lastProps }: BodyRowProps<Item>,
  { item: next, ...nextProps }: BodyRowProps<Item>,
): boolean {
  // A new object with the same field values keeps the drawn row, which goes on using the earlier
  // object. An item mutated in place compares equal to itself, so changed data has to arrive as a
  // new object.
  return isShallowEqual(lastProps, nextProps) && isShallowEqual(last, next)
}

/**
 * Nested values are compared by identity. The `has` check tells a missing field from an undefined
 * one: `{ a: 1 }` and `{ b: undefined }` have equal sizes but differ.
 */
function isShallowEqual(last: object, next: object): boolean {
  if (last === next) return true
  const entries = Object.entries(next)
  const known = new Map(Object.entries(last))
  return (
    entries.length === known.size &&
    entries.every(([key, value]) => known.has(key) && Object.is(known.get(key), value))
  )
}

/**
 * `memo` loses the type parameter, and the cast restores it.
 */
export const BodyRow = memo(TableRowInner, areRowPropsEqual) as typeof TableRowInner
