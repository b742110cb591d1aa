/*
 * Settles the meaning of a tool call once per run and call id, and keeps it as JSON in
 * agent_tool_intents. A first request runs the caller's preparation outside any transaction,
 * inserts the outcome, then reads the row back; later requests get the stored outcome without
 * preparing again. Values and refusals share one row format, and refusals are thrown again as
 * DocumentError when read. A separate reader looks a value up without preparing or throwing a
 * stored refusal.
 */
import type { Connection, LocalDatabase } from '../../runtime/index.ts'
import { mayPropose, NOT_STORABLE, type ToolInstance } from '../record/index.ts'
import { mutationIdentity } from './identity.ts'
import { DocumentError, documentFailure, type Refusal } from './refusals.ts'

/** What a call turned out to mean, or why it can't be done. */
type FrozenToolIntent<T> = { value: T } | { failure: Refusal }

/**
 * What a writing call means is worked out once and stored: the author decides on it, and it alone is written, whatever
 * has changed meanwhile. A refusal is frozen, too.
 */
export async function frozenToolIntent<T>(
  database: LocalDatabase,
  call: Pick<ToolInstance, 'id' | 'runId' | 'toolName'>,
  input: unknown,
  prepare: () => T | Promise<T>,
): Promise<T> {
  const inputHash = mutationIdentity(input, call.runId)
  const known = database.read((db) => readIntent<T>(db, call, inputHash))
  if (known) return thawed(known)
  // Two callers can both get here before a row exists, so preparing may happen twice, though only
  // one outcome is kept.
  const prepared = await resolved(prepare)
  return thawed(
    await database.writeTransaction((connection) => {
      const intent = mayPropose(connection, call, prepared) ? prepared : { failure: NOT_STORABLE }
      connection
        .prepare(
          `INSERT INTO agent_tool_intents (run_id, call_id, tool_name, input_hash, resolved_json)
           VALUES (?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
        )
        .run(call.runId, call.id, call.toolName, inputHash, JSON.stringify(intent))
      // Reading back returns the row that won if another insert came first, and gives the first
      // caller the same JSON-parsed shape as later ones.
      return readIntent<T>(connection, call, inputHash)!
    }),
  )
}

async function resolved<T>(prepare: () => T | Promise<T>): Promise<FrozenToolIntent<T>> {
  try {
    return { value: await prepare() }
  } catch (error) {
    const failure = documentFailure(error)
    // A fault is not stored, so the next request with this call id prepares again.
    if (!failure) throw error
    return { failure }
  }
}

function thawed<T>(intent: FrozenToolIntent<T>): T {
  if ('value' in intent) return intent.value
  const { code, message, ...details } = intent.failure
  throw new DocumentError(code, message, details)
}

function readIntent<T>(
  connection: Connection,
  { id, runId, toolName }: Pick<ToolInstance, 'id' | 'runId' | 'toolName'>,
  inputHash: string,
): FrozenToolIntent<T> | undefined {
  const row = connection
    .prepare(
      `SELECT tool_name AS toolName, input_hash AS inputHash, resolved_json AS resolved
       FROM agent_tool_intents WHERE run_id = ? AND call_id = ?`,
    )
    .get(runId, id) as { toolName: string; inputHash: string; resolved: string } | undefined
  if (!row) return undefined
  // A reused call id must carry the same tool and input; otherwise it would receive an outcome
  // worked out for something else.
  if (row.toolName !== toolName || row.inputHash !== inputHash)
    throw new DocumentError('CALL_ID_CONFLICT', 'This call identity already belongs to different input.')
  return JSON.parse(row.resolved) as FrozenToolIntent<T>
}

/** What a call was found to mean, if anybody has asked; a refusal means nothing. */
export function storedToolIntent<T>(connection: Connection, { id, runId }: ToolInstance): T | undefined {
  const resolved = connection
    .prepare('SELECT resolved_json FROM agent_tool_intents WHERE run_id = ? AND call_id = ?')
    .pluck()
    .get(runId, id) as string | undefined
  const intent = resolved === undefined ? undefined : (JSON.parse(resolved) as FrozenToolIntent<T>)
  // A missing row and a frozen refusal both give undefined, so callers can't tell them apart here.
  return intent && 'value' in intent ? intent.value : undefined
}
