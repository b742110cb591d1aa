/*
 * Brings provider data of uncertain shape, from stored records, catalogues and settings forms,
 * into complete capability and parameter records. Reading never throws over a bad member: what is
 * unknown or malformed falls back to a default or is left out. An author's input takes a second
 * path, where it is laid over known capabilities and the API mode decides which of them survive.
 * Stored JSON is read through the same functions that prepared it for writing, so old or odd
 * records come out in the current form.
 */
import { isRecord } from '../../../shared/json.ts'
import {
  CHAT_REASONING_REPLAY_SCOPES,
  CHAT_REASONING_REPLAYS,
  MODEL_PROVIDER_REASONING_EFFORTS,
  type ModelCapabilities,
  type ModelProvider,
  type ModelProviderParameters,
  type ReasoningEffort,
  type ThinkingCapability,
} from '../../../shared/models/records.ts'
import type { CreateModelProviderInput } from '../../../shared/models/requests.ts'

/** What a server can do of which nobody has said anything. */
export const DEFAULT_CAPABILITIES: ModelCapabilities = {
  apiMode: 'chat_completions',
  supportVisual: false,
  supportsReasoningSummary: false,
  supportsReasoningContinuation: false,
  reasoningSummaryModes: [],
  supportsReasoningEffort: false,
  reasoningEfforts: [],
  // Only sends back what the model has demonstrably said.
  chatReasoningReplay: 'all_assistant_required',
  chatReasoningReplayScope: 'tool_call_turn',
}

/**
 * Without a provider the shared default object itself is returned, not a copy, so callers must not
 * change it.
 */
export function resolveModelCapabilities(provider: ModelProvider | undefined): ModelCapabilities {
  return provider ? normalizeModelResponseCapabilities(provider) : DEFAULT_CAPABILITIES
}

/** Reads capabilities from a stored record, a catalogue or an author's settings: members in either spelling. */
export function normalizeModelResponseCapabilities(raw: unknown): ModelCapabilities {
  // Anything but a record reads as an empty one, and each capability then takes its default.
  const source = isRecord(raw) ? raw : {}
  // The camelCase spelling wins; a null there falls through to the snake_case one just as an
  // absent member does.
  const read = (name: string) => source[name] ?? source[snakeCase(name)]
  // Efforts come first, because both the thinking settings and the default effort are checked
  // against the cleaned list.
  const reasoningEfforts = normalizeReasoningEfforts(read('reasoningEfforts'))
  const thinking = normalizeThinkingCapability(read('thinking'), reasoningEfforts)
  // A default effort that the model does not list is dropped, so a default that is present can be
  // sent.
  const defaultReasoningEffort = reasoningEfforts.find((effort) => effort === read('defaultReasoningEffort'))
  // Effort support needs both the flag and at least one known effort: a true flag beside an empty
  // list becomes false.
  return {
    apiMode: read('apiMode') === 'responses' ? 'responses' : 'chat_completions',
    supportVisual: read('supportVisual') === true,
    supportsReasoningSummary: Boolean(read('supportsReasoningSummary')),
    supportsReasoningContinuation: Boolean(read('supportsReasoningContinuation')),
    reasoningSummaryModes: textsOf(read('reasoningSummaryModes')),
    supportsReasoningEffort: Boolean(read('supportsReasoningEffort')) && reasoningEfforts.length > 0,
    reasoningEfforts,
    ...(thinking && { thinking }),
    ...(defaultReasoningEffort && { defaultReasoningEffort }),
    chatReasoningReplay:
      CHAT_REASONING_REPLAYS.find((mode) => mode === read('chatReasoningReplay')) ??
      DEFAULT_CAPABILITIES.chatReasoningReplay,
    chatReasoningReplayScope:
      CHAT_REASONING_REPLAY_SCOPES.find((scope) => scope === read('chatReasoningReplayScope')) ??
      DEFAULT_CAPABILITIES.chatReasoningReplayScope,
  }
}

/** In the order of the scale, whatever order they came in. */
function normalizeReasoningEfforts(raw: unknown): ReasoningEffort[] {
  // Filtering the scale instead of the input also drops unknown names and duplicates.
  const named = textsOf(raw)
  return MODEL_PROVIDER_REASONING_EFFORTS.filter((effort) => named.includes(effort))
}

