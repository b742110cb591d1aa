import { z } from 'zod'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { ASSET_TYPES } from '../../../shared/story/index.ts'
import { answer, AppIpcError } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { ModelRunError } from '../transport/failure.ts'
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

/** Pages have a text for each reason; what the provider or the model has said stands beside it. */
async function sayingWhatFailed<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } catch (error) {
    if (!(error instanceof ModelRunError)) throw error
    const { code: reason, message, isQuote } = error
    const details = { reason, ...(isQuote && { said: message }) }
    throw new AppIpcError('MODEL_FAILED', IPC_ERROR_TOKENS.provider, details)
  }
}
