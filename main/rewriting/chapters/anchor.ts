import type {
  ForkAddress,
  ForkRefusal,
  ForkRefused,
  TurnForkAnchor,
  WritingModel,
} from '../../../shared/rewriting/index.ts'
import { documentFailure } from '../../assistant/calls/index.ts'
import {
  type ForkRequestEnvelope,
  readForkRequestEnvelope,
  type ToolScope,
  toolScopeOf,
} from '../../assistant/index.ts'
import { readToolInstance, type ToolInstance } from '../../assistant/record/index.ts'
import { getModelProviderCredential } from '../../models/index.ts'
import type { Connection, LocalDatabase } from '../../runtime/index.ts'
import { applicationPorts } from '../../shell/index.ts'
import { readProposedProse, readStandingProse, type StandingProse } from '../../tools/index.ts'

/** A chapter that the assistant has written, or would write, and all that another version of it needs. */
export interface WrittenAnchor {
  ok: true
  call: ToolInstance
  scope: ToolScope
  envelope: ForkRequestEnvelope
  standing: StandingProse
  anchor: TurnForkAnchor
}

export const refused = (refusal: ForkRefusal): ForkRefused => ({ ok: false, refusal })

/**
 * Other versions take the place of what a call has written, so nobody may have changed that: an author who has must hear of
 * it before they pay. `isLatest` waits for words that are still on their way; `kind` says what the versions were written for.
 */
export async function resolveTurnForkAnchor(
  database: LocalDatabase,
  { sessionId, runId, toolInstanceId }: ForkAddress,
  { isLatest = true, kind: wanted }: { isLatest?: boolean; kind?: TurnForkAnchor['kind'] } = {},
): Promise<WrittenAnchor | ForkRefused> {
  const call = database.read((db) => readToolInstance(db, toolInstanceId))
  if (call?.runId !== runId || call.sessionId !== sessionId) return refused('anchor_not_found')
  const isProposed = call.lifecycleStatus === 'approval_required'
  const kind = isProposed ? 'pending_write' : 'committed_write'
  if (wanted && wanted !== kind) return refused('anchor_already_settled')
  const envelope = readForkRequestEnvelope(call)
  if (!envelope) return refused('anchor_context_expired')
  if (envelope.apiMode !== 'chat_completions') return refused('anchor_protocol_unsupported')
  if (isLatest) await applicationPorts.application?.handOverTyped()
  const scope = toolScopeOf(database, runId)
  const readProse = isProposed ? readProposedProse : readStandingProse
  const standing = await readProse(scope, call).catch((error: unknown) => {
    if (!documentFailure(error)) throw error
    return 'gone' as const
  })
  if (standing === 'gone') return refused('anchor_not_found')
  if (standing === null) return refused('anchor_not_a_prose_write')
  if (standing === undefined) return refused('baseline_drifted')
  const { projectId, chapterId, title: chapterTitle } = standing
  const model = database.read((db) => writerOf(db, envelope))
  const anchor = { kind, projectId, chapterId, chapterTitle, model } as const
  return { ok: true, call, scope, envelope, standing, anchor }
}

const writerOf = (connection: Connection, { providerId, modelId }: ForkRequestEnvelope): WritingModel => ({
  providerId,
  modelId,
  providerName: getModelProviderCredential(connection, { providerId, modelId })?.provider.name ?? '',
})
