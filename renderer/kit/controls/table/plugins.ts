import { useState, type HTMLAttributes, type ReactNode, type Ref, type TdHTMLAttributes } from 'react'
import type { KitStyles } from '../../hooks/merge-props.ts'
import { devError, devWarn } from '../../messages/development.ts'
import type { TableActions } from '../table-cells/table-context-menu.tsx'
import type { TableScrollWrapperProps } from '../table-cells/table-scroll-wrapper.tsx'
import type { Column } from './columns.ts'

// Plugins change what a table draws: each takes the properties of one part and answers others. They run in a
// fixed order, and one that fails is passed over, so that a fault in a plugin never costs the author the data.

interface TableRenderProps {
  htmlProps: HTMLAttributes<HTMLTableElement>
  xstyle: KitStyles[]
}

export interface HeaderCellRenderProps<Item> {
  htmlProps: HTMLAttributes<HTMLTableCellElement>
  xstyle: KitStyles[]
  columnIndex: number
  columns: readonly Column<Item>[]
  children: ReactNode
  contextMenuActions?: TableActions
}

export interface BodyCellRenderProps<Item> {
  htmlProps: TdHTMLAttributes<HTMLTableCellElement>
  xstyle: KitStyles[]
  columnIndex: number
  columns: readonly Column<Item>[]
  isContentSuppressed?: boolean
  contextMenuActions?: TableActions
}

export interface RowRenderProps {
  htmlProps: HTMLAttributes<HTMLTableRowElement>
  xstyle: KitStyles[]
  children: ReactNode
  ref?: Ref<HTMLTableRowElement>
  /** Drawn right after the row, beside it. */
  afterRow?: ReactNode
}

export interface TablePlugin<Item = never> {
  transformScrollWrapper?: (
    props: Omit<TableScrollWrapperProps, 'children'>,
  ) => Omit<TableScrollWrapperProps, 'children'>
  transformTable?: (props: TableRenderProps) => TableRenderProps
  transformHeaderRow?: (props: RowRenderProps) => RowRenderProps
  transformHeaderCell?: (
    props: HeaderCellRenderProps<Item>,
    column: Column<Item>,
  ) => HeaderCellRenderProps<Item>
  transformBodyRow?: (props: RowRenderProps, item: Item, rowIndex: number) => RowRenderProps
  transformBodyCell?: (
    props: BodyCellRenderProps<Item>,
    column: Column<Item>,
    item: Item,
    columnIndex: number,
    columns: readonly Column<Item>[],
  ) => BodyCellRenderProps<Item>
}

export type PluginRecord<Item> = Readonly<Record<string, TablePlugin<Item>>>

export const VALID_TRANSFORM_KEYS: readonly (keyof TablePlugin)[] = [
  'transformScrollWrapper',
  'transformTable',
  'transformHeaderRow',
  'transformHeaderCell',
  'transformBodyRow',
  'transformBodyCell',
]

/** Hands a value from plugin to plugin. */
export function applyPlugins<Item, Value, Args extends unknown[]>(
  plugins: readonly TablePlugin<Item>[],
  getTransform: (plugin: TablePlugin<Item>) => ((value: Value, ...args: Args) => Value) | undefined,
  initial: Value,
  ...args: Args
): Value {
  let value = initial
  plugins.forEach((plugin, index) => {
    const transform = getTransform(plugin)
    if (!transform) return
    try {
      value = transform(value, ...args)
    } catch (error) {
      devError('Table', `Plugin at index ${index} threw in transform:`, error)
    }
  })
  return value
}

/** Tells the developer what of a plugin will never run. */
export function validatePlugin(name: string, plugin: object): void {
  const entries = Object.entries(plugin)
  const isValid = (key: string) => VALID_TRANSFORM_KEYS.some((valid) => valid === key)
  for (const [key, value] of entries) {
    if (!isValid(key)) {
      const valid = VALID_TRANSFORM_KEYS.join(', ')
      devWarn(
        'Table',
        `Plugin "${name}" has unknown key "${key}". Valid keys: ${valid}. This key will be ignored.`,
      )
    } else if (typeof value !== 'function') {
      devWarn('Table', `Plugin "${name}" has "${key}", which is not a function.`)
    }
  }
  if (!entries.some(([key, value]) => isValid(key) && typeof value === 'function')) {
    devWarn('Table', `Plugin "${name}" transforms nothing.`)
  }
}

export function arePluginRecordsEqual<Item>(a: PluginRecord<Item>, b: PluginRecord<Item>): boolean {
  const names = Object.keys(a)
  return names.length === Object.keys(b).length && names.every((name) => a[name] === b[name])
}

/** By name, so that the order never depends on how a record was put together. */
function sortPluginEntries<Item>(entries: [string, TablePlugin<Item>][]): [string, TablePlugin<Item>][] {
  return entries.toSorted(([one], [other]) => (one < other ? -1 : one > other ? 1 : 0))
}

const NO_PLUGINS = {}

/** The table's own plugins and the page's, as one list. It stays the same list until a plugin changes, since
 * every row is drawn anew for another. */
export function useBaseTablePlugins<Item>(
  basePlugins: readonly TablePlugin<Item>[],
  userPlugins: PluginRecord<Item> = NO_PLUGINS,
): readonly TablePlugin<Item>[] {
  const [last, setLast] = useState(() => mergePlugins(basePlugins, userPlugins))
  const isSameRecord =
    last.userPlugins === userPlugins || arePluginRecordsEqual(last.userPlugins, userPlugins)
  if (last.basePlugins === basePlugins && isSameRecord) return last.merged
  const next = mergePlugins(basePlugins, userPlugins)
  setLast(next)
  return next.merged
}

function mergePlugins<Item>(basePlugins: readonly TablePlugin<Item>[], userPlugins: PluginRecord<Item>) {
  const entries = sortPluginEntries(Object.entries(userPlugins))
  for (const [name, plugin] of entries) validatePlugin(name, plugin)
  return { basePlugins, userPlugins, merged: [...basePlugins, ...entries.map(([, plugin]) => plugin)] }
}
