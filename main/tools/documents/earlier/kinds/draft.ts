import type { ChangedField, ChangedFieldName } from '../../../../../shared/assistant/index.ts'
import { isRecord } from '../../../../../shared/json.ts'
import { shownField } from '../../../world/fields.ts'
import { parseDocumentYaml } from '../../../yaml/parse.ts'

/** What an earlier version has stored of something that was to be made, changed or deleted. */
export interface StoredDraft {
  id: string
  kind: string
  operation: 'create' | 'update' | 'delete'
  projectId: string | null
  targetPath: string
  content: string
}

export type Fields = Record<string, unknown>

const MAX_CHARS = 1_000_000

export function fieldsIn({ content }: Pick<StoredDraft, 'content'>): Fields {
  const value = parseDocumentYaml(content, MAX_CHARS)
  return isRecord(value) ? value : {}
}

export const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : [])

export const textIn = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** The id that stands behind this folder of its address. */
export const idIn = ({ targetPath }: Pick<StoredDraft, 'targetPath'>, folder: string): string =>
  decodeURIComponent(targetPath.split(`/${folder}/`)[1]?.split('/')[0] ?? '')

/** A field that the draft names; with `now`, also what it would replace. Null empties it. */
export function draftField(
  field: ChangedFieldName,
  given: unknown,
  now?: { before: string | number | readonly string[] | null | undefined },
): ChangedField[] {
  const isValue = (value: unknown): value is string | number =>
    typeof value === 'string' || typeof value === 'number'
  if (given === null) return shownField(field, '', now)
  if (Array.isArray(given)) return shownField(field, given.filter(isValue).map(String), now)
  return isValue(given) ? shownField(field, given, now) : []
}
