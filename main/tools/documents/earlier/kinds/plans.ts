/*
 * Reads a stored draft as a plan and puts names to it within its project; without a project or a
 * plan the answer is null.
 */
import type { WritingPlan } from '../../../../../shared/assistant/index.ts'
import { documentFailure } from '../../../../assistant/calls/index.ts'
import { parsePlanSet } from '../../../../assistant/record/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { nameWritingPlan } from '../../../plans/names.ts'
import { fieldsIn, type StoredDraft } from './draft.ts'

/** Null for a draft that breaks off before it is a plan. */
export function describePlanDraft(
  connection: Connection,
  draft: Pick<StoredDraft, 'content' | 'projectId'>,
): WritingPlan | null {
  try {
    const plan = parsePlanSet(fieldsIn(draft))
    return plan && draft.projectId ? nameWritingPlan(connection, draft.projectId, plan) : null
  } catch (error) {
    // Only what documentFailure recognises counts as an unreadable draft, any other error reaches
    // the caller.
    if (documentFailure(error)) return null
    throw error
  }
}
