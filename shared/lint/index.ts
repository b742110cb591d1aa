// What pages and the main process know of the prose check without being able to check: its records, its places, its groups
// of words. `engine/` has its own door.
export type {
  LintConfig,
  LintParagraphInput,
  LintParagraphResult,
  LintViolation,
  SuppressionSnapshot,
} from './engine/types.ts'
export type { LintRequest, LintResponse } from './engine/run-request.ts'
export { type LintLine, splitParagraphs, toParagraphInputs } from './lines/paragraphs.ts'
export * from './requests.ts'
export * from './words/platform-groups.ts'
