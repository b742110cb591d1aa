// What is said about finished prose: what contradicts earlier chapters, hints of the prose check, and what the author has
// decided about them.
import type { Subsystem } from '../runtime/index.ts'
import { registerTools, withNovel } from '../tools/index.ts'
import { consistencySteps, registerFindingHandlers } from './consistency/index.ts'
import { registerTextLintHandlers, registerWritingLexiconHandlers } from './lint/index.ts'
import { abortBeatAnnotations, registerReportHandlers } from './report/index.ts'
import { registerStyleProfileHandlers } from './style/index.ts'

export { connectReviewPorts } from './ports.ts'
export { buildLintConfigSnapshot } from './lint/index.ts'
export {
  getSuppressionSnapshot,
  listStyleProfileEntries,
  recordModelPreference,
  revokeStyleProfileEntry,
  upsertSuppression,
} from './style/index.ts'

// The import sits inside the callback, so lint-prose.ts is loaded by this line when the callback
// runs, not while this module is being evaluated.
registerTools(async () => withNovel({ lint_prose: (await import('./lint/lint-prose.ts')).lintProse }))

export const reviewSubsystem: Subsystem = {
  registerWritingLexiconHandlers,
  registerStyleProfileHandlers,
  registerTextLintHandlers,
  ...consistencySteps,
  registerReviewHandlers(getDatabase) {
    registerFindingHandlers(getDatabase)
    registerReportHandlers(getDatabase)
  },
  // Must stay below the spread of consistencySteps, whose step of the same name it replaces. It
  // calls the replaced step through consistencySteps, since going through this object would
  // recurse, and then also aborts the beat annotations.
  disposeConsistencyReviewScheduler() {
    consistencySteps.disposeConsistencyReviewScheduler()
    abortBeatAnnotations()
  },
}
