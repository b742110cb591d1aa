import { type Connection, type Env, runInTransaction, statement, systemEnv } from '../../runtime/index.ts'
import { placeOf } from '../chapters/place.ts'
import { copyIdOf } from './copies.ts'
import { renameNeighbour } from './neighbours.ts'
import type { StoredRow } from './owned-graph.ts'
import { RecoveryRefusal } from './refusal.ts'
import { freshEnvelope } from './remap.ts'
import { keptUntil } from './retention.ts'
import { insertRow, relinkCopies, relinkSurvivors } from './survivors.ts'

/** What is kept of a volume that was deleted with its chapters. */
export interface VolumeRecoveryPackage {
  id: string
  projectId: string
  /** The whole row, by the names of its columns. */
  volume: StoredRow
  /** Its chapters in their order; each has a copy of its own. */
  chapterIds: string[]
  restoredVolumeId: string | null
}

/**
 * Keeps a copy of a volume and remembers its chapters. Comes first in the transaction that deletes them all:
 * afterwards nobody knows which chapters the volume had.
 */
export function captureVolumeRecovery(connection: Connection, volumeId: string, env: Env = systemEnv): void {
  if (!connection.inTransaction) throw new Error('Volume recovery capture requires a transaction.')
  const known = connection.prepare('SELECT 1 FROM volume_recovery_packages WHERE source_volume_id = ?')
  if (known.get(volumeId)) return
  const volume = connection
    .prepare(`SELECT * FROM outline_nodes WHERE id = ? AND node_type = 'volume' AND deleted_at IS NULL`)
    .get(volumeId) as { project_id: string; title: string } | undefined
  if (!volume) throw new Error('Recovery volume is unavailable.')
  const chapterIds = connection
    .prepare(
      `SELECT id FROM chapters WHERE volume_id = ? AND deleted_at IS NULL ORDER BY ${placeOf('chapters')}`,
    )
    .pluck()
    .all(volumeId)
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO volume_recovery_packages (
         id, source_volume_id, project_id, title, volume_json, chapter_ids_json, captured_at, expires_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      env.uuid(),
      volumeId,
      volume.project_id,
      volume.title,
      JSON.stringify(volume),
      JSON.stringify(chapterIds),
      now,
      keptUntil(connection, env),
    )
}

/** The volume that a restored chapter goes into: its own, brought back if need be. */
export function resolveRecoveredVolume(
  connection: Connection,
  projectId: string,
  sourceVolumeId: string,
  env: Env = systemEnv,
): string {
  if (isLiveVolume(connection, projectId, sourceVolumeId)) return sourceVolumeId
  const recoveryId = connection
    .prepare(
      `SELECT id FROM volume_recovery_packages
       WHERE source_volume_id = ? AND project_id = ? AND expires_at > ?`,
    )
    .pluck()
    .get(sourceVolumeId, projectId, env.now()) as string | undefined
  if (recoveryId !== undefined) return restoreVolumeRecovery(connection, recoveryId, env).volumeId
  throw new RecoveryRefusal(
    'facts',
    'Recovery volume missing. The local chapter recovery copy has been retained.',
  )
}

/** Brings back a volume without its chapters, once. */
export function restoreVolumeRecovery(
  connection: Connection,
  recoveryId: string,
  env: Env = systemEnv,
): { volumeId: string } {
  return runInTransaction(connection, () => {
    const { projectId, volume, restoredVolumeId } = requireVolumePackage(connection, recoveryId, env)
    const live = connection.prepare(
      'SELECT 1 FROM projects WHERE id = ? AND deleted_at IS NULL AND permanently_deleted = 0',
    )
    if (!live.get(projectId)) {
      throw new RecoveryRefusal('novel', 'Restore the source novel before restoring its volume.')
    }
    if (restoredVolumeId !== null) {
      if (isLiveVolume(connection, projectId, restoredVolumeId)) return { volumeId: restoredVolumeId }
      throw new RecoveryRefusal(
        'volume',
        'The restored volume was removed. Use prose-only chapter recovery into a live volume.',
      )
    }
    const volumeId = copyIdOf(connection, 'outline_nodes', volume.id as string)
    const findParent = connection.prepare(
      'SELECT id FROM outline_nodes WHERE id = ? AND project_id = ? AND deleted_at IS NULL',
    )
    const parentId = (findParent.pluck().get(volume.parent_id, projectId) as string | undefined) ?? null
    // With its place and its age it stands among the others as before.
    const row = {
      ...volume,
      id: volumeId,
      parent_id: parentId,
      updated_at: env.now(),
      ...freshEnvelope(volume),
    }
    insertRow(connection, 'outline_nodes', row, env)
    const renamed = new Map([[volume.id as string, volumeId]])
    relinkSurvivors(connection, projectId, renamed, env)
    relinkCopies(connection, projectId, renamed)
    renameNeighbour(connection, volume.id as string, volumeId)
    connection
      .prepare('UPDATE volume_recovery_packages SET restored_volume_id = ? WHERE id = ?')
      .run(volumeId, recoveryId)
    return { volumeId }
  })
}

export function requireVolumePackage(
  connection: Connection,
  recoveryId: string,
  env: Env = systemEnv,
): VolumeRecoveryPackage {
  const row = connection
    .prepare(
      `SELECT id, project_id AS projectId, restored_volume_id AS restoredVolumeId,
         volume_json AS volumeJson, chapter_ids_json AS chapterIdsJson
       FROM volume_recovery_packages WHERE id = ? AND expires_at > ?`,
    )
    .get(recoveryId, env.now()) as
    | (Pick<VolumeRecoveryPackage, 'id' | 'projectId' | 'restoredVolumeId'> & {
        volumeJson: string
        chapterIdsJson: string
      })
    | undefined
  if (!row) {
    throw new RecoveryRefusal('gone', 'Local volume recovery copy is unavailable or expired.')
  }
  const { volumeJson, chapterIdsJson, ...kept } = row
  return {
    ...kept,
    volume: JSON.parse(volumeJson) as StoredRow,
    chapterIds: JSON.parse(chapterIdsJson) as string[],
  }
}

export function isLiveVolume(connection: Connection, projectId: string, volumeId: string): boolean {
  const find = connection.prepare(
    `SELECT 1 FROM outline_nodes
     WHERE id = ? AND project_id = ? AND node_type = 'volume' AND deleted_at IS NULL`,
  )
  return find.get(volumeId, projectId) !== undefined
}

/** One of the chapters that were deleted with their volume lives on: the others come back without it. */
export function leaveVolumeCopy(connection: Connection, chapterId: string): void {
  connection
    .prepare(
      `UPDATE volume_recovery_packages SET chapter_ids_json = (
         SELECT json_group_array(value) FROM json_each(chapter_ids_json) WHERE value <> @chapterId
       ) WHERE chapter_ids_json LIKE '%' || @chapterId || '%'`,
    )
    .run({ chapterId })
}

/** The volume lives on, and its chapters come back to it one by one. */
export function reviveVolume(connection: Connection, volumeId: string): void {
  statement(
    connection,
    'DELETE FROM volume_recovery_packages WHERE source_volume_id = ? AND restored_volume_id IS NULL',
  ).run(volumeId)
}

/** The copy of the volume that was deleted together with a chapter; `chapter` is an expression for the chapter's id. */
export const volumeCopyWith = (chapter: string): string => `
  SELECT volumes.id FROM volume_recovery_packages AS volumes
  WHERE EXISTS (SELECT 1 FROM json_each(volumes.chapter_ids_json) AS listed WHERE listed.value = ${chapter})`
