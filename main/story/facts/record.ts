import { refusal } from '../../ipc/index.ts'
import { requireProject, requireStoredProject, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import { type EntityTable, tombstoneEntity } from '../../sync/outbox/index.ts'
import { findChapterAnchorRow } from './anchors.ts'

// What every family of the ledger asks before it writes. A record is found by what it is about, so recording the same thing
// from the same chapter again changes the one record, and brings it back when it was retracted.

/** Takes back a live record of the novel; another one is refused with these words and its id. */
export function retractLedgerRow(
  connection: Connection,
  table: EntityTable,
  { projectId, id, message }: { projectId: string; id: string; message: string },
  env: Env,
): void {
  const found = statement(
    connection,
    `SELECT 1 FROM ${table} WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
  ).get(id.trim(), projectId.trim())
  if (!found) throw refusal('gone', `${message}: ${id.trim()}`)
  tombstoneEntity(connection, table, id.trim(), env)
}

/** What an author writes of a novel's world is kept also while the novel lies in the trash. */
export function requireStoredNovel(connection: Connection, givenId: string): string {
  const projectId = requireText(givenId, 'Project id is required.')
  requireStoredProject(connection, projectId)
  return projectId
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
    throw refusal('gone', `Anchor chapter does not exist in the project: ${id}`)
  }
  return id
}
