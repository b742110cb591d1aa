import type { RefusalReason } from '../../../shared/requests/index.ts'
import { CONTEXT_MEMORY_BUDGETS } from '../../../shared/story/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'

/** Of all that the author writes, or of one novel. */
export type MemoryScope = keyof typeof CONTEXT_MEMORY_BUDGETS

/** Its message also tells the assistant's model what to do instead. */
export class MemoryBudgetExceededError extends AppIpcError {
  override readonly name = 'MemoryBudgetExceededError'

  constructor(
    reason: RefusalReason,
    limit: number,
    message: string,
    /** The same for models of authors who read no Chinese. */
    readonly english: string,
  ) {
    super('VALIDATION_FAILED', message, { reason, limit })
  }
}

const CONTENTS = {
  user: 'SELECT id, content FROM user_memories WHERE deleted_at IS NULL',
  project: 'SELECT id, content FROM agent_memories WHERE deleted_at IS NULL AND project_id = @projectId',
}

/** The characters of all live memories of the scope. SQLite would count an emoji as one, and the budget does not. */
export function countMemoryChars(
  connection: Connection,
  { scope, projectId, exceptId }: { scope: MemoryScope; projectId: string | null; exceptId?: string },
): { count: number; usedChars: number } {
  const memories = statement(connection, CONTENTS[scope]).all({ projectId }) as {
    id: string
    content: string
  }[]
  const counted = memories.filter(({ id }) => id !== exceptId)
  return {
    count: counted.length,
    usedChars: counted.reduce((total, { content }) => total + content.length, 0),
  }
}

/**
 * Refuses what would not fit into the assistant's context with everything else of its scope. A memory that gets no longer may
 * always be changed: two computers can have stored more than fits.
 */
export function assertStoredMemoryBudget(
  connection: Connection,
  input: { scope: MemoryScope; projectId: string | null; content: string; exceptId?: string },
): void {
  const { maxContextChars, maxEntryChars } = CONTEXT_MEMORY_BUDGETS[input.scope]
  const { usedChars } = countMemoryChars(connection, input)
  const { length: incoming } = input.content.trim()
  const ownChars = countMemoryChars(connection, { ...input, exceptId: undefined }).usedChars - usedChars
  if (incoming > maxEntryChars) {
    throw new MemoryBudgetExceededError(
      'memory_too_long',
      maxEntryChars,
      `单条记忆不能超过 ${maxEntryChars} 字符（当前 ${incoming}），请精简后再写入。`,
      `A memory has up to ${maxEntryChars} characters, and this one ${incoming}. Quote less.`,
    )
  }
  if (incoming > ownChars && usedChars + incoming > maxContextChars) {
    throw new MemoryBudgetExceededError(
      'memories_full',
      maxContextChars,
      `记忆预算已满（已用 ${usedChars}/${maxContextChars} 字符，新增需 ${incoming}）。请把新事实合并进一条现有记忆（用 memoryId 修订），而不是新增。`,
      `The memories are full: ${usedChars} of ${maxContextChars} characters, and this one needs ${incoming}. Change one that there is with action "update" instead.`,
    )
  }
}
