import { type Connection, type Env, noteChange, statement, systemEnv } from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityTable,
  getVaultOwner,
  keyConditionOf,
  keyValuesOf,
  readKnownCopy,
} from '../../sync/outbox/index.ts'
import { deriveCopyId } from '../ledger-ids.ts'
import { novelPorts } from '../ports.ts'
import type { ChapterRecoveryPackage } from './capture.ts'
import { renameNeighbour } from './neighbours.ts'
import { OWNED_TABLES, type RecoveryGraph } from './owned-graph.ts'
import { findMissingReference, remapRecoveryGraph } from './remap.ts'
import { insertRow, relinkCopies } from './survivors.ts'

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
export function noteRestoredElsewhere(connection: Connection, projectId: string, env: Env = systemEnv): void {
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
       RETURNING package_json AS json, captured_at AS capturedAt`,
    ).get(to, from) as { json: string; capturedAt: number }
    renameNeighbour(connection, from, to)
    // Other copies speak of what came back with it.
    const { graph } = JSON.parse(kept.json) as Partial<ChapterRecoveryPackage>
    const identities = new Map<string, string>()
    if (graph) {
      const facts = remapRecoveryGraph(graph, projectId, { from, to }, identities)
      if (handOverFacts(connection, { graph, facts, capturedAt: kept.capturedAt }, env))
        novelPorts.rebuildStoryProjections(connection, projectId)
    }
    relinkCopies(connection, projectId, identities)
    noteChange(connection, projectId, 'outline')
  }
}

/**
 * What was told of a chapter here, and had not been sent when it was deleted elsewhere, is known to nobody else: it joins what
 * has come back there, as far as all that it names is there.
 */
function handOverFacts(
  connection: Connection,
  { graph, facts, capturedAt }: { graph: RecoveryGraph; facts: RecoveryGraph; capturedAt: number },
  env: Env,
): boolean {
  const owner = getVaultOwner(connection) ?? ''
  const isThere = (table: EntityTable, id: string) =>
    statement(connection, `SELECT 1 FROM ${table} WHERE ${keyConditionOf(table)}`).get(
      ...keyValuesOf(table, id),
    ) !== undefined
  let hasAny = false
  for (const table of OWNED_TABLES)
    for (const [index, row] of facts[table].entries()) {
      const known = readKnownCopy(connection, owner, table, entityIdOf(table, graph[table][index]!))
      const effects = [row.opened_effect_id, row.paid_off_effect_id].filter((id) => typeof id === 'string')
      if (
        known.confirmedVersion > 0 ||
        isThere(table, entityIdOf(table, row)) ||
        findMissingReference(connection, row, capturedAt) ||
        !effects.every((id) => isThere('plotline_effects', id))
      )
        continue
      insertRow(connection, table, row, env)
      hasAny = true
    }
  return hasAny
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
