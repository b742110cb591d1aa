import { createHash } from 'node:crypto'

/** One text for equal values, whatever the order of their members: lists in order, keys sorted, nothing that is absent. */
export function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${stableStringify(member)}`)
  return `{${members.join(',')}}`
}

export const digestOf = (value: unknown): string =>
  createHash('sha256').update(stableStringify(value)).digest('hex')
