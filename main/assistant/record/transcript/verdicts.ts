import {
  type ExecutionOutcome,
  isSettled,
  leavesNoProof,
  type StoredEffectClass,
  type ToolLifecycle,
} from '../tool-calls/tool-instances.ts'

/**
 * Of every call the model must know three things: whether it took effect, whether it may be made again, and what to do
 * about it. What is not known is never called a failure that can be repeated.
 */
export interface ToolVerdict {
  category: 'succeeded' | 'committed' | 'not_started' | 'failed_before_commit' | 'unknown' | 'open'
  /** Null when nobody knows. */
  tookEffect: boolean | null
  safeToRetry: boolean
  /** Which of the notes the model reads with the answer. */
  note:
    | 'rejected'
    | 'committed'
    | 'not_started'
    | 'failed_before_commit'
    | 'unknown_write'
    | 'unknown_external'
    | null
}

/** Tools whose unknown outcome does no harm when they are called again. */
export const SAFE_EXTERNAL_READS = ['web_search', 'web_fetch', 'wait_for_subagents']

interface ToolFacts {
  toolName: string | null
  lifecycleStatus: ToolLifecycle
  effectClass: StoredEffectClass | null
  executionOutcome: ExecutionOutcome | null
  hasReceipt: boolean
  hasResult: boolean
}

const NOT_STARTED: ToolVerdict = {
  category: 'not_started',
  tookEffect: false,
  safeToRetry: true,
  note: 'not_started',
}
const SUCCEEDED: ToolVerdict = { category: 'succeeded', tookEffect: true, safeToRetry: true, note: null }
const COMMITTED: ToolVerdict = {
  category: 'committed',
  tookEffect: true,
  safeToRetry: false,
  note: 'committed',
}
const FAILED: ToolVerdict = {
  category: 'failed_before_commit',
  tookEffect: false,
  safeToRetry: true,
  note: 'failed_before_commit',
}

const BY_OUTCOME: Partial<Record<ExecutionOutcome, ToolVerdict>> = {
  succeeded: SUCCEEDED,
  committed: COMMITTED,
  not_started: NOT_STARTED,
  failed: FAILED,
}

const unknownVerdict = (effectClass: StoredEffectClass | null): ToolVerdict => ({
  category: 'unknown',
  tookEffect: null,
  safeToRetry: false,
  note: effectClass === 'external' ? 'unknown_external' : 'unknown_write',
})

export function classifyToolOutcome(facts: ToolFacts): ToolVerdict {
  const verdict = classify(facts)
  const isHarmless = verdict.category === 'unknown' && SAFE_EXTERNAL_READS.includes(facts.toolName ?? '')
  return isHarmless ? NOT_STARTED : verdict
}

function classify(facts: ToolFacts): ToolVerdict {
  const { lifecycleStatus, effectClass, executionOutcome, hasReceipt, hasResult } = facts
  // What the author refused never ran, whatever else the row says.
  if (lifecycleStatus === 'rejected') return { ...NOT_STARTED, note: 'rejected' }
  if (executionOutcome) return BY_OUTCOME[executionOutcome] ?? unknownVerdict(effectClass)
  if (!isSettled(facts)) return { category: 'open', tookEffect: null, safeToRetry: false, note: null }
  if (lifecycleStatus === 'completed' && hasResult) return SUCCEEDED
  // A local write and its receipt are one transaction: without a receipt nothing was written.
  if (effectClass === 'local_write' && hasReceipt) return COMMITTED
  return leavesNoProof(effectClass) ? unknownVerdict(effectClass) : NOT_STARTED
}
