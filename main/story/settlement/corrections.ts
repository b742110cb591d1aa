import { type Connection, statement } from '../../runtime/index.ts'
import type { ChangesetSection } from './changeset.ts'
import type { RemovedRecord } from './removed-records.ts'

// What the author has changed or taken back shows by its time, which is later than the chapter's last settlement. A
// settlement that leaves it alone would end that, and the next one could overwrite it unasked: so it is noted here.

export interface Correction {
  section: ChangesetSection
  key: string[]
  /** What the record said, in words, when the author has taken it back. */
  removed: string | null
}

export const recordKey = (section: ChangesetSection, key: readonly string[]): string =>
  JSON.stringify([section, ...key])

export function readCorrections(
  connection: Connection,
  chapterId: string,
): { changed: ReadonlySet<string>; removed: RemovedRecord[] } {
  const rows = statement(
    connection,
    `SELECT section, record_key AS key, removed_record AS removed FROM chapter_corrections
     WHERE chapter_id = ? ORDER BY section, record_key`,
  ).all(chapterId) as { section: ChangesetSection; key: string; removed: string | null }[]
  const corrections = rows.map((row) => ({ ...row, key: JSON.parse(row.key) as string[] }))
  return {
    changed: new Set(
      corrections
        .filter(({ removed }) => removed === null)
        .map(({ section, key }) => recordKey(section, key)),
    ),
    removed: corrections.flatMap(({ section, key, removed }) =>
      removed === null ? [] : { section, key, was: removed },
    ),
  }
}

/** Those that a settlement has left as they are; all others of the chapter are settled with it. */
export function writeCorrections(
  connection: Connection,
  chapterId: string,
  corrections: readonly Correction[],
): void {
  statement(connection, 'DELETE FROM chapter_corrections WHERE chapter_id = ?').run(chapterId)
  const insert = statement(connection, 'INSERT OR IGNORE INTO chapter_corrections VALUES (?, ?, ?, ?)')
  for (const { section, key, removed } of corrections)
    insert.run(chapterId, section, JSON.stringify(key), removed)
}
