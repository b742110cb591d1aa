import { createHash } from 'node:crypto'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import type { EntityPayload, EntityTable } from '../outbox/index.ts'

/** The author's words in a row, as far as it has any. */
const wordsOf = (table: EntityTable, row: EntityPayload): EntityPayload =>
  Object.fromEntries(AUTHOR_WORDS[table].map((column) => [column, row[column] ?? '']))

/** Those that came: an older program does not send every column. */
const sentWordsOf = (table: EntityTable, row: EntityPayload): EntityPayload =>
  Object.fromEntries(
    AUTHOR_WORDS[table].filter((column) => row[column] !== undefined).map((column) => [column, row[column]]),
  )

/** By which a row is known to say the same as another one. */
export const wordsDigest = (table: EntityTable, row: EntityPayload): string =>
  createHash('sha1')
    .update(JSON.stringify(Object.values(wordsOf(table, row))))
    .digest('base64')

export const hasSameWords = (table: EntityTable, one: EntityPayload, other: EntityPayload): boolean =>
  AUTHOR_WORDS[table].every((column) => (one[column] ?? '') === (other[column] ?? ''))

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
