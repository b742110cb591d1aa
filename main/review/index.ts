// What is said about finished prose: hints of the prose check, and what the author has decided about them.
import type { Subsystem } from '../runtime/index.ts'
import { registerTools, withNovel } from '../tools/index.ts'
import { registerTextLintHandlers, registerWritingLexiconHandlers } from './lint/index.ts'
import { registerStyleProfileHandlers } from './style/index.ts'

export { buildLintConfigSnapshot } from './lint/index.ts'
export {
  getSuppressionSnapshot,
  listStyleProfileEntries,
  recordModelPreference,
  revokeStyleProfileEntry,
  upsertSuppression,
} from './style/index.ts'

registerTools(async () => withNovel({ lint_prose: (await import('./lint/lint-prose.ts')).lintProse }))

export const reviewSubsystem: Subsystem = {
  registerWritingLexiconHandlers,
  registerStyleProfileHandlers,
  registerTextLintHandlers,
}
