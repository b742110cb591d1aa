import { toolRow } from '../../../shared/assistant/index.ts'
import type { DeclaredCall, NovelTextStreamInput } from '../../models/index.ts'
import { registerAccountCache } from '../../runtime/index.ts'
import type { AssistantRun } from '../record/index.ts'
import { onRunEnd } from './run-ends.ts'

/** What a model was asked when it wrote a chapter. Asked the same once more, it writes another version. */
export interface ForkRequestEnvelope extends Pick<AssistantRun, 'providerId' | 'modelId' | 'apiMode'> {
  runId: string
  stepSequence: number
  systemPrompts: readonly string[]
  messages: Extract<NovelTextStreamInput['messages'], readonly unknown[]>
  tools: readonly Omit<NonNullable<NovelTextStreamInput['tools']>[number], 'execute'>[]
}

/** So many chapters, the ones written last; a request can be as long as a book. */
const MAX_ENVELOPES = 16

/** By run: the latest answer that writes a text. Whether it is a chapter's is known once that is saved. */
const pending = new Map<string, ForkRequestEnvelope>()
const held = new Map<string, ForkRequestEnvelope>()
registerAccountCache(() => {
  pending.clear()
  held.clear()
})
onRunEnd(({ runId }) => pending.delete(runId))

const envelopeKey = (runId: string, stepSequence: number) => `${runId} ${stepSequence}`

/** Called with every whole answer, before its calls run. */
export function holdForkRequestEnvelope(
  calls: readonly DeclaredCall[],
  read: () => ForkRequestEnvelope,
): void {
  if (!calls.some(({ toolName }) => toolRow(toolName)?.forkable)) return
  const envelope = read()
  pending.set(envelope.runId, envelope)
}

/** The run's latest answer has written a chapter. */
export function bindForkRequestEnvelope(runId: string): void {
  const envelope = pending.get(runId)
  if (!envelope) return
  const key = envelopeKey(runId, envelope.stepSequence)
  held.delete(key)
  held.set(key, envelope)
  const [oldest] = held.keys()
  if (held.size > MAX_ENVELOPES) held.delete(oldest!)
}

/**
 * Also of a write that waits for its author, whose chapter says nothing of it yet. Undefined once newer ones have taken its
 * place, and after a start.
 */
export const readForkRequestEnvelope = ({
  runId,
  stepSequence,
}: Pick<ForkRequestEnvelope, 'runId' | 'stepSequence'>): ForkRequestEnvelope | undefined => {
  const latest = pending.get(runId)
  return latest?.stepSequence === stepSequence ? latest : held.get(envelopeKey(runId, stepSequence))
}
