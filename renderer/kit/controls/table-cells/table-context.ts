import { createContext, useContext } from 'react'

export type TableDensity = 'compact' | 'balanced' | 'spacious'
type TableDividers = 'rows' | 'columns' | 'grid'

/** What a table tells its rows and cells. */
export interface TableSettings {
  density: TableDensity
  dividers: TableDividers
  isStriped: boolean
  hasHover: boolean
  verticalAlign: 'top' | 'middle' | 'bottom'
  /** What becomes of text that is wider than its column. */
  textOverflow: 'wrap' | 'truncate'
}

export const TableContext = createContext<TableSettings | undefined>(undefined)

/** The settings of the table around a row or cell; nothing outside a table. */
export function useTableContext(): TableSettings | undefined {
  return useContext(TableContext)
}
