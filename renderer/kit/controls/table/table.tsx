/*
 * Draws a table either from a list of items, by way of `BaseTable` and its plugins, or as a plain
 * table element around rows that the page writes. `Table` picks the way by whether `data` is
 * given. Both ways split the look settings from the other properties with `useTableSettings` and
 * hand them to what stands inside through `TableContext`. The described way also finds columns
 * where none are given, and puts a style plugin of its own before those of the page.
 */
import * as stylex from '@stylexjs/stylex'
import { useMemo, useState, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { TableContext, type TableSettings } from '../table-cells/table-context.ts'
import { TableScrollWrapper } from '../table-cells/table-scroll-wrapper.tsx'
import { tableStyles } from '../table-cells/table-styles.ts'
import { BaseTable, type BaseTableProps } from './base-table.tsx'
import type { Column } from './columns.ts'
import { generateColumns } from './generate-columns.ts'
import { useBaseTablePlugins, type PluginRecord, type TablePlugin } from './plugins.ts'

type Settings = Partial<TableSettings>

interface ComposedTableProps
  extends StyledProps, Settings, Omit<HTMLAttributes<HTMLTableElement>, 'className' | 'style'> {
  /** Head and body, written by the page. */
  children?: ReactNode
  /**
   * Declared only so that `data` tells the two kinds of properties apart: the check in `Table`
   * narrows the union by it.
   */
  data?: undefined
  ref?: Ref<HTMLTableElement>
}

export interface DataTableProps<Item extends object>
  extends Settings, Omit<BaseTableProps<Item>, 'columns' | 'plugins' | 'textOverflow' | 'ScrollWrapper'> {
  data: readonly Item[]
  /** Keep the same list between renders: every row is drawn anew for another. */
  columns: readonly Column<Item>[]
  plugins?: PluginRecord<Item>
}

type TableProps<Item extends object> =
  | ComposedTableProps
  | (Omit<DataTableProps<Item>, 'columns'> & { columns?: DataTableProps<Item>['columns'] })

/** A table: from data and columns, or from rows and cells that the page writes itself. */
export function Table<Item extends object>(props: TableProps<Item>) {
  // An empty list is truthy, so `[]` still gives a described table; only absent data leads to the
  // composed one.
  return props.data ? <DescribedTable {...props} /> : <ComposedTable {...props} />
}

function DescribedTable<Item extends object>({
  columns,
  ...props
}: Exclude<TableProps<Item>, ComposedTableProps>) {
  const { data } = props
  // Without `columns`, each new `data` array generates the list anew, and a new list means every
  // row is drawn again. Data that changes often is better given with columns of its own.
  const ownColumns = useMemo(() => columns ?? generateColumns(data), [columns, data])
  return <TableInner {...props} columns={ownColumns} />
}

function ComposedTable({ xstyle, className, style, ...props }: ComposedTableProps) {
  // `data` is taken out here so that it does not land on the table element as an attribute.
  const { settings, data: _data, ...attributes } = useTableSettings(props)
  return (
    <TableContext value={settings}>
      <table
        {...attributes}
        {...mergeProps(
          themeProps('table', { density: settings.density }),
          stylex.props(tableStyles.table, xstyle),
          className,
          style,
        )}
      />
    </TableContext>
  )
}

/** The table of a list of items. */
export function TableInner<Item extends object>({ plugins, ...props }: DataTableProps<Item>) {
  // State without a setter: the array is built once and stays the same object for the life of the
  // table, so the merge below gets an unchanged first argument in every render.
  const [basePlugins] = useState(() => [buildTableStylePlugin<Item>()])
  const merged = useBaseTablePlugins(basePlugins, plugins)
  // `textOverflow` leaves `rest` together with the other settings, which is why it is handed to
  // `BaseTable` again by name.
  const { settings, ...rest } = useTableSettings(props)
  return (
    <TableContext value={settings}>
      <BaseTable
        {...rest}
        plugins={merged}
        textOverflow={settings.textOverflow}
        ScrollWrapper={TableScrollWrapper}
      />
    </TableContext>
  )
}

/** Figures that stand under each other line up. It comes first, so that any other plugin can change it. */
function buildTableStylePlugin<Item>(): TablePlugin<Item> {
  return {
    // Adds to the styles already there instead of replacing them; a plugin that runs later can
    // append its own, and in StyleX the later style wins.
    transformTable: (table) => ({ ...table, xstyle: [...table.xstyle, styles.figures] }),
  }
}

const styles = stylex.create({ figures: { fontVariantNumeric: 'tabular-nums' } })

/** Takes the settings out of a table's properties, with the defaults in place of absent ones. */
function useTableSettings<Props extends Settings>({
  density = 'balanced',
  dividers = 'rows',
  isStriped = false,
  hasHover = false,
  verticalAlign = 'middle',
  textOverflow = 'wrap',
  ...rest
}: Props) {
  // The memo depends on the six single values, not on the properties object, which is new in each
  // render. Without it every reader of the context would render again whenever the table does.
  const settings = useMemo(
    () => ({ density, dividers, isStriped, hasHover, verticalAlign, textOverflow }),
    [density, dividers, isStriped, hasHover, verticalAlign, textOverflow],
  )
  return { ...rest, settings }
}

type SectionProps = StyledProps &
  Omit<HTMLAttributes<HTMLTableSectionElement>, 'className' | 'style'> & {
    ref?: Ref<HTMLTableSectionElement>
  }

/**
 * `xstyle` has to be taken out of the attributes, since it means nothing to the DOM; `mergeProps`
 * joins it with the theme's properties, `className` and `style`.
 */
export function TableHeader({ xstyle, className, style, ...attributes }: SectionProps) {
  return (
    <thead
      {...attributes}
      {...mergeProps(themeProps('table-header'), stylex.props(xstyle), className, style)}
    />
  )
}

export function TableBody({ xstyle, className, style, ...attributes }: SectionProps) {
  return (
    <tbody
      {...attributes}
      {...mergeProps(themeProps('table-body'), stylex.props(xstyle), className, style)}
    />
  )
}
