import { persistableToolArgsJson } from '../../../../shared/assistant/tool-input/index.ts'
import { isRecord, parsedJson } from '../../../../shared/json.ts'
import type { RealValues } from '../ports.ts'
import {
  type ExecutionOutcome,
  SERVER,
  type StoredEffectClass,
  type ToolLifecycle,
} from '../tool-calls/tool-instances.ts'
import type { SnapshotPart } from './snapshot.ts'
import { classifyToolOutcome, type ToolVerdict } from './verdicts.ts'

/** A call as any model can read it, whichever one made it. */
export interface NeutralToolCall {
  instanceId: string
  /** Under which the call is stored, declared and answered. */
  providerCallId: string
  toolName: string
  effectClass: StoredEffectClass | null
  argsText: string
  result: unknown
  hasResult: boolean
  /** The result is what the author has answered. */
  isAuthorAnswer: boolean
  /** The author has agreed to it, which holds for this one call. */
  wasApproved: boolean
  /** Why the author refused. */
  refusal: string | null
  correctionNote: string | null
  verdict: ToolVerdict
}

type Corrections = ReadonlyMap<unknown, Record<string, unknown>>

/** What became known of calls after their run had closed. Later corrections of the same call win. */
export function foldLateCorrections(parts: readonly SnapshotPart[]): Corrections {
  const corrections = new Map<unknown, Record<string, unknown>>()
  for (const { kind, payload } of parts) {
    if (kind !== 'late_correction' || typeof payload.instanceId !== 'string') continue
    corrections.set(payload.instanceId, { ...corrections.get(payload.instanceId), ...payload })
  }
  return corrections
}

interface Circumstances {
  real?: RealValues
  correction?: Record<string, unknown>
  hasReceipt: boolean
  runHasEnded: boolean
}

/** The same row in the same circumstances is the same call, so what is made of it can be kept by it. */
const known = new WeakMap<SnapshotPart | RealValues, Circumstances & { call: NeutralToolCall }>()

export function toNeutralCall(part: SnapshotPart, circumstances: Circumstances): NeutralToolCall {
  const { correction, real, hasReceipt, runHasEnded } = circumstances
  // Nothing of real values is kept here for longer than they are themselves.
  const key = real ?? part
  const before = known.get(key)
  const isSame = before?.hasReceipt === hasReceipt && before.runHasEnded === runHasEnded
  if (isSame && before.correction === correction) return before.call
  const call = neutralCall(part, circumstances)
  known.set(key, { ...circumstances, call })
  return call
}

function neutralCall(
  part: SnapshotPart,
  { correction = {}, real = {}, hasReceipt, runHasEnded }: Circumstances,
): NeutralToolCall {
  const { payload, interaction, interactionKind } = part
  const result = real.result ?? correction.result ?? payload.result
  const hasResult = result !== undefined
  const facts = {
    toolName: part.toolName,
    lifecycleStatus: (correction.lifecycleStatus as ToolLifecycle) ?? part.lifecycleStatus ?? 'interrupted',
    effectClass: part.effectClass,
    executionOutcome: (correction.executionOutcome as ExecutionOutcome) ?? part.executionOutcome,
    hasReceipt,
    hasResult,
  }
  const found = classifyToolOutcome(facts)
  // Nothing is open in a run that has ended.
  const verdict =
    found.category === 'open' && runHasEnded
      ? classifyToolOutcome({ ...facts, lifecycleStatus: 'interrupted' })
      : found
  return {
    instanceId: part.id,
    providerCallId: part.providerCallId ?? part.id,
    toolName: part.toolName ?? '',
    effectClass: part.effectClass,
    argsText: real.args ?? objectText(payload.args),
    result,
    hasResult,
    isAuthorAnswer:
      interactionKind === 'ask' && part.lifecycleStatus === 'completed' && 'answer' in interaction,
    wasApproved: interactionKind === 'approval' && interaction.approved === true,
    refusal:
      interactionKind === 'approval' && !interaction.approved
        ? (real.text ?? textOf(interaction.reason))
        : null,
    correctionNote: textOf(correction.note),
    verdict,
  }
}

/**
 * Earlier versions have stored whatever the model sent, and beside it what the program itself had found out. No server takes
 * back anything but an object, and no model sees the rest.
 */
function objectText(args: unknown): string {
  const given = typeof args === 'string' ? parsedJson(args) : undefined
  if (!isRecord(given)) return persistableToolArgsJson(args)
  if (!Object.hasOwn(given, SERVER)) return args as string
  const { [SERVER]: _, ...sent } = given
  return JSON.stringify(sent)
}

const textOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)
