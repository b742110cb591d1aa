import type { ChangedField, ChangedFieldName } from '../../../shared/assistant/index.ts'

type Value = string | number | readonly string[] | null | undefined

const textOf = (value: Value): string =>
  typeof value === 'object' && value !== null ? value.join(' · ') : String(value ?? '')

/**
 * What the card shows of one field; nothing of a field that was left out. `known` is what it takes the place of, and absent
 * for something new.
 */
export function shownField(field: ChangedFieldName, after: Value, known?: { before: Value }): ChangedField[] {
  if (after === undefined || after === null || (!known && textOf(after) === '')) return []
  return [{ field, ...(known && { before: textOf(known.before) }), after: textOf(after) }]
}
