import { noteAwaitedLength } from '../../novel/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import { projectUserSkillContent } from '../../skills/index.ts'
import {
  entityIdOf,
  type EntityPayload,
  type EntityTable,
  keyConditionOf,
  keyValuesOf,
  METADATA_ENTITY_REGISTRY,
} from '../outbox/index.ts'

/** A row as it came from the cloud. */
export interface RemoteRow {
  entityType: EntityTable
  localId: string
  version: number
  deleted: boolean
  permanentlyDeleted: boolean
  contentHash: string | null
  payload: EntityPayload
}

/** What was pulled can never be a row of this table. */
export class UnusableRowError extends Error {
  override name = 'UnusableRowError'
}

/** Writes what was made of two versions of a row. The caller records it as a change. */
export function writeJoinedRow(
  connection: Connection,
  row: Pick<RemoteRow, 'entityType' | 'localId' | 'payload' | 'version'>,
  env: Env,
): void {
  writeRow(connection, { ...row, deleted: false }, false, env)
}

type WrittenRow = Pick<RemoteRow, 'entityType' | 'localId' | 'payload' | 'version' | 'deleted'>

export function writeRow(connection: Connection, theirs: WrittenRow, isNew: boolean, env: Env): void {
  const { entityType: table, localId } = theirs
  writeColumns(connection, theirs, isNew, env)
  if (table === 'user_skill_contents' || table === 'user_skill_reference_contents')
    projectUserSkillContent(connection, table, localId)
  if (table === 'chapters' && typeof theirs.payload.word_count === 'number')
    noteAwaitedLength(connection, localId, theirs.payload.word_count)
}

/** Writes the columns that came: an older program does not know all of them, and others stay as they are. */
function writeColumns(connection: Connection, theirs: WrittenRow, isNew: boolean, env: Env): void {
  const { entityType: table, localId, payload } = theirs
  if (entityIdOf(table, payload) !== localId) throw new UnusableRowError('The row has another key.')
  const { columns } = METADATA_ENTITY_REGISTRY[table]
  const row: Record<string, unknown> = { ...payload, version: theirs.version }
  row.deleted_at = theirs.deleted ? (row.deleted_at ?? env.now()) : null
  const came = columns.filter((column) => row[column] !== undefined)
  const values = came.map((column) => storable(row[column]))
  if (!isNew) {
    const changes = came.map((column) => `${column} = ?`).join(', ')
    statement(connection, `UPDATE ${table} SET ${changes} WHERE ${keyConditionOf(table)}`).run(
      ...values,
      ...keyValuesOf(table, localId),
    )
    return
  }
  const isWhole = came.length === columns.length
  const insert = isWhole ? (wholeInserts[table] ??= insertOf(table, came)) : insertOf(table, came)
  statement(connection, insert).run(values)
}

/** New rows come by the thousand, with all columns: making up their statement would take longer than running it. */
const wholeInserts: Partial<Record<EntityTable, string>> = {}

const insertOf = (table: EntityTable, columns: readonly string[]) =>
  `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`

function storable(value: unknown): unknown {
  if (typeof value === 'boolean') return Number(value)
  if (value === null || typeof value === 'string' || typeof value === 'number') return value
  throw new UnusableRowError('The row holds what no column can.')
}
