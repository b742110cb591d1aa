/*
 * Answers the requests of the pages for memories, both those of the author and those of one novel.
 * Each request is checked by a zod schema and then runs as a read, or as a write transaction
 * wrapped in `surfacingLedgerRefusals`. The writes that store text pass `AUTHOR` as the source, so
 * they carry no evidence. Updates first compare what the page had seen with what is stored.
 */
import { z } from 'zod'
import type { MemoryRequests } from '../../../shared/story/index.ts'
import { answer, noInput, requireSeen, surfacingLedgerRefusals } from '../../ipc/index.ts'
import type { Connection, DatabaseAccessor } from '../../runtime/index.ts'
import {
  createAgentMemory,
  deleteAgentMemory,
  findAgentMemory,
  listAgentMemories,
  updateAgentMemory,
} from './agent-memories.ts'
import { AUTHOR } from './evidence.ts'
import {
  createUserMemory,
  deleteUserMemory,
  findUserMemory,
  getUserMemorySummary,
  listUserMemories,
  updateUserMemory,
} from './user-memories.ts'

const id = z.string().max(200)
/** The budgets refuse what is too long, and say so. */
const content = z.string().max(100_000)

/**
 * With `satisfies`, a schema that drifts from the shared request type fails to compile.
 */
type InputOf<K extends keyof MemoryRequests> = z.ZodType<MemoryRequests[K]['input']>

const createInput = z.object({
  projectId: id,
  content,
  visibleFromChapterId: id.nullish(),
  source: id.optional(),
  sourceChapterId: id.nullish(),
}) satisfies InputOf<'agentMemoryCreate'>

/**
 * `before` holds the content that the page was showing when the edit began; it is optional, as is
 * the new content.
 */
const updateUserInput = z.object({
  id,
  content: content.optional(),
  before: z.object({ content: content.optional() }).optional(),
})

const updateInput = z.object({
  ...updateUserInput.shape,
  visibleFromChapterId: id.nullish(),
}) satisfies InputOf<'agentMemoryUpdate'>

/** What pages write comes from the author, who need not prove anything. */
export function registerMemoryHandlers(getDatabase: DatabaseAccessor): void {
  // The accessor is called anew for each request, so no handler holds on to a database.
  const read = <T>(task: (connection: Connection) => T): T => getDatabase().read(task)
  const write = <T>(task: (connection: Connection) => T) =>
    surfacingLedgerRefusals(() => getDatabase().writeTransaction(task))

  answer('userMemoryList', noInput, () => read(listUserMemories))
  answer('userMemorySummary', noInput, () => read(getUserMemorySummary))
  answer('userMemoryCreate', z.object({ content }), (input) =>
    write((connection) => createUserMemory(connection, input.content, AUTHOR)),
  )
  answer('userMemoryUpdate', updateUserInput, (input) =>
    write((connection) => {
      // Runs in the same transaction as the update, so no other write can slip in between
      // comparing and storing. A memory that is gone is compared as an empty record.
      requireSeen(input.before, findUserMemory(connection, input.id) ?? {})
      return updateUserMemory(connection, input.id, input.content, AUTHOR)
    }),
  )
  answer('userMemoryDelete', z.object({ id }), (input) =>
    write((connection) => deleteUserMemory(connection, input.id)),
  )
  answer('agentMemoryList', z.object({ projectId: id }), ({ projectId }) =>
    read((connection) => listAgentMemories(connection, projectId)),
  )
  // `input.source` is just a label stored in the row; `AUTHOR` is what the provenance is saved
  // from.
  answer('agentMemoryCreate', createInput, (input) =>
    write((connection) => createAgentMemory(connection, input, AUTHOR)),
  )
  answer('agentMemoryUpdate', updateInput, (input) =>
    write((connection) => {
      requireSeen(input.before, findAgentMemory(connection, input.id) ?? {})
      // The input goes on whole, because the update tells an absent `visibleFromChapterId` from
      // null.
      return updateAgentMemory(connection, input.id, input, AUTHOR)
    }),
  )
  answer('agentMemoryDelete', z.object({ id }), (input) =>
    write((connection) => deleteAgentMemory(connection, input.id)),
  )
}
