/** The text of a field, for a column that draws nothing of its own. What has no plain text shows nothing. */
export function defaultCellRenderer(item: object, key: string): string {
  const value = fieldOf(item, key)
  if (value instanceof Date) return value.toISOString()
  return PLAIN_TYPES.has(typeof value) ? String(value) : ''
}

const PLAIN_TYPES = new Set(['string', 'number', 'boolean', 'bigint'])

export function fieldOf(item: object, key: string): unknown {
  return (item as Record<string, unknown>)[key]
}
