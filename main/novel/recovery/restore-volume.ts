/*
 * Brings a deleted volume back as a unit inside one transaction, so a refusal at any step undoes
 * the whole attempt. The stored chapter packages are looked up first and decide the route: if all
 * of them carry a restored id, the earlier answer is rebuilt; if none does, the chapters are
 * restored as a group; a mixture is refused. The group shares one identity map, filled for the
 * whole cohort before the first chapter is written, so references between chapters already lead to
 * the new ids.
 */
import type { RestoredVolume } from '../../../shared/novel/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../runtime/index.ts'
import { copyIdOf, noteRestoredElsewhere } from './copies.ts'
import { captureRecoveryGraph } from './owned-graph.ts'
import { RecoveryRefusal } from './refusal.ts'
import { assertRecoveryReferences, type IdentityMap, remapRecoveryGraph, reserveIdentities } from './remap.ts'
import {
  findChapterPackage,
  readPackage,
  restoreChapterRecovery,
  type StoredChapterPackage,
} from './restore-chapter.ts'
import { relinkCopies } from './survivors.ts'
import { requireVolumePackage, restoreVolumeRecovery, type VolumeRecoveryPackage } from './volumes.ts'

/** Brings back a deleted volume with all its chapters, or nothing. Asked again it gives the same answer. */
export function restoreVolumePackage(
  connection: Connection,
  recoveryId: string,
  env: Env = systemEnv,
): RestoredVolume {
  return runInTransaction(connection, () => {
    // The package is read here for its project id and again below, so the decisions rest on what
    // it says after noteRestoredElsewhere has run.
    noteRestoredElsewhere(connection, requireVolumePackage(connection, recoveryId, env).projectId)
    const kept = requireVolumePackage(connection, recoveryId, env)
    const chapters = chapterPackagesOf(connection, kept, env)
    const restored = chapters.filter(({ restoredChapterId }) => restoredChapterId !== null)
    // A volume without chapters counts as whole too (0 of 0), so it skips the group restore and
    // gets empty lists from earlierAnswer.
    const isWhole = restored.length === chapters.length
    // With three chapters, one or two restored ones are refused. Three of three are refused as
    // well while the volume has no restored id, because they then came back singly.
    if (restored.length > 0 && (kept.restoredVolumeId === null || !isWhole)) {
      throw new RecoveryRefusal(
        'volume',
        'Chapter copies were restored individually. Recover the remaining prose individually; whole-volume recovery is no longer available.',
      )
    }
    const { volumeId } = restoreVolumeRecovery(connection, recoveryId, env)
    if (isWhole) return earlierAnswer(connection, kept.projectId, volumeId, chapters)
    const answers = restoreTogether(connection, kept.projectId, chapters, env)
    return {
      volumeId,
      chapterIds: answers.map(({ chapterId }) => chapterId),
      warnings: answers.flatMap(({ warnings }) => warnings),
    }
  })
}

function chapterPackagesOf(
  connection: Connection,
  { projectId, chapterIds }: VolumeRecoveryPackage,
  env: Env,
): StoredChapterPackage[] {
  return chapterIds.map((chapterId) => {
    const stored = findChapterPackage(connection, chapterId, 'source_chapter_id')
    // A missing package fails the project comparison as undefined, and one that expires exactly
    // now is already too old.
    if (stored?.projectId === projectId && stored.expiresAt > env.now()) return stored
    throw new RecoveryRefusal(
      'volume',
      'A chapter recovery copy is missing or expired; no part of this volume was restored.',
    )
  })
}

function earlierAnswer(
  connection: Connection,
  projectId: string,
  volumeId: string,
  chapters: readonly StoredChapterPackage[],
): RestoredVolume {
  const isThere = connection.prepare(
    'SELECT 1 FROM chapters WHERE id = ? AND project_id = ? AND volume_id = ? AND deleted_at IS NULL',
  )
  const chapterIds = chapters.flatMap(({ restoredChapterId }) => restoredChapterId ?? [])
  // The ids alone are no proof: each chapter must still be undeleted and in this very volume, or
  // the old answer would name chapters that are not there.
  if (!chapterIds.every((id) => isThere.get(id, projectId, volumeId))) {
    throw new RecoveryRefusal(
      'volume',
      'A restored chapter was removed or moved. The original recovery copies have been retained.',
    )
  }
  return { volumeId, chapterIds, warnings: chapters.flatMap(({ warnings }) => warnings) }
}

function restoreTogether(
  connection: Connection,
  projectId: string,
  chapters: readonly StoredChapterPackage[],
  env: Env,
): { chapterId: string; warnings: string[] }[] {
  const identities: IdentityMap = new Map()
  const cohort = chapters.map(({ id, sourceChapterId }) => {
    const chapterId = copyIdOf(connection, 'chapters', sourceChapterId)
    const { graph } = readPackage(connection, id)
    identities.set(sourceChapterId, chapterId)
    reserveIdentities(graph, identities, chapterId)
    return { id, graph, chapter: { from: sourceChapterId, to: chapterId } }
  })
  // Only for the ids: what one chapter promised another may have kept, whichever comes first.
  for (const { graph, chapter } of cohort) remapRecoveryGraph(graph, projectId, chapter, identities)
  // A row may refer to one of a later chapter; the setting ends with the transaction.
  connection.pragma('defer_foreign_keys = ON')
  // Passing chapter.to keeps each chapter on the id that the others' references were already
  // mapped to.
  const answers = cohort.map(({ id, chapter }) =>
    restoreChapterRecovery(connection, id, {}, { chapterId: chapter.to, identities }, env),
  )
  relinkCopies(connection, projectId, identities)
  // Checked only after the last chapter is in place, since a fact may refer to a later one.
  // Answers keep the order of chapters, so index finds the matching capturedAt.
  for (const [index, { chapterId }] of answers.entries()) {
    const facts = Object.values(captureRecoveryGraph(connection, chapterId)).flat()
    for (const fact of facts) assertRecoveryReferences(connection, fact, chapters[index]!.capturedAt)
  }
  return answers
}
