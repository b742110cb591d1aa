import { defaultCellRenderer, fieldOf } from './cell-text.ts'
import { proportional, type Column } from './columns.ts'

/** How many items tell what the columns hold. */
const SAMPLE_SIZE = 5
/** The usual width of a letter, and the least of a column, in CSS pixels. */
const PX_PER_CHAR = 8
const MIN_COLUMN_FLOOR = 60

/** Columns for data that nobody has described: one for each field, as wide as its content needs. */
export function generateColumns<Item extends object>(data: readonly Item[]): Column<Item>[] {
  const [first] = data
  if (!first) return []
  const sample = data.slice(0, SAMPLE_SIZE)
  return Object.keys(first).map((key) => {
    const header = capitalize(key)
    const longest = (measure: (item: Item) => number) => Math.max(header.length, ...sample.map(measure))
    const content = longest((item) => defaultCellRenderer(item, key).length)
    const word = longest((item) => longestWord(fieldOf(item, key)))
    const minWidth = Math.max(word * PX_PER_CHAR, MIN_COLUMN_FLOOR)
    return { key, header, width: proportional(content <= 6 ? 1 : content <= 15 ? 2 : 3, { minWidth }) }
  })
}

function capitalize(key: string): string {
  return key.charAt(0).toUpperCase() + key.slice(1)
}

/** The letters that cannot be broken over two lines. */
export function longestWord(value: unknown): number {
  if (typeof value !== 'string' && typeof value !== 'number' && typeof value !== 'boolean') return 0
  return Math.max(
    ...String(value)
      .split(/[ \t\n]/)
      .map(({ length }) => length),
  )
}
