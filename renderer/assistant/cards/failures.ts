import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import type { MessageKey } from '../../shell/index.ts'

type Reason = MessageKey extends infer Key
  ? Key extends `ai.assistant.toolFailure.${infer Name}`
    ? Name
    : never
  : never

const CODES: Partial<Record<Reason, readonly string[]>> = {
  passage: ['ANCHOR_NOT_FOUND', 'ANCHOR_AMBIGUOUS', 'OVERLAPPING_EDITS', 'QUOTE_NOT_FOUND'],
  contentChanged: ['CONFLICT', 'STALE_PAGE', 'REVISION_CONFLICT', 'PLAN_CHANGED', 'BASE_REVISION_CONFLICT'],
  readRequired: ['READ_REQUIRED'],
  ambiguousName: [
    'AMBIGUOUS_NAME',
    'AUTHOR_SELECTION_REQUIRED',
    'DUPLICATE_ASSET',
    'DUPLICATE_RELATION',
    'chapter_ambiguous',
  ],
  unknownTool: ['UNKNOWN_TOOL'],
  renamed: ['DOCUMENT_RENAMED'],
  novelDeleted: ['PROJECT_UNAVAILABLE'],
  notFound: [
    'OBJECT_UNAVAILABLE',
    'ASSET_UNAVAILABLE',
    'DOCUMENT_NOT_FOUND',
    'NOT_FOUND',
    'GONE',
    'GUIDE_PAGE_NOT_FOUND',
    'not_found',
    'chapter_not_found',
  ],
  validation: [
    'VALIDATION_FAILED',
    'INVALID_TEMPLATE_PLAN',
    'DOCUMENT_TOO_LARGE',
    'INVALID_RANGE',
    'INVALID_WINDOW',
    'INVALID_PATH',
    'CHOOSE_SOURCE',
    'CHOOSE_CHAPTER',
    'CHOOSE_REPORT',
  ],
  scopeDenied: ['SCOPE_DENIED', 'READ_ONLY', 'PROJECT_REQUIRED'],
  quoteCheck: ['QUOTATION_MISMATCH'],
  copied: ['COPIED_PASSAGE', 'NOT_STORABLE'],
  researchReload: ['RESEARCH_RUN_CONFLICT', 'READ_AGAIN', 'unavailable'],
  researchFull: ['RESEARCH_MEMORY_FULL'],
  directoryUnavailable: ['DIRECTORY_UNAVAILABLE'],
}

const REASONS = new Map(
  Object.entries(CODES).flatMap(([reason, codes]) => codes.map((code) => [code, reason as Reason] as const)),
)

/** Why a call did not work, in the author's words. What the tool itself has said may hold paths and ids. */
export function toolFailureKey({ resultPreview }: ToolItem): MessageKey {
  // Tools that read files say it with their status.
  const { status, code = status } = parsedRecord(resultPreview)
  return `ai.assistant.toolFailure.${(typeof code === 'string' && REASONS.get(code)) || 'generic'}`
}
