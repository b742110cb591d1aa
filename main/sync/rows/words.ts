import { createHash } from 'node:crypto'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import { type EntityPayload, type EntityTable, METADATA_ENTITY_REGISTRY } from '../outbox/index.ts'

const TABLES = Object.keys(AUTHOR_WORDS) as EntityTable[]
const byTable = <Value>(of: (table: EntityTable) => Value) =>
  Object.fromEntries(TABLES.map((table) => [table, of(table)])) as Record<EntityTable, Value>

/**
 * The columns with an author's words, in parts that go together. That a state or a relation is over stands in a column of its
 * own, which says nothing beside another one's words.
 */
const PARTS = byTable((table): string[][] =>
  METADATA_ENTITY_REGISTRY[table].columns.includes('action')
    ? [[...AUTHOR_WORDS[table], 'action']]
    : AUTHOR_WORDS[table].map((column) => [column]),
)
const COLUMNS = byTable((table) => PARTS[table].flat())

const saysSame = (columns: readonly string[], one: EntityPayload, other: EntityPayload): boolean =>
  columns.every((column) => (one[column] ?? '') === (other[column] ?? ''))

/** The author's words in a row, as far as they came: an older program does not send every column. */
export const sentWordsOf = (
  table: EntityTable,
  row: EntityPayload,
  columns: readonly string[] = COLUMNS[table],
): EntityPayload =>
  Object.fromEntries(
    columns.filter((column) => row[column] !== undefined).map((column) => [column, row[column]]),
  )

/** By which a row is known to say the same as another one. */
export const wordsDigest = (table: EntityTable, row: EntityPayload): string =>
  createHash('sha1')
    .update(JSON.stringify(COLUMNS[table].map((column) => row[column] ?? '')))
    .digest('base64')

export const hasSameWords = (table: EntityTable, one: EntityPayload, other: EntityPayload): boolean =>
  saysSame(COLUMNS[table], one, other)

interface Versions {
  mine: EntityPayload
  theirs: EntityPayload
  /** The digest of what both have come from; null when nobody knows. */
  before: string | null
}

/**
 * Two computers have changed one row, and only one of them its words: a chapter was moved here and renamed there. Answers
 * the row that has both changes. Nothing when both have written, or neither.
 */
export function joinRows(table: EntityTable, { mine, theirs, before }: Versions): EntityPayload | undefined {
  if (before === null || hasSameWords(table, mine, theirs)) return undefined
  const haveIWritten = wordsDigest(table, mine) !== before
  if (!haveIWritten) return { ...mine, ...sentWordsOf(table, theirs) }
  return wordsDigest(table, theirs) === before ? { ...theirs, ...sentWordsOf(table, mine) } : undefined
}

/** The row with what has become of the words `before`, wherever it still says those. */
export function followWords(
  table: EntityTable,
  row: EntityPayload,
  { before, after }: { before: EntityPayload; after: EntityPayload },
): EntityPayload {
  const same = PARTS[table].filter((columns) => saysSame(columns, row, before)).flat()
  return { ...row, ...sentWordsOf(table, after, same) }
}
