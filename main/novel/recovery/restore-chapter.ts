import type { RestoredChapter } from '../../../shared/novel/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../runtime/index.ts'
import { recordRaisedVersion } from '../../sync/outbox/index.ts'
import { hashChapterContent } from '../chapters/chapter-row.ts'
import { nextNumberIn, renumberChapters } from '../chapters/numbering.ts'
import { isLiveChapter } from '../documents/index.ts'
import { resolveChapterVolumeId } from '../outline/index.ts'
import { novelPorts } from '../ports.ts'
import type { ChapterRecoveryPackage } from './capture.ts'
import { copyIdOf, noteRestoredElsewhere } from './copies.ts'
import { closeGap, type Neighbours, numberInVolume, renameNeighbour } from './neighbours.ts'
import { EMPTY_GRAPH, OWNED_TABLES, type RecoveryGraph, type StoredRow } from './owned-graph.ts'
import { presentChapterId } from './packages.ts'
import { RecoveryRefusal } from './refusal.ts'
import { assertRecoveryReferences, type IdentityMap, remapRecoveryGraph } from './remap.ts'
import { insertRow, relinkCopies, relinkSurvivors, relinkTakenBack } from './survivors.ts'
import { isLiveVolume, resolveRecoveredVolume, volumeCopyWith } from './volumes.ts'

export interface StoredChapterPackage {
  id: string
  sourceChapterId: string
  projectId: string
  capturedAt: number
  expiresAt: number
  restoredChapterId: string | null
  warnings: string[]
  neighbours: Neighbours
}

/** Chapters of one volume come back together, and their facts may name each other. */
interface RecoveryCohort {
  /** The id that this chapter was promised. */
  chapterId: string
  identities: IdentityMap
}

/**
 * Puts a deleted chapter back in its place, with a new id and the facts that it had brought into the story; or its text
 * alone, also at the end of another novel. Asked again it gives the same answer. Whoever had the chapter open knows its
 * own id, but not that of the copy.
 */
