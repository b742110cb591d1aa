import type { ModelChoice } from '../../../shared/assistant/index.ts'

interface Wish<Hint> {
  count: number
  /** The first one writes when the others aren't wanted; without any, the author's usual one does. */
  models: readonly ModelChoice[]
  multiModel: boolean
  hints: readonly Hint[]
}

interface BatchPlan<Hint> {
  multiModel: boolean
  candidates: { model?: ModelChoice; variationHint?: Hint }[]
}

/** Versions differ by who writes them, or else by what each aims at. */
export function planGenerationBatch<Hint>({ count, models, multiModel, hints }: Wish<Hint>): BatchPlan<Hint> {
  if (multiModel && count > 1 && models.length > 1)
    return { multiModel: true, candidates: models.slice(0, count).map((model) => ({ model })) }
  const [model] = models
  return {
    multiModel: false,
    candidates: Array.from({ length: count }, (_, index) => ({
      model,
      ...(count > 1 && { variationHint: hints[index % hints.length] }),
    })),
  }
}
