import type { ProposedText, ToolReview } from '../../../shared/assistant/index.ts'
import { documentFailure } from '../../assistant/calls/index.ts'

/** What the refusal of a call says about the thing that it is about. */
const OUTDATED: Partial<Record<string, 'conflict' | 'gone' | 'novelGone'>> = {
  CONFLICT: 'conflict',
  BASE_REVISION_CONFLICT: 'conflict',
  ANCHOR_NOT_FOUND: 'conflict',
  ANCHOR_AMBIGUOUS: 'conflict',
  DOCUMENT_NOT_FOUND: 'gone',
  OBJECT_UNAVAILABLE: 'gone',
  chapter_not_found: 'gone',
  PROJECT_UNAVAILABLE: 'novelGone',
}

/**
 * What a card shows of a call. Of what can't be done any longer its author learns why, and still reads what was proposed:
 * nobody should have to pay for it twice.
 */
export async function reviewOrProposal(
  review: () => Promise<ToolReview | undefined> | ToolReview | undefined,
  proposed?: ProposedText,
): Promise<ToolReview> {
  try {
    return (await review()) ?? { status: 'unavailable', proposed }
  } catch (error) {
    const refused = documentFailure(error)
    if (refused) return { status: OUTDATED[refused.code] ?? 'unavailable', proposed }
    throw error
  }
}
