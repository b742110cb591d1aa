/*
 * Works out with which effort and thinking a backend model is asked, and stores what the author
 * chooses. Two settings each hold a map from model id to choice. Reading is lenient: a stored
 * choice that doesn't fit gives way to a default and is reported, but never changed. Writing is
 * strict, and refuses an effort or a combination that the model in the current catalogue doesn't
 * take.
 */
import { isRecord } from '../../../shared/json.ts'
import { resolveDefaultReasoningEffort, thinkingSelectionAllowed } from '../../../shared/models/reasoning.ts'
import type { ModelProviderParameters, ReasoningEffort } from '../../../shared/models/records.ts'
import type { GatewayReasoningChoice } from '../../../shared/models/requests.ts'
import { AppIpcError } from '../../ipc/index.ts'
import {
  type Connection,
  type Env,
  readSetting,
  runInTransaction,
  SETTING_KEYS,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { getCachedGatewayModelCatalogSync } from './account-catalog.ts'
import type { GatewayModel } from './catalog.ts'

interface EffectiveReasoning {
  /**
   * A member is left out when there is nothing to send: thinkingEnabled for a model without
   * thinking, reasoningEffort when neither a choice nor a default remains.
   */
  parameters: Pick<ModelProviderParameters, 'reasoningEffort' | 'thinkingEnabled'>
  /** The model takes no longer what the author once chose for it. */
  wasReset: boolean
}

/**
 * How a model of the backend is asked to think. A choice that it doesn't take (any more) is passed over and stays stored:
 * pages say so until the author chooses again.
 */
export function gatewayModelReasoning(connection: Connection, model: GatewayModel): EffectiveReasoning {
  const { id, reasoningEfforts, defaultReasoningEffort = '', thinking } = model
  // Without support for efforts the list counts as empty, so a stored effort can't match.
  const accepted = model.supportsReasoningEffort ? reasoningEfforts : []
  const storedEffort = readChoices(connection, SETTING_KEYS.gatewayReasoningEfforts)[id]
  const storedThinking = readChoices(connection, SETTING_KEYS.gatewayThinking)[id]
  const fallback = resolveDefaultReasoningEffort(accepted, defaultReasoningEffort)
  const chosen = accepted.find((effort) => effort === storedEffort)

  let reasoningEffort = chosen ?? fallback
  let thinkingEnabled = thinking?.defaultEnabled
  if (thinking) {
    // Thinking gives way before effort does. With high and off stored for a model that allows off
    // only with none, thinking returns to its default of on and high stays. Effort falls back only
    // if it doesn't fit the default thinking either.
    const isOn = storedThinking ? storedThinking === 'on' : thinking.defaultEnabled
    if (thinkingSelectionAllowed(thinking, isOn, reasoningEffort)) thinkingEnabled = isOn
    else if (!thinkingSelectionAllowed(thinking, thinking.defaultEnabled, reasoningEffort))
      reasoningEffort = fallback
  }
  // Without anything to choose from, nobody could answer the notice.
  const keepsEffort = !storedEffort || reasoningEffort === storedEffort || (!accepted.length && !thinking)
  // A thinking choice left over for a model that has no thinking is not reported.
  const keepsThinking = !thinking || !storedThinking || thinkingEnabled === (storedThinking === 'on')
  return {
    parameters: {
      ...(reasoningEffort && { reasoningEffort }),
      ...(thinkingEnabled !== undefined && { thinkingEnabled }),
    },
    wasReset: !keepsEffort || !keepsThinking,
  }
}

/** Null takes a choice back; without `thinkingEnabled` that one stays as it is. */
export function setGatewayModelReasoningEffort(
  connection: Connection,
  { modelId, reasoningEffort, thinkingEnabled }: GatewayReasoningChoice,
  env: Env = systemEnv,
): { ok: true } {
  const id = modelId.trim()
  if (!id) throw new AppIpcError('VALIDATION_FAILED', 'Gateway model id is required.')
  // No model is found for an unknown id or while nobody is signed in. Any effort is then refused,
  // but null still passes, so a choice can be taken back.
  const model = getCachedGatewayModelCatalogSync()?.models.find((known) => known.id === id)
  const accepted = model?.supportsReasoningEffort ? model.reasoningEfforts : []
  if (reasoningEffort !== null && !accepted.includes(reasoningEffort))
    throw new AppIpcError('VALIDATION_FAILED', 'This model does not support the requested reasoning effort.')
  const stored = readChoices(connection, SETTING_KEYS.gatewayThinking)[id]
  const thinking = model?.thinking
  // Left undefined, the stored choice counts; null, or nothing stored, leads to the model's
  // default.
  const wanted =
    (thinkingEnabled === undefined ? stored && stored === 'on' : thinkingEnabled) ?? thinking?.defaultEnabled
  // When the effort is taken back, the model's default is checked against thinking in its place.
  const effort = reasoningEffort ?? model?.defaultReasoningEffort
  if (thinking && wanted !== undefined && !thinkingSelectionAllowed(thinking, Boolean(wanted), effort))
    throw new AppIpcError(
      'VALIDATION_FAILED',
      'This model does not support this thinking and effort combination.',
    )
  // The two were checked as a pair, so they are written in one transaction.
  return runInTransaction(connection, () => {
    writeChoice(connection, SETTING_KEYS.gatewayReasoningEfforts, id, reasoningEffort, env)
    if (thinkingEnabled !== undefined) {
      // Null removes the entry, which is not the same as storing off: the model's default applies
      // again.
      const choice = thinkingEnabled === null ? null : thinkingEnabled ? 'on' : 'off'
      writeChoice(connection, SETTING_KEYS.gatewayThinking, id, choice, env)
    }
    return { ok: true }
  })
}

type Choices = Readonly<Record<string, string>>

function readChoices(connection: Connection, key: string): Choices {
  // Anything but a record counts as no choices, and entries that aren't text are dropped. As
  // writeChoice builds on this result, they vanish from storage with the next write.
  const stored = readSetting(connection, key)
  if (!isRecord(stored)) return {}
  return Object.fromEntries(
    Object.entries(stored).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  )
}

function writeChoice(
  connection: Connection,
  key: string,
  modelId: string,
  choice: ReasoningEffort | 'on' | 'off' | null,
  env: Env,
): void {
  // The setting is replaced as a whole, so the choices of the other models are read first and
  // carried over.
  const { [modelId]: _, ...others } = readChoices(connection, key)
  writeSetting(connection, key, choice === null ? others : { ...others, [modelId]: choice }, env)
}
