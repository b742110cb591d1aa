import { createHash } from 'node:crypto'
import { type Connection, type LocalDatabase, statement, systemEnv } from '../../runtime/index.ts'
import type { ToolInstance } from '../record/index.ts'
import { noteNewHandles } from './handles.ts'
import { assertRunExecutionAllowed } from './permission.ts'
import { DocumentError } from './refusals.ts'

/**
 * A write of a tool and its receipt are one transaction. So after any interruption it is known whether the write took
 * effect, and a write that waited in the queue while its call was stopped never lands.
 */
export function writeWithReceipt<T>(
  database: LocalDatabase,
  call: Pick<ToolInstance, 'id' | 'runId' | 'toolName'>,
  assertActive: () => void,
  task: (connection: Connection) => T,
): Promise<T> {
  return database.writeTransaction((connection) => {
    assertActive()
    assertRunExecutionAllowed(connection, call.runId)
    const result = task(connection)
    noteWrite(connection, call)
    return result
  })
}

/** The receipt of a write, in the transaction that writes. */
export function noteWrite(
  connection: Connection,
  { id, runId, toolName }: Pick<ToolInstance, 'id' | 'runId' | 'toolName'>,
): void {
  statement(
    connection,
    `INSERT INTO tool_write_receipts (tool_instance_id, run_id, tool_name, receipt_json, created_at)
     VALUES (?, ?, ?, '{"writes":1}', ?)
     ON CONFLICT (tool_instance_id) DO UPDATE
     SET receipt_json = json_set(receipt_json, '$.writes', json_extract(receipt_json, '$.writes') + 1)`,
  ).run(id, runId, toolName, systemEnv.now())
}

/**
 * Notes what a model was shown. Nothing of the author's changes by it, so no receipt comes of it: a call that was killed
 * afterwards still has not written anything.
 */
export const enqueueToolObservation = <T>(
  { database, isOnlooker }: { database: LocalDatabase; isOnlooker?: true },
  task: (connection: Connection) => T,
): Promise<T> =>
  database.writeTransaction((connection) => {
    if (!isOnlooker) return task(connection)
    const keepHandles = noteNewHandles(connection)
    connection.exec('SAVEPOINT onlooker')
    let restore = () => {}
    try {
      const shown = task(connection)
      restore = keepHandles()
      return shown
    } finally {
      connection.exec('ROLLBACK TO onlooker; RELEASE onlooker')
      // Whoever has found something asks for it by its handle.
      restore()
    }
  })

export interface DomainOperation {
  sessionId: string
  /** Usually the tool; operation ids of different ones never meet. */
  toolName: string
  operationId: string
  /** Built the same way each time: its text tells a repetition from another request. */
  request: object
}

/** The stored answer to an operation that was done before, or null. */
export function readDomainOperationReceipt<T>(connection: Connection, operation: DomainOperation): T | null {
  const { sessionId, toolName, operationId } = operation
  const row = connection
    .prepare(
      `SELECT request_hash AS requestHash, result_json AS result FROM agent_domain_operations
       WHERE session_id = ? AND tool_name = ? AND operation_id = ?`,
    )
    .get(sessionId, toolName, operationId) as { requestHash: string; result: string } | undefined
  if (!row) return null
  if (row.requestHash !== hashOf(operation))
    throw new DocumentError(
      'OPERATION_ID_CONFLICT',
      'This operation id belongs to another request. Send the call as a new one.',
    )
  return JSON.parse(row.result) as T
}

/**
 * Does what was asked once. Whoever asks again gets the first answer, also after the program was killed in between, unless
 * it no longer holds: what was deleted since is made anew.
 */
export function withDomainOperationReceipt<T>(
  connection: Connection,
  operation: DomainOperation,
  write: (connection: Connection) => T,
  holds: (known: T) => boolean = () => true,
): T {
  if (!connection.inTransaction) throw new Error('Domain operation receipt requires an atomic transaction.')
  const known = readDomainOperationReceipt<T>(connection, operation)
  if (known !== null && holds(known)) return known
  const result = write(connection)
  const { sessionId, toolName, operationId } = operation
  connection
    .prepare(
      `INSERT INTO agent_domain_operations (session_id, tool_name, operation_id, request_hash, result_json,
         created_at) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET result_json = excluded.result_json, created_at = excluded.created_at`,
    )
    .run(sessionId, toolName, operationId, hashOf(operation), JSON.stringify(result), systemEnv.now())
  return result
}

const hashOf = ({ request }: DomainOperation): string =>
  createHash('sha256').update(JSON.stringify(request)).digest('hex')
