import { type Connection, type Env, noteChange, statement } from '../../runtime/index.ts'
import { deriveCopyId } from '../ledger-ids.ts'
import type { ChapterRecoveryPackage } from './capture.ts'
import { renameNeighbour } from './neighbours.ts'
import { remapRecoveryGraph } from './remap.ts'
import { relinkCopies } from './survivors.ts'

/**
 * What comes back from the trash has a new id, which follows from the old one: two computers that both take a chapter out of it
 * have one chapter. Of a copy that was deleted in turn it is the next one.
 */
export function copyIdOf(connection: Connection, table: 'chapters' | 'outline_nodes', id: string): string {
  const find = statement(connection, `SELECT 1 FROM ${table} WHERE id = ? AND deleted_at IS NOT NULL`)
  let copyId = deriveCopyId(id)
  while (find.get(copyId)) copyId = deriveCopyId(copyId)
  return copyId
}

/** What another computer has taken out of the trash is no longer in this one's. */
export function noteRestoredElsewhere(connection: Connection, projectId: string): void {
  const isLive = (table: 'chapters' | 'outline_nodes', id: string) =>
    statement(connection, `SELECT 1 FROM ${table} WHERE id = ? AND deleted_at IS NULL`).get(id) !== undefined
  const volumes = statement(
    connection,
    `SELECT source_volume_id FROM volume_recovery_packages WHERE project_id = ? AND restored_volume_id IS NULL`,
  ).pluck()
  for (const from of volumes.all(projectId) as string[]) {
    const to = copyIdOf(connection, 'outline_nodes', from)
    if (!isLive('outline_nodes', to)) continue
    const write = 'UPDATE volume_recovery_packages SET restored_volume_id = ? WHERE source_volume_id = ?'
    statement(connection, write).run(to, from)
    renameNeighbour(connection, from, to)
    relinkCopies(connection, projectId, new Map([[from, to]]))
  }
  const chapters = statement(
    connection,
    `SELECT source_chapter_id FROM chapter_recovery_packages WHERE project_id = ? AND restored_chapter_id IS NULL`,
  ).pluck()
  for (const from of chapters.all(projectId) as string[]) {
    const to = copyIdOf(connection, 'chapters', from)
    if (!isLive('chapters', to)) continue
    const kept = statement(
      connection,
      `UPDATE chapter_recovery_packages SET restored_chapter_id = ? WHERE source_chapter_id = ?
       RETURNING package_json`,
    )
      .pluck()
      .get(to, from) as string
    renameNeighbour(connection, from, to)
    // Other copies speak of what came back with it.
    const { graph } = JSON.parse(kept) as Partial<ChapterRecoveryPackage>
    const identities = new Map<string, string>()
    if (graph) remapRecoveryGraph(graph, projectId, { from, to }, identities)
    relinkCopies(connection, projectId, identities)
    noteChange(connection, projectId, 'outline')
  }
}

export interface CopyToHandOver {
  id: string
  chapterId: string
  state: Buffer
}

/**
 * Copies of chapters that another computer has taken out of its trash. That one may have known less of the text than this one, which
 * had deleted the chapter before all of it was sent.
 */
export const listCopiesToHandOver = (connection: Connection): CopyToHandOver[] =>
  statement(
    connection,
    `SELECT copies.id, chapters.id AS chapterId, copies.yjs_state AS state
     FROM chapter_recovery_packages AS copies JOIN chapters ON chapters.id = restored_chapter_id
     WHERE restored_at IS NULL AND length(copies.yjs_state) > 0 AND deleted_at IS NULL`,
  ).all() as CopyToHandOver[]

export function noteHandedOver(connection: Connection, { id }: CopyToHandOver, env: Env): void {
  statement(connection, 'UPDATE chapter_recovery_packages SET restored_at = ? WHERE id = ?').run(
    env.now(),
    id,
  )
}
