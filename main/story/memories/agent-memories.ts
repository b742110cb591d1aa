/*
 * Stores the memories of one novel in `agent_memories` and keeps the provenance of each beside it.
 * Every write runs in a transaction, so a memory and its provenance change together or not at all.
 * Creating and updating check the character budget before they touch the row, and then return the
 * memory as it is read back. Reads leave deleted rows out and attach the provenance to each row.
 */
import type { AgentMemory, MemoryRequests } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, runInTransaction, statement, systemEnv } from '../../runtime/index.ts'
import { tombstoneEntity } from '../../sync/outbox/index.ts'
import { optionalText } from '../given-text.ts'
import { reviseRow, saveRow } from '../synced-row.ts'
import { assertStoredMemoryBudget } from './budgets.ts'
import type { MemorySource } from './evidence.ts'
import { clearMemoryProvenance, readMemoryProvenance, saveMemoryProvenance } from './provenance.ts'

// What holds for one novel: from its beginning, or from one of its chapters on.

const MEMORIES = `
  SELECT id, project_id AS projectId, content, coalesce(source, 'manual') AS source,
    source_chapter_id AS sourceChapterId, visible_from_chapter_id AS visibleFromChapterId,
    created_at AS createdAt, updated_at AS updatedAt
  FROM agent_memories WHERE deleted_at IS NULL`

/**
 * The row as SQLite returns it: timestamps are still numbers, and the provenance is not there yet.
 */
type MemoryRow = Omit<AgentMemory, 'provenance' | 'createdAt' | 'updatedAt'> & {
  createdAt: number
  updatedAt: number
}

/**
 * Looks the provenance up once per row, by id and current content, and turns the timestamps into
 * the strings that `AgentMemory` has.
 */
const fromRow = (connection: Connection, row: MemoryRow): AgentMemory => ({
  ...row,
  provenance: readMemoryProvenance(connection, 'project', row.id, row.content),
  createdAt: String(row.createdAt),
  updatedAt: String(row.updatedAt),
})

/** The one changed last comes first. */
export function listAgentMemories(connection: Connection, givenProjectId: string): AgentMemory[] {
  const projectId = requireText(givenProjectId, 'Project ID is required.')
  // The id settles the order of memories changed in the same instant.
  const rows = statement(connection, `${MEMORIES} AND project_id = ? ORDER BY updated_at DESC, id`)
  return (rows.all(projectId) as MemoryRow[]).map((row) => fromRow(connection, row))
}

export function createAgentMemory(
  connection: Connection,
  input: MemoryRequests['agentMemoryCreate']['input'],
  source: MemorySource | null,
  { id: givenId }: { id?: string } = {},
  env: Env = systemEnv,
): AgentMemory {
  const projectId = requireText(input.projectId, 'Project ID is required.')
  const content = requireText(input.content, 'Content is required.')
  // A caller that must know the id beforehand can give it; otherwise a new one is made.
  const id = givenId ?? env.uuid()
  return runInTransaction(connection, () => {
    // Comes before the save, since a row already stored would be counted as used and then again as
    // incoming.
    assertStoredMemoryBudget(connection, { scope: 'project', projectId, content })
    const values = {
      content,
      source: input.source ?? 'manual',
      source_chapter_id: optionalText(input.sourceChapterId),
      visible_from_chapter_id: optionalText(input.visibleFromChapterId),
    }
    saveRow(connection, 'agent_memories', id, { identity: { project_id: projectId }, values }, env)
    saveMemoryProvenance(connection, 'project', id, content, source, env)
    return findAgentMemory(connection, id)!
  })
}

/** An absent field keeps what is stored; null takes the chapter away from which the memory holds. */
export function updateAgentMemory(
  connection: Connection,
  givenId: string,
  input: { content?: string; visibleFromChapterId?: string | null },
  source: MemorySource | null,
  env: Env = systemEnv,
): AgentMemory {
  const id = requireText(givenId, 'Agent Memory ID is required.')
  return runInTransaction(connection, () => {
    const stored = findAgentMemory(connection, id)
    if (!stored) throw refusal('gone', `Agent memory not found: ${id}`)
    const { projectId } = stored
    // An empty string is not replaced by `??`, so it reaches `requireText` instead of quietly
    // keeping the old text.
    const content = requireText(input.content ?? stored.content, 'Content cannot be empty.')
    // The default applies to undefined only, so null passes through and clears the chapter.
    const { visibleFromChapterId = stored.visibleFromChapterId } = input
    // `exceptId` takes the old text out of the sum. If it had 120 characters and the new one has
    // 100, the change passes the overall limit even when the novel is already over it.
    assertStoredMemoryBudget(connection, { scope: 'project', projectId, content, exceptId: id })
    const values = { content, visible_from_chapter_id: optionalText(visibleFromChapterId) }
    reviseRow(connection, 'agent_memories', id, values, env)
    // Moving only the chapter leaves the words as they were, so what they rest on stays too.
    if (input.content !== undefined) saveMemoryProvenance(connection, 'project', id, content, source, env)
    return findAgentMemory(connection, id)!
  })
}

export function deleteAgentMemory(
  connection: Connection,
  givenId: string,
  env: Env = systemEnv,
): { ok: true } {
  const id = requireText(givenId, 'Agent Memory ID is required.')
  // Tombstone and provenance go in one transaction, so that no provenance outlives its memory.
  runInTransaction(connection, () => {
    tombstoneEntity(connection, 'agent_memories', id, env)
    clearMemoryProvenance(connection, 'project', id)
  })
  return { ok: true }
}

export function findAgentMemory(connection: Connection, id: string): AgentMemory | null {
  // Searches by id alone, in whichever novel; callers that care must look at `projectId`.
  const row = statement(connection, `${MEMORIES} AND id = ?`).get(id) as MemoryRow | undefined
  return row ? fromRow(connection, row) : null
}
