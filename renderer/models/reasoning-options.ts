/*
 * Works out from a provider record which ways of thinking can be chosen, which is the default and
 * which holds now. Without a thinking switch the choices are the efforts alone; with a switch but
 * no efforts they are off and on; with both, "none" comes first if it is allowed, then the other
 * efforts. Each choice carries the parameters to save, so the composer hook can look a picked
 * value up again and send them.
 */
import { resolveDefaultReasoningEffort, thinkingSelectionAllowed } from '../../shared/models/reasoning.ts'
import type { ModelProvider, ReasoningEffort } from '../../shared/models/records.ts'
import type { GatewayReasoningChoice } from '../../shared/models/requests.ts'

/** One of the efforts; "none" is also thinking that is off, "enabled" thinking that knows no efforts. */
export type ReasoningValue = ReasoningEffort | 'enabled'

interface ReasoningOptions {
  choices: { value: ReasoningValue; parameters: Omit<GatewayReasoningChoice, 'modelId'> }[]
  defaultEffort: ReasoningValue | null
  selectedEffort: ReasoningValue | null
}

/** What an author can choose for a model, and what holds now. */
export function composerReasoningOptions(provider: ModelProvider): ReasoningOptions {
  const { source, thinking, parameters, defaultReasoningEffort } = provider
  const efforts = provider.supportsReasoningEffort ? (provider.reasoningEfforts ?? []) : []
  // Undefined is kept for sources other than the gateway. The tests expect such a model to default
  // to its middle effort, and a gateway model that declares nothing to have null.
  const declared = source === 'gateway' ? (defaultReasoningEffort ?? '') : undefined
  const defaultEffort = resolveDefaultReasoningEffort(efforts, declared) ?? null
  // A saved effort counts only while it is still offered: with "low" offered and "max" saved, the
  // default takes its place.
  const selectedEffort = efforts.find((effort) => effort === parameters.reasoningEffort) ?? defaultEffort
  if (!thinking) {
    const choices = efforts.map((value) => ({ value, parameters: { reasoningEffort: value } }))
    return { choices, defaultEffort, selectedEffort }
  }

  // A saved false must hold against a default of true, so only a missing value falls through.
  const isOn = parameters.thinkingEnabled ?? thinking.defaultEnabled
  const whenOn = <T>(isThinking: boolean, value: T) => (isThinking ? value : 'none')
  if (efforts.length === 0) {
    return {
      choices: [
        { value: 'none', parameters: { reasoningEffort: null, thinkingEnabled: false } },
        { value: 'enabled', parameters: { reasoningEffort: null, thinkingEnabled: true } },
      ],
      defaultEffort: whenOn(thinking.defaultEnabled, 'enabled'),
      selectedEffort: whenOn(isOn, 'enabled'),
    }
  }
  // Turning thinking off still sends an effort, so this takes the first one allowed with it,
  // trying the current, then the default, then the rest in order. If none is allowed, there is no
  // "none" choice.
  const offWith = [selectedEffort, defaultEffort, ...efforts].find(
    (effort) => effort && thinkingSelectionAllowed(thinking, false, effort),
  )
  const off = offWith && {
    value: 'none' as const,
    parameters: { reasoningEffort: offWith, thinkingEnabled: false },
  }
  // "none" is left out here because the off choice already stands for it; otherwise it could
  // appear twice.
  const on = efforts
    .filter((effort) => effort !== 'none')
    .map((value) => ({ value, parameters: { reasoningEffort: value, thinkingEnabled: true } }))
  return {
    choices: [...(off ? [off] : []), ...on],
    defaultEffort: whenOn(thinking.defaultEnabled, defaultEffort),
    selectedEffort: whenOn(isOn, selectedEffort),
  }
}
