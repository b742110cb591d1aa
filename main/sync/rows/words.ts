import { createHash, hash } from 'node:crypto'
import { parsedRecord } from '../../../shared/json.ts'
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

const isEmpty = (value: unknown) => !value || value === '[]' || value === '{}'
const digestOf = (value: unknown) => hash('sha1', JSON.stringify(value), 'base64').slice(0, 12)

/** Keys and times say nothing, and chapters are numbered anew whenever one before them goes. */
const NO_CHOICE = /^(id|version|content_hash|updated_by_device_id|deleted_at|created_at|updated_at)$/
/** What an author chooses in a row, beside the words. */
const CHOICES = byTable((table) =>
  METADATA_ENTITY_REGISTRY[table].columns
    .filter((column) => !NO_CHOICE.test(column) && !COLUMNS[table].includes(column))
    .filter((column) => table !== 'chapters' || column !== 'order_index')
    .toSorted(),
)
/** Under this name stands the digest of all choices. */
const CHOSEN = ''

const digestOfChoices = (table: EntityTable, row: EntityPayload): string =>
  digestOf(
    CHOICES[table].flatMap((column) =>
      isEmpty(row[column]) ? [] : [column, Number(row[column]) || row[column]],
    ),
  )

/**
 * By which it is known later what a row said: a digest of each column with words, and one of its choices. An empty column has
 * none, so that one that joins the table changes nothing.
 */
export function wordsDigest(table: EntityTable, row: EntityPayload): string {
  const digests: Record<string, string> = { [CHOSEN]: digestOfChoices(table, row) }
  for (const column of COLUMNS[table]) if (!isEmpty(row[column])) digests[column] = digestOf(row[column])
  return JSON.stringify(digests)
}

/** Earlier versions kept one digest of all words. */
const earlierDigest = (table: EntityTable, row: EntityPayload): string =>
  createHash('sha1')
    .update(JSON.stringify(COLUMNS[table].map((column) => row[column] ?? '')))
    .digest('base64')

/** Whether a row still has the words of which this is the digest. Null when nobody knows. */
export function hasWordsOf(table: EntityTable, row: EntityPayload, digest: string | null): boolean {
  if (digest === null) return false
  if (!digest.startsWith('{')) return digest === earlierDigest(table, row)
  const known = parsedRecord(digest)
  return COLUMNS[table].every((column) => isSame(row[column], known[column]))
}

const isSame = (value: unknown, digest: unknown) =>
  isEmpty(value) ? digest === undefined : digest === digestOf(value)

export const hasSameWords = (table: EntityTable, one: EntityPayload, other: EntityPayload): boolean =>
  saysSame(COLUMNS[table], one, other)

interface Versions {
  mine: EntityPayload
  theirs: EntityPayload
  /** The digest of what both have come from; null when nobody knows. */
  before: string | null
}

/**
 * Two computers have changed one row. Each text comes from whoever changed it, and from the other one where that one has emptied it;
 * all else from whoever has changed any of that. `contested` are the columns in which both have written: there it says mine.
 */
export function joinRows(
  table: EntityTable,
  { mine, theirs, before }: Versions,
): { row: EntityPayload; contested: string[] } {
  const known = before?.startsWith('{') ? parsedRecord(before) : undefined
  const hasWritten = (row: EntityPayload, columns: readonly string[]) =>
    known ? !columns.every((column) => isSame(row[column], known[column])) : !hasWordsOf(table, row, before)
  const haveChosen = [mine, theirs].map((row) => known?.[CHOSEN] !== digestOfChoices(table, row))
  const isLater = (theirs.version as number) > (mine.version as number)
  const takesTheirChoices = haveChosen[0] === haveChosen[1] ? isLater : haveChosen[1]
  const row = { ...(takesTheirChoices ? theirs : mine), ...sentWordsOf(table, mine) }
  const contested: string[] = []
  for (const columns of PARTS[table]) {
    if (saysSame(columns, mine, theirs)) continue
    const [haveI, haveThey] = [mine, theirs].map((side) => hasWritten(side, columns))
    const [isMineEmpty, isTheirsEmpty] = [mine, theirs].map((side) =>
      columns.every((column) => isEmpty(side[column])),
    )
    const takesTheirs = haveI === haveThey ? isMineEmpty : haveThey
    if (takesTheirs) Object.assign(row, sentWordsOf(table, theirs, columns))
    else if (haveI === haveThey && !isTheirsEmpty) contested.push(...columns)
  }
  return { row, contested }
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