/**
 * All or nothing: one malformed member discards the whole setting, so callers never see thinking
 * that is half described.
 */
function normalizeThinkingCapability(
  raw: unknown,
  efforts: readonly ReasoningEffort[],
): ThinkingCapability | undefined {
  if (!isRecord(raw)) return undefined
  const enabledMode = raw.enabledMode ?? raw.enabled_mode
  const defaultEnabled = raw.defaultEnabled ?? raw.default_enabled
  // An absent list means that no effort is disabled; a value that is there but is no array is
  // still rejected below.
  const disabled = raw.disabledEfforts ?? raw.disabled_efforts ?? []
  if (enabledMode !== 'enabled' && enabledMode !== 'adaptive') return undefined
  if (typeof defaultEnabled !== 'boolean' || !Array.isArray(disabled)) return undefined
  // The efforts are the cleaned ones, so disabling an effort that the model does not offer
  // discards the setting too.
  if (!disabled.every((effort) => efforts.includes(effort as ReasoningEffort))) return undefined
  return { enabledMode, defaultEnabled, disabledEfforts: [...new Set(disabled as ReasoningEffort[])] }
}

/** What an author says of a server, laid over what was known of it. */
export function resolveCapabilityInput(
  input: Partial<CreateModelProviderInput>,
  current: ModelCapabilities,
): ModelCapabilities {
  // With ?? an explicit false replaces a true, and only null or undefined keep the current value.
  const shared = {
    apiMode: input.apiMode ?? current.apiMode,
    supportVisual: input.supportVisual ?? current.supportVisual,
    chatReasoningReplay: input.chatReasoningReplay ?? current.chatReasoningReplay,
    chatReasoningReplayScope: input.chatReasoningReplayScope ?? current.chatReasoningReplayScope,
  }
  // Chat mode resets the summary and continuation members to their defaults. Once that result is
  // stored, going back to responses mode does not bring the earlier values back.
  if (shared.apiMode === 'chat_completions') return { ...DEFAULT_CAPABILITIES, ...shared }
  return {
    ...DEFAULT_CAPABILITIES,
    ...shared,
    supportsReasoningSummary: input.supportsReasoningSummary ?? current.supportsReasoningSummary,
    supportsReasoningContinuation:
      input.supportsReasoningContinuation ?? current.supportsReasoningContinuation,
    reasoningSummaryModes: textsOf(input.reasoningSummaryModes ?? current.reasoningSummaryModes),
  }
}

type ParameterInput = Pick<CreateModelProviderInput, 'maxTokens' | 'reasoningEffort' | 'contextWindowTokens'>

/** Absent and null both mean: not set. */
export function normalizeParameters(input: ParameterInput): ModelProviderParameters {
  // 0 becomes 1 and 250,000 becomes 200,000, while NaN or an infinity becomes 1200.
  const maxTokens = bounded(input.maxTokens, 1, 200_000, 1200)
  const contextWindowTokens = bounded(input.contextWindowTokens, 1024, 2_000_000, 0)
  const reasoningEffort = MODEL_PROVIDER_REASONING_EFFORTS.find((effort) => effort === input.reasoningEffort)
  return {
    ...(maxTokens !== undefined && { maxTokens }),
    ...(reasoningEffort && { reasoningEffort }),
    ...(contextWindowTokens !== undefined && { contextWindowTokens }),
  }
}

/**
 * Both limits are whole numbers, so rounding after the clamp can't leave the range.
 */
function bounded(
  value: number | null | undefined,
  least: number,
  most: number,
  otherwise: number,
): number | undefined {
  // Undefined lets the caller omit the member, so "not set" never turns into a number.
  if (value === undefined || value === null) return undefined
  return Number.isFinite(value) ? Math.round(Math.min(Math.max(value, least), most)) : otherwise
}

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.filter((entry) => typeof entry === 'string'))] : []
/**
 * For example, defaultReasoningEffort becomes default_reasoning_effort.
 */
const snakeCase = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
