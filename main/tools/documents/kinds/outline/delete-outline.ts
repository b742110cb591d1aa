/*
 * Deletes a chapter, or a volume with its chapters, in two stages. The preview works out the
 * deletion state and returns its revision and the chapter names for approval. The deletion works
 * the state out again inside a transaction, compares both with what was approved, and only then
 * applies it. Both stages put the cascade decision through the same check.
 */
import { stableStringify } from '../../../../../shared/json.ts'
import { DocumentError } from '../../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../../assistant/index.ts'
import {
  captureVolumeRecovery,
  deleteChaptersInTransaction,
  deleteOutlineNode,
} from '../../../../novel/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { type DeletionState, deletionState } from './deletion-state.ts'

/** What the author has seen and approved. */
export interface ReviewedDeletion {
  path: string
  /**
   * The `revision` of the deletion state at the time of the preview. If the state digests
   * differently later, the deletion is refused.
   */
  expectedImpactRevision: string
  affectedChapters: { id: string; title: string }[]
  /** A volume goes with its chapters only when its author has said so. */
  cascade: boolean
}

/** What an approval freezes and shows. */
export function previewOutlineDeletion(
  connection: Connection,
  scope: ToolScope,
  path: string,
  cascade: boolean,
): ReviewedDeletion & Pick<DeletionState, 'impact'> {
  const state = deletionState(connection, scope, path)
  assertDeletionDecision(state, cascade)
  const { revision: expectedImpactRevision, impact } = state
  return { path, expectedImpactRevision, affectedChapters: namesOf(state), cascade, impact }
}

/**
 * Keeps the order of the state, and the comparison with the approved list counts that order as
 * well.
 */
const namesOf = ({ chapters }: DeletionState) => chapters.map(({ id, title }) => ({ id, title }))

/** Deletes exactly what was reviewed, or nothing. */
export function deleteOutlineWithReview(
  connection: Connection,
  scope: ToolScope,
  { path, expectedImpactRevision, affectedChapters, cascade }: ReviewedDeletion,
): { chapterId: string; projectId: string }[] {
  // The checks and the deletion must see the same data, so the caller has to open the transaction
  // around this call.
  if (!connection.inTransaction) throw new Error('Outline deletion requires a transaction.')
  const state = deletionState(connection, scope, path)
  if (state.revision !== expectedImpactRevision)
    throw new DocumentError(
      'BASE_REVISION_CONFLICT',
      'The outline deletion impact changed. Preview it again before deleting.',
    )
  if (stableStringify(namesOf(state)) !== stableStringify(affectedChapters))
    throw new DocumentError(
      'BASE_REVISION_CONFLICT',
      'The affected chapters changed. Preview the deletion again.',
    )
  assertDeletionDecision(state, cascade)
  return applyDeletionState(connection, state)
}

/**
 * A volume with three chapters needs `cascade` true, and an empty volume passes either way. A
 * single chapter passes only with `cascade` false.
 */
export function assertDeletionDecision({ volumeId, chapters }: DeletionState, cascade: boolean): void {
  if (volumeId !== null && chapters.length > 0 && !cascade)
    throw new DocumentError(
      'CASCADE_DECISION_REQUIRED',
      'This volume contains chapters. Review the complete impact and explicitly request cascade deletion.',
    )
  if (volumeId === null && cascade)
    throw new DocumentError('VALIDATION_FAILED', 'A single-chapter deletion does not use cascade.')
}

/**
 * Checks neither revision nor cascade: the caller does that first, with a state read in the same
 * transaction. An empty volume gives an empty list.
 */
export function applyDeletionState(
  connection: Connection,
  { projectId, volumeId, chapters }: DeletionState,
): { chapterId: string; projectId: string }[] {
  // First: afterwards nobody knows which chapters the volume had.
  if (volumeId !== null) captureVolumeRecovery(connection, volumeId)
  const chapterIds = chapters.map(({ id }) => id)
  deleteChaptersInTransaction(connection, chapterIds)
  if (volumeId !== null) deleteOutlineNode(connection, volumeId)
  return chapterIds.map((chapterId) => ({ chapterId, projectId }))
}
