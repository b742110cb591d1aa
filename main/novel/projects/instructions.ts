/*
 * Holds the instructions of a novel in one row under its project id. Saving checks the novel,
 * compares what the caller last saw with what is stored, writes, and reads the result back. Since
 * a deleted text leaves its row behind, a write may create, update or restore, and the outbox is
 * told which.
 */
import type { ProjectInstructions, ProjectInstructionsInput } from '../../../shared/novel/index.ts'
import { requireSeen } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityRestore, recordEntityUpdate } from '../../sync/outbox/index.ts'
import { requireText } from '../given-values.ts'
import { requireStoredProject } from './read-projects.ts'

/** What the assistant is to keep to in this novel; null while nothing was written down. */
export function getProjectInstructions(
  connection: Connection,
  projectId: string,
): ProjectInstructions | null {
  const row = connection
    .prepare(
      `SELECT project_id AS projectId, content, version, updated_at AS updatedAt
       FROM project_instructions WHERE project_id = ? AND deleted_at IS NULL`,
    )
    .get(projectId.trim()) as ProjectInstructions | undefined
  return row ?? null
}

export function upsertProjectInstructions(
  connection: Connection,
  input: ProjectInstructionsInput,
  env: Env = systemEnv,
): ProjectInstructions {
  const projectId = requireText(input.projectId, 'Project ID is required for instructions.')
  requireStoredProject(connection, projectId)
  // Must come before the write. No text counts as an empty one, so a first save passes with '';
  // once 'No dreams.' is stored, a caller who still names '' is turned away.
  requireSeen(input.before, { content: getProjectInstructions(connection, projectId)?.content ?? '' })
  writeInstructions(connection, projectId, input.content, env)
  const instructions = getProjectInstructions(connection, projectId)
  if (!instructions) throw new Error('Upserted project instructions could not be read back.')
  return instructions
}

function writeInstructions(connection: Connection, projectId: string, content: string, env: Env): void {
  // Looks at deleted rows as well: such a row is brought back below instead of getting a second
  // one beside it.
  const stored = connection
    .prepare('SELECT deleted_at FROM project_instructions WHERE project_id = ?')
    .get(projectId) as { deleted_at: number | null } | undefined
  if (!stored) {
    connection
      .prepare('INSERT INTO project_instructions (project_id, content, updated_at) VALUES (?, ?, ?)')
      .run(projectId, content, env.now())
    recordEntityCreate(connection, 'project_instructions', projectId, env)
    return
  }
  connection
    .prepare(
      'UPDATE project_instructions SET content = ?, updated_at = ?, deleted_at = NULL WHERE project_id = ?',
    )
    .run(content, env.now(), projectId)
  // Relies on the state read before the UPDATE. Read afterwards, deleted_at would be null in each
  // case and a restore would be recorded as a plain update.
  const record = stored.deleted_at === null ? recordEntityUpdate : recordEntityRestore
  record(connection, 'project_instructions', projectId, env)
}
