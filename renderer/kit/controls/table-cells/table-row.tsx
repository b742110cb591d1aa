/*
 * Renders a `<tr>` whose stripes and hover come from the table settings in context, while
 * selection and parity follow `data-state` and `data-parity`, which reach the element among the
 * spread attributes.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { useTableContext } from './table-context.ts'
import { rowStyles } from './table-styles.ts'

export interface TableRowProps
  extends StyledProps, Omit<HTMLAttributes<HTMLTableRowElement>, 'className' | 'style'> {
  isHeaderRow?: boolean
  /** Marks the row as chosen. */
  'data-state'?: 'selected' | (string & {})
  ref?: Ref<HTMLTableRowElement>
}

/** One row of a table, of its head or of its body. */
export function TableRow({ isHeaderRow = false, xstyle, className, style, ...attributes }: TableRowProps) {
  const table = useTableContext()
  // Header rows, and rows outside a table, get neither stripes nor hover; the check also narrows
  // `table` for the style conditions below.
  const isBodyRow = table !== undefined && !isHeaderRow
  return (
    <tr
      {...attributes}
      {...mergeProps(
        themeProps('table-row'),
        stylex.props(
          rowStyles.row,
          isBodyRow && table.isStriped && rowStyles.striped,
          isBodyRow && table.hasHover && rowStyles.hover,
          xstyle,
        ),
        className,
        style,
      )}
    />
  )
}
