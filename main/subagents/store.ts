import type { DeliveryStatus, SubagentStatus } from '../../shared/subagents/index.ts'
import { type Connection, statement } from '../runtime/index.ts'
import { readGrant } from './earlier/grants.ts'
import type { Grant } from './grant.ts'
import type { SubagentDelivery } from './outcome.ts'

/**
 * A task that an assistant has handed to a helper. The helper has a conversation of its own, in which each activation is a
 * run: the first, and one for each time that it was sent back to its task.
 */
export interface Subagent {
  id: string
  parentSessionId: string
  /** Whose limits it shares. */
  rootRunId: string
  /** Which has sent it out, or sent it back. It ends when that run is stopped. */
  parentRunId: string
  childSessionId: string
  childRunId: string
  activation: number
  /** Of the run: whether it waits for an answer, its mail tells. */
  status: Exclude<SubagentStatus, 'waiting_parent'>
  label: string | null
  instructions: string
  grant: Grant | null
  delivery: SubagentDelivery | null
  errorMessage: string | null
  /** By the assistant, which may send it back to its task. */
  wasCancelledByParent: boolean
  createdAt: number
}

const SELECT = `
  SELECT a.id, a.parent_session_id AS parentSessionId, a.parent_run_id AS rootRunId,
    a.active_parent_run_id AS parentRunId, a.child_session_id AS childSessionId, a.child_run_id AS childRunId,
    n.activation, a.status, a.label, a.instructions, a.authorization_json AS grantJson,
    a.delivery_json AS deliveryJson, a.error_message AS errorMessage, a.created_at AS createdAt,
    a.termination_reason IS 'parent_cancel' AS wasCancelledByParent
  FROM ai_assistant_subagents a JOIN ai_assistant_subagent_activations n ON n.child_run_id = a.child_run_id`

type Row = Omit<Subagent, 'grant' | 'delivery' | 'status' | 'wasCancelledByParent'> & {
  status: SubagentStatus
  grantJson: string | null
  deliveryJson: string | null
  wasCancelledByParent: number
}

function select(connection: Connection, rest: string, ...values: (string | number)[]): Subagent[] {
  const rows = statement(connection, `${SELECT} ${rest}`).all(...values) as Row[]
  return rows.map(({ grantJson, deliveryJson, status, wasCancelledByParent, ...row }) => ({
    ...row,
    status: status === 'waiting_parent' ? 'running' : status,
    grant: readGrant(grantJson),
    delivery: deliveryJson === null ? null : (JSON.parse(deliveryJson) as SubagentDelivery),
    wasCancelledByParent: wasCancelledByParent === 1,
  }))
}

const AT_WORK = "a.status IN ('running', 'waiting_parent')"

export const findSubagent = (connection: Connection, id: string): Subagent | undefined =>
  select(connection, 'WHERE a.id = ?', id)[0]

/** The helper whose present activation is this run. */
export const findByRun = (connection: Connection, childRunId: string): Subagent | undefined =>
  select(connection, 'WHERE a.child_run_id = ?', childRunId)[0]

export const listSentOut = (connection: Connection, parentSessionId: string): Subagent[] =>
  select(connection, 'WHERE a.parent_session_id = ? ORDER BY a.created_at DESC, a.id', parentSessionId)

export const listAtWork = (connection: Connection): Subagent[] => select(connection, `WHERE ${AT_WORK}`)

export const listAtWorkFor = (connection: Connection, parentRunId: string): Subagent[] =>
  select(connection, `WHERE a.active_parent_run_id = ? AND ${AT_WORK}`, parentRunId)

export const listInterruptedOf = (connection: Connection, parentRunId: string): Subagent[] =>
  select(connection, `WHERE a.active_parent_run_id = ? AND a.status = 'interrupted'`, parentRunId)

export const isAtWork = ({ status }: Pick<Subagent, 'status'>): boolean => status === 'running'

interface NewSubagent {
  id: string
  parentSessionId: string
  parentRunId: string
  parentToolCallId: string
  childSessionId: string
  childRunId: string
  label: string | null
  instructions: string
  grant: Grant
}

export function insertSubagent(connection: Connection, { grant, ...row }: NewSubagent, now: number): void {
  connection
    .prepare(
      `INSERT INTO ai_assistant_subagents (id, parent_session_id, parent_run_id, active_parent_run_id,
         parent_tool_call_id, child_session_id, child_run_id, label, instructions, authorization_json, created_at)
       VALUES (@id, @parentSessionId, @parentRunId, @parentRunId, @parentToolCallId, @childSessionId, @childRunId,
         @label, @instructions, @grant, @now)`,
    )
    .run({ ...row, grant: JSON.stringify(grant), now })
  insertActivation(connection, { ...row, rootRunId: row.parentRunId, activation: 1, followupKind: null })
}

/** Sends a helper back to its task, in another run of its conversation. */
export function beginActivation(
  connection: Connection,
  { id, rootRunId, activation }: Subagent,
  next: { childRunId: string; parentRunId: string; followupKind: string | null },
): number {
  connection
    .prepare(
      `UPDATE ai_assistant_subagents SET status = 'running', child_run_id = @childRunId,
         active_parent_run_id = @parentRunId, result_text = NULL, delivery_json = NULL, error_message = NULL,
         finished_at = NULL, termination_reason = NULL WHERE id = @id`,
    )
    .run({ id, childRunId: next.childRunId, parentRunId: next.parentRunId })
  const number = activation + 1
  insertActivation(connection, { ...next, id, rootRunId, activation: number })
  return number
}

/** The run that goes on for another one has the helpers of that one, with what they have used. */
export function moveToRun(connection: Connection, { id }: Subagent, rootRunId: string): void {
  for (const [table, key] of [
    ['ai_assistant_subagents', 'id'],
    ['ai_assistant_subagent_activations', 'subagent_id'],
  ])
    connection.prepare(`UPDATE ${table} SET parent_run_id = ? WHERE ${key} = ?`).run(rootRunId, id)
}

interface NewActivation {
  id: string
  rootRunId: string
  childRunId: string
  activation: number
  followupKind: string | null
}

const insertActivation = (
  connection: Connection,
  { childRunId, id, rootRunId, activation, followupKind }: NewActivation,
) =>
  connection
    .prepare('INSERT INTO ai_assistant_subagent_activations VALUES (?, ?, ?, ?, ?)')
    .run(childRunId, id, rootRunId, activation, followupKind)

export const noteCancelledByParent = (connection: Connection, { id }: Subagent) =>
  connection
    .prepare("UPDATE ai_assistant_subagents SET termination_reason = 'parent_cancel' WHERE id = ?")
    .run(id)

export const deliveryStatusOf = ({ delivery }: Subagent): DeliveryStatus | null => delivery?.status ?? null