export function restoreChapterRecovery(
  connection: Connection,
  copyOrChapterId: string,
  { targetProjectId, bodyOnly = false }: { targetProjectId?: string; bodyOnly?: boolean } = {},
  cohort?: RecoveryCohort,
  env: Env = systemEnv,
): RestoredChapter {
  return runInTransaction(connection, () => {
    const knownId = presentChapterId(connection, copyOrChapterId)
    const stored =
      findChapterPackage(connection, copyOrChapterId) ??
      findChapterPackage(connection, knownId, 'source_chapter_id')
    // Somebody still reads that it was deleted, and it has come back already: from the trash, or from the cloud.
    if (!stored && isLiveChapter(connection, knownId)) return { chapterId: knownId, warnings: [] }
    if (!stored) throw new RecoveryRefusal('gone', 'Local recovery copy not found.')
    const { id, projectId, sourceChapterId, restoredChapterId } = stored
    if (restoredChapterId !== null) return { chapterId: restoredChapterId, warnings: stored.warnings }
    const target = targetProjectId || projectId
    if (target !== projectId && !bodyOnly) {
      throw new RecoveryRefusal('novel', 'Choose prose-only recovery when moving to another novel.')
    }
    if (stored.expiresAt <= env.now()) {
      throw new RecoveryRefusal('gone', 'Local recovery copy has expired.')
    }
    const findNovel = connection.prepare(
      'SELECT 1 FROM projects WHERE id = ? AND deleted_at IS NULL AND permanently_deleted = 0',
    )
    if (!findNovel.get(target)) {
      throw new RecoveryRefusal(
        'novel',
        'Restore the source novel first. Permanently deleted novels cannot be reopened.',
      )
    }
    const chapterId = cohort?.chapterId ?? copyIdOf(connection, 'chapters', sourceChapterId)
    if (isLiveChapter(connection, chapterId)) {
      noteRestoredElsewhere(connection, projectId)
      return { chapterId, warnings: [] }
    }
    const { chapter, graph, externalPayoffs, state } = readPackage(connection, id)
    if (!bodyOnly && !cohort) refuseChapterOfPackagedVolume(connection, sourceChapterId)

    const ownVolumeId = (chapter.volume_id as string | undefined) ?? ''
    const isHome = target === projectId && (!bodyOnly || isLiveVolume(connection, projectId, ownVolumeId))
    const volumeId = !isHome
      ? resolveChapterVolumeId(connection, target, null, env)
      : ownVolumeId && resolveRecoveredVolume(connection, target, ownVolumeId, env)
    const row: StoredRow = {
      ...chapter,
      yjs_state: state,
      text_hash: hashChapterContent(chapter.plain_text as string),
      id: chapterId,
      project_id: target,
      volume_id: volumeId,
      order_index: isHome
        ? (numberInVolume(connection, sourceChapterId, volumeId) ?? chapter.order_index)
        : nextNumberIn(connection, target, volumeId),
      version: 1,
      deleted_at: null,
      last_synced_at: null,
      content_hash: null,
      updated_by_device_id: null,
      updated_at: env.now(),
    }
    if (bodyOnly) {
      Object.assign(row, {
        continuity_synced: 0,
        continuity_content_hash: null,
        continuity_synced_at: null,
      })
    }
    const viewpoint = connection.prepare('SELECT 1 FROM assets WHERE id = ? AND deleted_at IS NULL')
    if (bodyOnly || (row.pov_asset_id && !viewpoint.get(row.pov_asset_id))) {
      Object.assign(row, { pov_type: 'unset', pov_asset_id: null })
    }
    insertRow(connection, 'chapters', row, env)
    renumberChapters(connection, target, env, chapterId)
    if (isHome) renameNeighbour(connection, sourceChapterId, chapterId)
    else closeGap(connection, sourceChapterId, stored.neighbours)

    const owned = bodyOnly ? EMPTY_GRAPH : graph
    const identities = cohort?.identities ?? new Map<string, string>()
    const facts = remapRecoveryGraph(owned, projectId, { from: sourceChapterId, to: chapterId }, identities)
    for (const table of OWNED_TABLES) {
      for (const fact of facts[table]) {
        if (!cohort) assertRecoveryReferences(connection, fact, stored.capturedAt)
        insertRow(connection, table, fact, env)
      }
    }
    if (target === projectId) {
      const events = owned.assets.map(({ id: event }) => event as string)
      const note = connection.prepare('INSERT INTO restored_events VALUES (?, ?)')
      for (const event of events) note.run(event, identities.get(event))
      // With who took part in them: what other chapters say of that is known by the same name.
      const participations = owned.asset_relation_changes.flatMap(({ relation_ref: ref }) =>
        identities.has(ref as string) ? (ref as string) : [],
      )
      const renamed = new Map(
        [sourceChapterId, ...events, ...participations].map((from) => [from, identities.get(from)!]),
      )
      relinkSurvivors(connection, projectId, renamed, env)
      relinkTakenBack(connection, renamed, stored.capturedAt, env)
      if (!cohort) relinkCopies(connection, projectId, identities)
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
      `SELECT id, source_chapter_id AS sourceChapterId, project_id AS projectId, captured_at AS capturedAt,
         expires_at AS expiresAt,
         restored_chapter_id AS restoredChapterId, coalesce(restore_warnings_json, '[]') AS warningsJson,
         follows_chapter_id, followed_by_chapter_id
       FROM chapter_recovery_packages WHERE ${by} = ?`,
    )
    .get(id) as
    | (Omit<StoredChapterPackage, 'warnings' | 'neighbours'> & Neighbours & { warningsJson: string })
    | undefined
  if (!row) return undefined
  const { warningsJson, follows_chapter_id, followed_by_chapter_id, ...stored } = row
  const neighbours = { follows_chapter_id, followed_by_chapter_id }
  return { ...stored, neighbours, warnings: JSON.parse(warningsJson) as string[] }
}

/** The contents of a package, with the chapter's document. */
export function readPackage(connection: Connection, id: string): ChapterRecoveryPackage & { state: Buffer } {
  const { json, state } = connection
    .prepare('SELECT package_json AS json, yjs_state AS state FROM chapter_recovery_packages WHERE id = ?')
    .get(id) as { json: string; state: Buffer }
  return { ...(JSON.parse(json) as ChapterRecoveryPackage), state }
}

function refuseChapterOfPackagedVolume(connection: Connection, chapterId: string): void {
  if (!connection.prepare(volumeCopyWith('?')).get(chapterId)) return
  throw new RecoveryRefusal(
    'volume',
    'Restore the containing volume to preserve chapter relationships, or choose prose-only recovery.',
  )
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
  // A promise that came back earlier than the chapter that had kept it was not there to be captured.
  const since = connection
    .prepare(
      `SELECT * FROM plotline_promises
       WHERE deleted_at IS NULL AND paid_off_effect_id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(graph.plotline_effects.map(({ id }) => id))) as StoredRow[]
  const known = new Set(externalPayoffs.map(({ id }) => id))
  for (const captured of [...externalPayoffs, ...since.filter(({ id }) => !known.has(id))]) {
    const id = captured.id as string
    // A promise that comes back in the same go brings its payoff along.
    if (identities.has(id)) continue
    const before = graph.plotline_effects.find((effect) => effect.id === captured.paid_off_effect_id)
    const effect = facts.plotline_effects.find(({ plotline_id }) => plotline_id === before?.plotline_id)
    if (!before || !effect) continue
    // One that came back from the trash itself counts its versions anew. Others had a second one when they were kept.
    const { changes } = connection
      .prepare(
        `UPDATE plotline_promises SET paid_off_effect_id = ?, updated_at = ?, version = version + 1
         WHERE id = ? AND deleted_at IS NULL AND version IN (1, ?) AND paid_off_effect_id = ?`,
      )
      .run(effect.id, env.now(), id, captured.version, captured.paid_off_effect_id)
    if (changes === 0) changed.push(id)
    else recordRaisedVersion(connection, 'plotline_promises', id, 'update', env)
  }
  return changed
}
