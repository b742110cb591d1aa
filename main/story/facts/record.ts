import { requireProject, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import {
  type EntityTable,
  recordEntityCreate,
  recordEntityRestore,
  recordEntityUpdate,
  tombstoneEntity,
} from '../../sync/outbox/index.ts'
import { findChapterAnchorRow } from './anchors.ts'

// How the families of the ledger write. A record's id says what it is about, so recording the same thing from the
// same chapter again changes the one record, and brings it back when it was retracted.

type Values = Record<string, string | number | null>

/** `identity` is what the id was derived from: it is written once. `values` are written every time. */
export function recordLedgerRow(
  connection: Connection,
  table: EntityTable,
  id: string,
  { identity, values }: { identity: Values; values: Values },
  env: Env,
): void {
  const now = env.now()
  const stored = statement(connection, `SELECT deleted_at AS deletedAt FROM ${table} WHERE id = ?`).get(
    id,
  ) as { deletedAt: number | null } | undefined
  if (!stored) {
    const row = { id, ...identity, ...values, created_at: now, updated_at: now }
    const columns = Object.keys(row)
    const holders = columns.map((column) => `@${column}`).join(', ')
    statement(connection, `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${holders})`).run(row)
    recordEntityCreate(connection, table, id, env)
    return
  }
  writeValues(connection, table, id, { ...values, deleted_at: null }, now)
  const recordChange = stored.deletedAt === null ? recordEntityUpdate : recordEntityRestore
  recordChange(connection, table, id, env)
}

/** Changes a live record where it stands. */
export function reviseLedgerRow(
  connection: Connection,
  table: EntityTable,
  id: string,
  values: Values,
  env: Env,
): void {
  writeValues(connection, table, id, values, env.now())
  recordEntityUpdate(connection, table, id, env)
}

function writeValues(
  connection: Connection,
  table: EntityTable,
  id: string,
  values: Values,
  now: number,
): void {
  const changes = Object.keys(values).map((column) => `${column} = @${column}`)
  const sql = `UPDATE ${table} SET ${changes.join(', ')}, updated_at = @updated_at WHERE id = @id`
  statement(connection, sql).run({ ...values, id, updated_at: now })
}

/** Takes back a live record of the novel; another one is refused with these words and its id. */
export function retractLedgerRow(
  connection: Connection,
  table: EntityTable,
  { projectId, id, refusal }: { projectId: string; id: string; refusal: string },
  env: Env,
): void {
  const found = statement(
    connection,
    `SELECT 1 FROM ${table} WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
  ).get(id.trim(), projectId.trim())
  if (!found) throw new Error(`${refusal}: ${id.trim()}`)
  tombstoneEntity(connection, table, id.trim(), env)
}

export function requireLiveProject(connection: Connection, givenId: string): string {
  const projectId = requireText(givenId, 'Project id is required.')
  requireProject(connection, projectId)
  return projectId
}

/** The chapter that a record comes from; null for a blank id, which says that it always held. */
export function requireSourceChapter(
  connection: Connection,
  projectId: string,
  givenId: string | null | undefined,
): string | null {
  const id = givenId?.trim()
  if (!id) return null
  if (!findChapterAnchorRow(connection, projectId, id)) {
    throw new Error(`Anchor chapter does not exist in the project: ${id}`)
  }
  return id
}
