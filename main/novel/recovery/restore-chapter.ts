import type { RestoredChapter } from '../../../shared/novel/index.ts'
import {
  assistantRuntimeLanguage,
  type Connection,
  type Env,
  runInTransaction,
  systemEnv,
} from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityTable,
  recordEntityCreate,
  recordRaisedVersion,
} from '../../sync/outbox/index.ts'
import { hashChapterContent } from '../chapters/chapter-row.ts'
import { resolveChapterVolumeId } from '../outline/index.ts'
import { novelPorts } from '../ports.ts'
import type { ChapterRecoveryPackage } from './capture.ts'
import { EMPTY_GRAPH, OWNED_TABLES, type RecoveryGraph, type StoredRow } from './owned-graph.ts'
import { RecoveryRefusal } from './refusal.ts'
import { assertRecoveryReferences, type IdentityMap, remapRecoveryGraph } from './remap.ts'
import { resolveRecoveredVolume } from './volumes.ts'

export interface StoredChapterPackage {
  id: string
  sourceChapterId: string
  projectId: string
  expiresAt: number
  restoredChapterId: string | null
  warnings: string[]
}

/** Chapters of one volume come back together, and their facts may name each other. */
interface RecoveryCohort {
  /** The id that this chapter was promised. */
  chapterId: string
  identities: IdentityMap
}

/**
 * Puts a deleted chapter at the end of its novel, with a new id and the facts it had brought into the story; or its
 * text alone into any novel. Asked again it gives the same answer.
 */
export function restoreChapterRecovery(
  connection: Connection,
  id: string,
  { targetProjectId, bodyOnly = false }: { targetProjectId?: string; bodyOnly?: boolean } = {},
  cohort?: RecoveryCohort,
  env: Env = systemEnv,
): RestoredChapter {
  return runInTransaction(connection, () => {
    const stored = findChapterPackage(connection, id)
    if (!stored) throw new RecoveryRefusal('gone', 'Local recovery copy not found.')
    const { projectId, sourceChapterId, restoredChapterId } = stored
    if (restoredChapterId !== null) return { chapterId: restoredChapterId, warnings: stored.warnings }
    const target = targetProjectId || projectId
    if (target !== projectId && !bodyOnly) {
      throw new RecoveryRefusal('novel', 'Choose prose-only recovery when moving to another novel.')
    }
    if (stored.expiresAt <= env.now()) {
      throw new RecoveryRefusal('gone', 'Local recovery copy has expired.')
    }
    const language = connection
      .prepare(
        'SELECT language FROM projects WHERE id = ? AND deleted_at IS NULL AND permanently_deleted = 0',
      )
      .pluck()
      .get(target) as string | null | undefined
    if (language === undefined) {
      throw new RecoveryRefusal(
        'novel',
        'Restore the source novel first. Permanently deleted novels cannot be reopened.',
      )
    }
    const { chapter, graph, externalPayoffs, state } = readPackage(connection, id)
    if (!bodyOnly && !cohort) refuseChapterOfPackagedVolume(connection, chapter)

    const chapterId = cohort?.chapterId ?? env.uuid()
    const row: StoredRow = {
      ...chapter,
      yjs_state: state,
      text_hash: hashChapterContent(chapter.plain_text as string),
      id: chapterId,
      project_id: target,
      order_index: nextOrderIndex(connection, target),
      version: 1,
      deleted_at: null,
      last_synced_at: null,
      content_hash: null,
      updated_by_device_id: null,
      updated_at: env.now(),
    }
    if (bodyOnly) {
      Object.assign(row, {
        volume_id: resolveChapterVolumeId(connection, target, null, assistantRuntimeLanguage(language), env),
        pov_type: 'unset',
        pov_asset_id: null,
        continuity_synced: 0,
        continuity_content_hash: null,
        continuity_synced_at: null,
      })
    } else if (row.volume_id) {
      row.volume_id = resolveRecoveredVolume(connection, target, row.volume_id as string, env)
    }
    const viewpoint = connection.prepare('SELECT 1 FROM assets WHERE id = ? AND deleted_at IS NULL')
    if (row.pov_asset_id && !viewpoint.get(row.pov_asset_id)) {
      throw new RecoveryRefusal(
        'facts',
        'Recovery viewpoint missing. The local recovery copy has been retained.',
      )
    }
    insertRestored(connection, 'chapters', row, env)

    const owned = bodyOnly ? EMPTY_GRAPH : graph
    const identities = cohort?.identities ?? new Map<string, string>()
    const facts = remapRecoveryGraph(
      owned,
      projectId,
      { from: sourceChapterId, to: chapterId },
      identities,
      env,
    )
    for (const table of OWNED_TABLES) {
      for (const fact of facts[table]) {
        if (!cohort) assertRecoveryReferences(connection, table, fact)
        insertRestored(connection, table, fact, env)
      }
    }
    const warnings = bodyOnly
      ? ['body-only']
      : payOffAgain(connection, { graph, facts, externalPayoffs, identities }, env)
    novelPorts.rebuildStoryProjections(connection, target)
    connection
      .prepare(
        `UPDATE chapter_recovery_packages
         SET restored_chapter_id = ?, restored_at = ?, restore_warnings_json = ? WHERE id = ?`,
      )
      .run(chapterId, env.now(), JSON.stringify(warnings), id)
    return { chapterId, warnings }
  })
}

