import type { ModelChoice } from '../../shared/assistant/index.ts'
import type { StyleGenerationSurface } from '../../shared/lint/index.ts'
import { quillVane } from '../shell/index.ts'

export interface SurfaceModels {
  /** The one that the author has last picked among several for this kind of text. */
  preferred?: ModelChoice
  /** All that could write it: the picked one, the one that would anyway, then the others. */
  slate: readonly ModelChoice[]
}

/** Who can write other versions of a text. */
export async function readSurfaceModels(
  projectId: string,
  surface: StyleGenerationSurface,
): Promise<SurfaceModels> {
  const [profiles, picks] = await Promise.all([
    quillVane.listWorkloadModelProfiles(),
    quillVane.listStyleProfileEntries({ scope: 'project', projectId, kinds: ['model_preference'] }),
  ])
  const { options = [], servingId } = profiles.find(({ profile }) => profile === 'daily_driver') ?? {}
  const picked = picks.find(({ modelPreference }) => modelPreference?.surface === surface)?.modelPreference
  const models = options.map(({ providerId, modelId }) => ({ providerId, modelId }))
  const preferred = models.find(
    ({ providerId, modelId }) => providerId === picked?.providerId && modelId === picked.modelId,
  )
  const serving = models.find(({ providerId }) => providerId === servingId)
  return {
    preferred,
    slate: [...new Set([preferred, serving, ...models].filter((model) => model !== undefined))],
  }
}
