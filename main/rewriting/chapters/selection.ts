/*
 * Puts a held version into its chapter and notes which model wrote it. The anchor is resolved
 * again at this point, since the author may have typed or decided on the card while the versions
 * were being written. Only after the replacement has succeeded is the batch dropped and a waiting
 * run sent on, so a refused selection leaves the versions where they were.
 */
import { createHash } from 'node:crypto'
import type { ForkAddress, ForkRefused } from '../../../shared/rewriting/index.ts'
import { documentFailure } from '../../assistant/calls/index.ts'
import { announceRunStates, requestRunContinuation } from '../../assistant/index.ts'
import { type Connection, type LocalDatabase, logErrorMetadata, systemEnv } from '../../runtime/index.ts'
import { replaceStandingProse } from '../../tools/index.ts'
import { refused, resolveTurnForkAnchor } from './anchor.ts'
import { cancelTurnForkBatch, findHeldCandidate, type HeldCandidate } from './batches.ts'

interface Selection extends ForkAddress {
  batchId: string
  candidateId: string
}

/**
 * Puts a version into the chapter in the place of the one that stands there, or was to. The other versions go, and a run that
 * has waited for its author goes on.
 */
export async function commitForkSelection(
  database: LocalDatabase,
  selection: Selection,
): Promise<{ ok: true; chapterId: string } | ForkRefused> {
  const { batchId, candidateId } = selection
  const chosen = findHeldCandidate(batchId, selection)
  if (!chosen) return refused('candidate_expired')
  // The kind is that of the time of writing. A version made for a waiting card is refused as
  // already settled once the card has been decided on, even if the approved text now stands in the
  // chapter.
  const written = await resolveTurnForkAnchor(database, selection, { kind: chosen.kind })
  if (!written.ok) return written
  const { scope, call, standing } = written
  const { chapterId } = standing
  // Text in front of the replaced part means that the call continued a chapter, and the receipt
  // then says "append" instead of "replace".
  const receipt = { callId: call.id, candidateId, chapterId, isAppended: standing.before !== '', chosen }
  try {
    await replaceStandingProse(scope, call, standing, {
      text: chosen.content,
      alsoWrite: (connection, revisions) =>
        insertForkSelectionReceipt(connection, { ...receipt, ...revisions }),
    })
  } catch (error) {
    // The chapter or the card can still change between the check above and the replacement, so
    // these two failures give the same refusals as the check does.
    const code = documentFailure(error)?.code
    if (code === 'CONFLICT') return refused('baseline_drifted')
    if (code === 'ALREADY_SETTLED') return refused('anchor_already_settled')
    logErrorMetadata('[rewriting] A version could not be put into its chapter', error, { ids: { chapterId } })
    return refused('write_failed')
  }
  cancelTurnForkBatch(batchId)
  // A committed write has no card that holds its run back, so there is nothing to continue.
  if (chosen.kind === 'pending_write') {
    requestRunContinuation(database, call.runId)
    announceRunStates()
  }
  return { ok: true, chapterId }
}

interface SelectionReceipt {
  callId: string
  candidateId: string
  chapterId: string
  isAppended: boolean
  /**
   * The revisions of the chapter body come from replaceStandingProse, which hands them to
   * `alsoWrite`.
   */
  base: number
  post: number
  chosen: HeldCandidate
}

/** The only place that tells which model has written what stands there now: the call keeps that of its run. */
function insertForkSelectionReceipt(connection: Connection, receipt: SelectionReceipt): void {
  const { callId, candidateId, chapterId, isAppended, base, post, chosen } = receipt
  connection
    .prepare(
      `INSERT INTO fork_selection_receipts (id, anchor_instance_id, attempt_id, chapter_id, mode, base_body_revision,
         post_body_revision, content_hash, content_producer_identity, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      crypto.randomUUID(),
      callId,
      candidateId,
      chapterId,
      isAppended ? 'append' : 'replace',
      base,
      post,
      createHash('sha256').update(chosen.content).digest('hex'),
      JSON.stringify(chosen.model),
      systemEnv.now(),
    )
}