/** A package without its contents, by its own id or by that of the chapter. */
export function findChapterPackage(
  connection: Connection,
  id: string,
  by: 'id' | 'source_chapter_id' = 'id',
): StoredChapterPackage | undefined {
  const row = connection
    .prepare(
      `SELECT id, source_chapter_id AS sourceChapterId, project_id AS projectId, expires_at AS expiresAt,
         restored_chapter_id AS restoredChapterId, coalesce(restore_warnings_json, '[]') AS warningsJson
       FROM chapter_recovery_packages WHERE ${by} = ?`,
    )
    .get(id) as (Omit<StoredChapterPackage, 'warnings'> & { warningsJson: string }) | undefined
  if (!row) return undefined
  const { warningsJson, ...stored } = row
  return { ...stored, warnings: JSON.parse(warningsJson) as string[] }
}

/** The contents of a package, with the chapter's document. */
export function readPackage(connection: Connection, id: string): ChapterRecoveryPackage & { state: Buffer } {
  const { json, state } = connection
    .prepare('SELECT package_json AS json, yjs_state AS state FROM chapter_recovery_packages WHERE id = ?')
    .get(id) as { json: string; state: Buffer }
  return { ...(JSON.parse(json) as ChapterRecoveryPackage), state }
}

function refuseChapterOfPackagedVolume(connection: Connection, { volume_id: volumeId }: StoredRow): void {
  const isPackaged = connection.prepare('SELECT 1 FROM volume_recovery_packages WHERE source_volume_id = ?')
  if (!volumeId || !isPackaged.get(volumeId)) return
  throw new RecoveryRefusal(
    'volume',
    'Restore the containing volume to preserve chapter relationships, or choose prose-only recovery.',
  )
}

const nextOrderIndex = (connection: Connection, projectId: string) =>
  connection
    .prepare(
      'SELECT coalesce(max(order_index), 0) + 1 FROM chapters WHERE project_id = ? AND deleted_at IS NULL',
    )
    .pluck()
    .get(projectId) as number

function insertRestored(connection: Connection, table: EntityTable, row: StoredRow, env: Env): void {
  const columns = Object.keys(row)
  connection
    .prepare(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`,
    )
    .run(row)
  recordEntityCreate(connection, table, entityIdOf(table, row), env)
}

/**
 * Promises of other chapters that this one had kept are kept again. One that was changed since stays as it is,
 * and its id is answered, so that the author can look.
 */
function payOffAgain(
  connection: Connection,
  {
    graph,
    facts,
    externalPayoffs,
    identities,
  }: { graph: RecoveryGraph; facts: RecoveryGraph; externalPayoffs: StoredRow[]; identities: IdentityMap },
  env: Env,
): string[] {
  const changed: string[] = []
  for (const captured of externalPayoffs) {
    const id = captured.id as string
    // A promise that comes back in the same go brings its payoff along.
    if (identities.has(id)) continue
    const before = graph.plotline_effects.find((effect) => effect.id === captured.paid_off_effect_id)
    const effect = facts.plotline_effects.find(({ plotline_id }) => plotline_id === before?.plotline_id)
    if (!before || !effect) continue
    const { changes } = connection
      .prepare(
        `UPDATE plotline_promises SET paid_off_effect_id = ?, updated_at = ?, version = version + 1
         WHERE id = ? AND deleted_at IS NULL AND version = ? AND paid_off_effect_id = ?`,
      )
      .run(effect.id, env.now(), id, captured.version, captured.paid_off_effect_id)
    if (changes === 0) changed.push(id)
    else recordRaisedVersion(connection, 'plotline_promises', id, 'update', env)
  }
  return changed
}
