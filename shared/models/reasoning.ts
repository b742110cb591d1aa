import { MODEL_PROVIDER_REASONING_EFFORTS, type ReasoningEffort, type ThinkingCapability } from './records.ts'

/**
 * The effort of which a model makes use when nobody has chosen one. An empty declared default means that it has none;
 * without any declaration it is the one nearest to the middle of the scale, of two the lower.
 */
export function resolveDefaultReasoningEffort(
  efforts: readonly ReasoningEffort[],
  declaredDefault?: string,
): ReasoningEffort | undefined {
  if (declaredDefault !== undefined) return efforts.find((effort) => effort === declaredDefault)
  const scale = MODEL_PROVIDER_REASONING_EFFORTS
  const distance = (effort: ReasoningEffort) => Math.abs(scale.indexOf(effort) - scale.indexOf('medium'))
  return scale
    .filter((effort) => efforts.includes(effort))
    .reduce<ReasoningEffort | undefined>(
      (nearest, effort) => (nearest === undefined || distance(effort) < distance(nearest) ? effort : nearest),
      undefined,
    )
}

/** Whether a model takes thinking, on or off, together with an effort. */
export function thinkingSelectionAllowed(
  { disabledEfforts }: ThinkingCapability,
  isEnabled: boolean,
  effort: ReasoningEffort | null | undefined,
): boolean {
  if (!effort) return true
  return isEnabled ? effort !== 'none' : disabledEfforts.includes(effort)
}
