/*
 * Stores the memories that belong to no single novel. A write checks its input first, then runs in
 * one transaction: the budget check, the synced row, the provenance, and finally a fresh read that
 * becomes the result. Provenance lives in a table of its own and is matched to the content by
 * hash, so both have to be written together.
 */
import type { UserMemory, UserMemorySummary } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, runInTransaction, statement, systemEnv } from '../../runtime/index.ts'
import { tombstoneEntity } from '../../sync/outbox/index.ts'
import { reviseRow, saveRow } from '../synced-row.ts'
import { assertStoredMemoryBudget, countMemoryChars } from './budgets.ts'
import type { MemorySource } from './evidence.ts'
import { clearMemoryProvenance, readMemoryProvenance, saveMemoryProvenance } from './provenance.ts'

// What holds for all that the author writes.

const MEMORIES = 'SELECT id, content, created_at, updated_at FROM user_memories WHERE deleted_at IS NULL'

interface MemoryRow {
  id: string
  content: string
  created_at: number
  updated_at: number
}

/**
 * The content goes along because the provenance only counts for the very words it was recorded
 * for. Times leave as strings, though they are stored as numbers.
 */
const fromRow = (connection: Connection, { id, content, created_at, updated_at }: MemoryRow): UserMemory => ({
  id,
  content,
  provenance: readMemoryProvenance(connection, 'user', id, content),
  createdAt: String(created_at),
  updatedAt: String(updated_at),
})

/** The one changed last comes first. */
export const listUserMemories = (connection: Connection): UserMemory[] =>
  (statement(connection, `${MEMORIES} ORDER BY updated_at DESC, id`).all() as MemoryRow[]).map((row) =>
    fromRow(connection, row),
  )

export const getUserMemorySummary = (connection: Connection): UserMemorySummary =>
  countMemoryChars(connection, { scope: 'user', projectId: null })

export function createUserMemory(
  connection: Connection,
  givenContent: string,
  source: MemorySource | null,
  { id: givenId }: { id?: string } = {},
  env: Env = systemEnv,
): UserMemory {
  const content = requireText(givenContent, 'Content is required.')
  const id = givenId ?? env.uuid()
  return runInTransaction(connection, () => {
    // Stands before the write, so that a refused memory leaves neither a row nor an outbox entry
    // behind.
    assertStoredMemoryBudget(connection, { scope: 'user', projectId: null, content })
    saveRow(connection, 'user_memories', id, { values: { content } }, env)
    saveMemoryProvenance(connection, 'user', id, content, source, env)
    return findUserMemory(connection, id)!
  })
}

/** Without new content only its time changes. */
export function updateUserMemory(
  connection: Connection,
  givenId: string,
  givenContent: string | undefined,
  source: MemorySource | null,
  env: Env = systemEnv,
): UserMemory {
  const id = requireText(givenId, 'User Memory ID is required.')
  return runInTransaction(connection, () => {
    const stored = findUserMemory(connection, id)
    if (!stored) throw refusal('gone', `User memory not found: ${id}`)
    // Only undefined falls back to the stored words; a blank string is given content and is
    // refused.
    const content = requireText(givenContent ?? stored.content, 'Content cannot be empty.')
    // `exceptId` names the memory whose old words the new content replaces.
    assertStoredMemoryBudget(connection, { scope: 'user', projectId: null, content, exceptId: id })
    reviseRow(connection, 'user_memories', id, { content }, env)
    // Without new content the recorded hash still fits, so the origin is left alone. With new
    // content and a null source the old origin is removed.
    if (givenContent !== undefined) saveMemoryProvenance(connection, 'user', id, content, source, env)
    return findUserMemory(connection, id)!
  })
}

export function deleteUserMemory(
  connection: Connection,
  givenId: string,
  env: Env = systemEnv,
): { ok: true } {
  const id = requireText(givenId, 'User Memory ID is required.')
  // The row only becomes a tombstone, so its provenance has to be removed explicitly, in the same
  // transaction.
  runInTransaction(connection, () => {
    tombstoneEntity(connection, 'user_memories', id, env)
    clearMemoryProvenance(connection, 'user', id)
  })
  return { ok: true }
}

/**
 * Null for a deleted memory as well as for an unknown one.
 */
export function findUserMemory(connection: Connection, id: string): UserMemory | null {
  const row = statement(connection, `${MEMORIES} AND id = ?`).get(id) as MemoryRow | undefined
  return row ? fromRow(connection, row) : null
}
