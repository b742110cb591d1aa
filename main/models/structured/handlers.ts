/*
 * Lets the pages ask for asset drafts over IPC: each handler names a schema for its input, takes
 * the database at the time of the call, and has failures of the model work turned into what
 * `modelFailureForPages` makes of them.
 */
import { z } from 'zod'
import { ASSET_TYPES } from '../../../shared/story/index.ts'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { modelFailureForPages } from '../failure-for-pages.ts'
import { extractAssetDraftFromText, generateAssetDrafts } from './asset-drafts.ts'

const text = z.string()

export function registerAssetGenerationHandlers(getDatabase: DatabaseAccessor): void {
  answer(
    'aiAssetGenerate',
    z.object({ prompt: text, projectId: text.optional(), language: text.default('zh-CN') }),
    (input) => sayingWhatFailed(generateAssetDrafts(getDatabase(), input)),
  )
  answer(
    'assetExtractDraft',
    z.object({
      projectId: text,
      text,
      assetType: z.enum(ASSET_TYPES),
      userInstruction: text.optional(),
    }),
    (input) => sayingWhatFailed(extractAssetDraftFromText(getDatabase(), input)),
  )
}

async function sayingWhatFailed<Result>(work: Promise<Result>): Promise<Result> {
  try {
    // Without `await` the promise would leave the `try` before it fails, and the `catch` would
    // never see the error.
    return await work
  } catch (error) {
    throw modelFailureForPages(error)
  }
}
