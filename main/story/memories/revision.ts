/*
 * Reads a memory together with a hash that stands for its present state, so that a caller can tell
 * later whether it is still the same.
 */
import { type Connection, statement } from '../../runtime/index.ts'
import type { MemoryScope } from './budgets.ts'
import { memoryEvidenceHash } from './evidence.ts'

/**
 * The left join keeps memories without recorded provenance; their provenance columns are null and
 * enter the hash as such.
 */
const MEMORIES = {
  user: `SELECT m.id, m.content, m.updated_at, NULL AS anchor, p.content_hash, actor, evidence_json, author_revision
         FROM user_memories m LEFT JOIN memory_provenance p ON p.user_memory_id = m.id`,
  project: `SELECT m.id, m.content, m.updated_at, m.visible_from_chapter_id AS anchor, p.content_hash, actor,
              evidence_json, author_revision
            FROM agent_memories m LEFT JOIN memory_provenance p ON p.project_memory_id = m.id`,
} satisfies Record<MemoryScope, string>

/** Another one after any change of the memory or of what it rests on. Null: there is no such memory any more. */
export function readMemoryRevision(
  connection: Connection,
  scope: MemoryScope,
  memoryId: string,
): { id: string; content: string; baseRevision: string } | null {
  const row = statement(connection, `${MEMORIES[scope]} WHERE m.id = ? AND m.deleted_at IS NULL`).get(
    memoryId,
  ) as { id: string; content: string } | undefined
  if (!row) return null
  const { id, content } = row
  // The hash covers the row just as it was selected, so adding, renaming or reordering columns
  // above gives every memory another revision.
  return { id, content, baseRevision: memoryEvidenceHash(JSON.stringify({ scope, ...row })) }
}
