import type { ReactNode } from 'react'

/** A width that is a share of what fixed columns leave, and never less than a floor. */
interface ProportionalWidth {
  type: 'proportional'
  value: number
  /** In CSS pixels. */
  minWidth?: number
}

type ColumnWidth = { type: 'pixel'; value: number } | ProportionalWidth

export interface Column<Item> {
  /** The field of an item that the column shows; it also names the column. */
  key: string
  header: ReactNode
  /** Absent, one share without a floor. */
  width?: ColumnWidth
  align?: 'start' | 'center' | 'end'
  renderCell?: (item: Item) => ReactNode
}

export const DEFAULT_MIN_COLUMN_WIDTH = 80

export function pixel(value: number): ColumnWidth {
  return { type: 'pixel', value }
}

export function proportional(
  value = 1,
  { minWidth = DEFAULT_MIN_COLUMN_WIDTH }: { minWidth?: number } = {},
): ProportionalWidth {
  if (!(value > 0)) throw new RangeError(`A column cannot take a share of ${value}`)
  return { type: 'proportional', value, minWidth }
}

interface ColumnStyle {
  width?: string
  minWidth?: string
}

interface ResolvedColumnWidths {
  /** By column key. */
  styles: Map<string, ColumnStyle>
  /** The width in CSS pixels at which every column has reached its floor. */
  tableMinWidth: number
}

export function resolveColumnWidths(
  columns: readonly Pick<Column<never>, 'key' | 'width'>[],
): ResolvedColumnWidths {
  let fixed = 0
  let shares = 0
  const floors: { share: number; floor: number }[] = []
  for (const { width } of columns) {
    if (width?.type === 'pixel') {
      fixed += width.value
      continue
    }
    const share = width?.value ?? 1
    shares += share
    floors.push({ share, floor: width ? (width.minWidth ?? DEFAULT_MIN_COLUMN_WIDTH) : 0 })
  }
  const needed = Math.max(0, ...floors.map(({ share, floor }) => (floor * shares) / share))

  const styles = new Map<string, ColumnStyle>()
  for (const { key, width } of columns) {
    if (width?.type === 'pixel') {
      styles.set(key, { width: `${width.value}px`, minWidth: `${width.value}px` })
      continue
    }
    styles.set(key, {
      width: `${((width?.value ?? 1) / shares) * 100}%`,
      ...(width && { minWidth: `${width.minWidth ?? DEFAULT_MIN_COLUMN_WIDTH}px` }),
    })
  }
  return { styles, tableMinWidth: fixed + needed }
}
