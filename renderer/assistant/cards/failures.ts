/*
 * Turns what a failed tool has said into the key of a translated message. A table groups the known
 * codes by reason and is flipped once, at load, into a lookup from code to reason. A result is
 * matched by its code, then by its error, then by patterns over the wording, and ends at `generic`
 * when none of them fits.
 */
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import type { MessageKey } from '../../shell/index.ts'

/**
 * Takes the reasons from the message keys themselves, so a reason without a translation doesn't
 * compile.
 */
type Reason = MessageKey extends infer Key
  ? Key extends `ai.assistant.toolFailure.${infer Name}`
    ? Name
    : never
  : never

const CODES: Partial<Record<Reason, readonly string[]>> = {
  passage: ['ANCHOR_NOT_FOUND', 'ANCHOR_AMBIGUOUS', 'OVERLAPPING_EDITS', 'QUOTE_NOT_FOUND'],
  contentChanged: [
    'CONFLICT',
    'STALE_PAGE',
    'STALE_CURSOR',
    'REVISION_CONFLICT',
    'REVISION_REQUIRED',
    'ENTITY_CHANGED',
    'PLAN_CHANGED',
    'BASE_REVISION_CONFLICT',
  ],
  nothingChanged: ['NOTHING_CHANGED'],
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
    'INVALID_FRONTMATTER',
    'DOCUMENT_TOO_LARGE',
    'INVALID_RANGE',
    'INVALID_WINDOW',
    'INVALID_PATH',
    'CHOOSE_SOURCE',
    'CHOOSE_CHAPTER',
    'CHOOSE_REPORT',
    'CHOOSE_TEMPLATE',
  ],
  scopeDenied: ['SCOPE_DENIED', 'READ_ONLY', 'PROJECT_REQUIRED'],
  quoteCheck: ['QUOTATION_MISMATCH'],
  copied: ['COPIED_PASSAGE', 'NOT_STORABLE'],
  researchReload: ['RESEARCH_RUN_CONFLICT', 'READ_AGAIN', 'unavailable'],
  researchFull: ['RESEARCH_MEMORY_FULL'],
  directoryUnavailable: ['DIRECTORY_UNAVAILABLE'],
  helperLimit: ['HELPER_LIMIT'],
  helperAtWork: ['HELPER_AT_WORK'],
}

/**
 * A code belongs under one reason only: were it listed twice, the later entry would win.
 */
const REASONS = new Map(
  Object.entries(CODES).flatMap(([reason, codes]) => codes.map((code) => [code, reason as Reason] as const)),
)

/** Earlier versions had no codes for these. */
const SENTENCES: readonly [sentence: RegExp, reason: Reason][] = [
  [/^Unknown tool:/, 'unknownTool'],
  [/Evidence check failed|quote (?:does not|must) match|quotes match several reading groups/i, 'quoteCheck'],
  [/^(?:Input validation failed for tool|RESEARCH_INPUT_INVALID|REPORT_VALIDATION_FAILED) /, 'validation'],
  [/reading group is (?:still open|already saved)|every page of this reading group/i, 'validation'],
  [
    /already (?:has )?saved analysis|source catalog|current source list|(?:reading|material) cursor is /i,
    'validation',
  ],
]

/** Why a call did not work, in the author's words. What the tool itself has said may hold paths and ids. */
export function toolFailureKey({ resultPreview }: ToolItem): MessageKey {
  // The prefix has to go before parsing and matching, because some patterns are anchored at the
  // start: `Error executing tool: Unknown tool: x` is matched as `Unknown tool: x`.
  const said = resultPreview?.replace(/^Error executing tool: /, '') ?? null
  // Tools that read files say it with their status, earlier ones in the error or in nothing but a sentence.
  const { status, code = status, error = said } = parsedRecord(said)
  // Exact codes come before patterns. With `{"status":"not_found"}` the code falls back to the
  // status and gives `notFound`. A missing value becomes the string `undefined`, which is no key
  // of the map, so the search goes on.
  const reason =
    REASONS.get(String(code)) ??
    REASONS.get(String(error)) ??
    SENTENCES.find(([sentence]) => sentence.test(String(error)))?.[1]
  return `ai.assistant.toolFailure.${reason ?? 'generic'}`
}
