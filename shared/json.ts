/** Whether a value is what JSON calls an object: neither a list nor null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What a text says that may be damaged, or no JSON at all: then undefined, which no JSON can say. */
export function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The members of a stored object. A text that is damaged, or holds something else, has none. */
export function parsedRecord(json: string | null): Record<string, unknown> {
  const value = parsedJson(json ?? '{}')
  return isRecord(value) ? value : {}
}

/** The entries of a stored list, likewise. */
export const parsedList = (json: string | null): unknown[] => listOf(parsedJson(json ?? '[]'))

/** The entries of a value that should be a list. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** One text for equal values, whatever the order of their members: lists in order, keys sorted, nothing that is absent. */
export function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  const record = value as Record<string, unknown>
  const members: string[] = []
  for (const key of Object.keys(record).sort())
    if (record[key] !== undefined) members.push(`${JSON.stringify(key)}:${stableStringify(record[key])}`)
  return `{${members.join(',')}}`
}
