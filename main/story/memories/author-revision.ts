import { type Connection, statement } from '../../runtime/index.ts'

/**
 * Counts what the author has said, in messages, answers and memories of their own. Each text keeps the number it
 * got, so that the assistant can't overwrite a memory with words that are older than it. Runs in the write that
 * stores the text.
 */
export function advanceMemoryAuthorRevision(connection: Connection): number {
  const row = statement(
    connection,
    `INSERT INTO memory_author_revision (id, revision) VALUES (1, 1)
     ON CONFLICT (id) DO UPDATE SET revision = revision + 1 RETURNING revision`,
  ).get() as { revision: number }
  return row.revision
}
