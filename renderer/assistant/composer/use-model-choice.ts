import type { ModelChoice } from '../../../shared/assistant/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'

/** The model that the next message goes to: the first that the author has set up. */
export function useModelChoice(): ModelChoice | undefined {
  const { value: providers } = useRead('model-providers', () => quillVane.listModelProviders())
  const provider = providers?.find(({ defaultModel }) => defaultModel)
  return provider && { providerId: provider.id, modelId: provider.defaultModel }
}
