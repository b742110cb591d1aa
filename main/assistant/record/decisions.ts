/*
 * Keeps the exchange between a run and its author. requestDecisions marks calls as pending and
 * puts the run into waiting_user; decideApproval, answerAsk and settleBySubstitution each store
 * one decision, append its event and let goOn see whether others are still pending. The run
 * returns to running with the last of them. These functions write several rows and open no
 * transaction, so the caller's has to hold them together.
 */
import type { AskQuestion } from '../../../shared/assistant/ask.ts'
import { isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import type { RunDecisionOutcome } from '../../../shared/assistant/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { advanceMemoryAuthorRevision } from '../../story/index.ts'
import { readQuestions } from './earlier/journal.ts'
import type { AppendRunEvent } from './journal.ts'
import { type RealValues, recordPorts } from './ports.ts'
import { allocateRunStepSequence, requireRun, transitionRunRow } from './runs/runs.ts'
import { allowForGood } from './sessions/agent-settings.ts'
import {
  listOpenToolInstances,
  listToolInstances,
  readToolInstance,
  recordToolInstance,
  resultToStore,
  setInteraction,
  storeAnswer,
  storeApproval,
  type ToolInstance,
} from './tool-calls/tool-instances.ts'
import { toolResultPreview } from './tool-calls/tool-results.ts'

/**
 * What a run needs of its author. All that an answer asks is raised together, and the run waits for the last decision. The
 * first decision of each counts, from whichever window; it must name the stored call, since providers reuse their own ids.
 */
export type PendingDecision = { call: ToolInstance } & (
  | { kind: 'approval'; target?: Record<string, unknown> }
  | { kind: 'ask'; questions: readonly AskQuestion[] }
)

/**
 * Expects at least one decision. With an empty list the run would still be set to wait, with
 * nothing to answer that could wake it; askAgain returns early for that reason.
 */
export function requestDecisions(
  connection: Connection,
  append: AppendRunEvent,
  runId: string,
  pending: readonly PendingDecision[],
): void {
  for (const decision of pending) {
    // The interaction id is the id of the stored call itself, which is how a later decision finds
    // its way back to it.
    const { id: interactionId, providerCallId: toolCallId, toolName } = decision.call
    if (decision.kind === 'approval') {
      setInteraction(connection, interactionId, 'approval_required', { kind: 'approval' })
      const input = decision.target && { target: decision.target }
      append({
        runId,
        eventType: 'approval_requested',
        payload: { toolCallId, interactionId, toolName, input },
      })
    } else {
      const input = { questions: decision.questions }
      // The questions are stored with the interaction as well as sent in the event, so they can be
      // read again should the run be interrupted.
      setInteraction(connection, interactionId, 'ask_pending', { kind: 'ask', input })
      append({ runId, eventType: 'ask_requested', payload: { toolCallId, interactionId, input } })
    }
  }
  // With several pending, the run shows the kind of the last: an approval followed by an ask gives
  // ask.
  const waitingInteractionKind = pending.at(-1)?.kind
  transitionRunRow(connection, { runId, to: 'waiting_user', waitingInteractionKind })
}

/**
 * Questions that were open when a run was interrupted, asked again by the run that goes on in its place. Approvals are not:
 * the model proposes anew what it still wants, from what it finds then.
 */
export function askAgain(
  connection: Connection,
  append: AppendRunEvent,
  { sourceRunId, runId }: { sourceRunId: string; runId: string },
  env: Env = systemEnv,
): void {
  // Open here means interrupted with no answer stored. A question that was answered before the
  // interruption is left alone.
  const open = listToolInstances(connection, sourceRunId).flatMap((call) => {
    const { lifecycleStatus, interaction } = call
    const isOpen =
      lifecycleStatus === 'interrupted' && interaction?.kind === 'ask' && !('answer' in interaction)
    const questions = isOpen ? readQuestions(interaction) : []
    return questions.length > 0 ? { call, questions } : []
  })
  if (!open.length) return
  // One step for all the repeated questions, as if a single reply of the model had asked them
  // together.
  const stepSequence = allocateRunStepSequence(connection, runId)
  const pending = open.map(({ call: { toolName, args, effectClass }, questions }): PendingDecision => {
    // The copy belongs to the new run and gets a provider call id of its own; the interrupted call
    // stays as it is in the old run.
    const call = { runId, stepSequence, providerCallId: `call_${env.uuid()}`, toolName, args, effectClass }
    const id = recordToolInstance(connection, call, env)!
    // Read back from the database because requestDecisions needs the stored call with its id.
    return { call: readToolInstance(connection, id)!, kind: 'ask', questions }
  })
  requestDecisions(connection, append, runId, pending)
}

interface Decision {
  runId: string
  interactionId: string
}

export function decideApproval(
  connection: Connection,
  append: AppendRunEvent,
  {
    runId,
    interactionId,
    ...given
  }: Decision & { approved: boolean; reason?: string; alwaysAllow?: boolean },
): RunDecisionOutcome {
  // Checked before the call is looked up, so a late decision on an ended run gets its status
  // instead of an error.
  const ended = endedRun(connection, runId)
  if (ended) return ended
  const { approved } = given
  // A reason counts only with a no. It is trimmed, and a blank one is the same as none.
  const words = (!approved && given.reason?.trim()) || undefined
  const call = callOf(connection, { runId, interactionId })
  const { interaction: known } = call
  if (known?.kind === 'approval' && typeof known.approved === 'boolean') {
    // The real words come first, since the stored reason may be a notice that would never match.
    // Say a no was stored with "too long": the same no with " too long " is already recorded,
    // while "too short" or a yes is a conflict.
    if (known.approved !== approved || (realValuesOf(call).text ?? known.reason) !== words)
      refuse('This approval was already decided differently.')
    return { outcome: 'already_recorded' }
  }
  const place = { runId, id: interactionId, kind: 'message' } as const
  const reason = words && (recordPorts.whatMayBeStored(connection, place, words) ?? undefined)
  if (!storeApproval(connection, interactionId, { kind: 'approval', approved, reason }))
    refuse('No pending approval to respond to for this interaction.')
  // The capability is taken from the stored call and not from the request, so a window can't name
  // another one to be allowed for good.
  const { target } = (call.server.approval ?? {}) as { target?: { capability?: string } }
  if (approved && given.alwaysAllow && target?.capability) allowForGood(connection, target.capability)
  const { providerCallId: toolCallId } = call
  // Carries the reason as it was stored, not as it was typed.
  append({
    runId,
    eventType: 'approval_responded',
    payload: { toolCallId, interactionId, approved, reason },
  })
  return goOn(connection, runId)
}

/** `answer`: the same text for the same answers, whichever window has sent them. */
export function answerAsk(
  connection: Connection,
  append: AppendRunEvent,
  { runId, interactionId, answer: given }: Decision & { answer: string },
): RunDecisionOutcome {
  const ended = endedRun(connection, runId)
  if (ended) return ended
  const call = callOf(connection, { runId, interactionId })
  const { interaction, providerCallId: toolCallId } = call
  if (interaction?.kind !== 'ask') refuse('No Ask interaction exists for this tool call.')
  // The key alone tells that an answer exists, so even an empty one counts as given.
  if ('answer' in interaction) {
    const { result } = realValuesOf(call)
    // Compared as text, so the sender has to serialise the way JSON.stringify does: with ["a"]
    // known, [ "a" ] would be refused as a different answer.
    const known = result === undefined ? interaction.answer : JSON.stringify(result)
    if (known !== given) refuse('This Ask interaction was already answered differently.')
    return { outcome: 'already_recorded' }
  }
  const place = { runId, id: interactionId, kind: 'reply' } as const
  // The fallback has to be valid JSON, as the answer is parsed below to become the result of the
  // call.
  const answer = recordPorts.whatMayBeStored(connection, place, given) ?? '[]'
  // Reached only by a first answer; one that is sent again returns above and leaves the revision
  // as it was.
  const memoryAuthorRevision = advanceMemoryAuthorRevision(connection)
  const answered = { kind: 'ask', answer, memoryAuthorRevision } as const
  if (!storeAnswer(connection, interactionId, answered, JSON.parse(answer)))
    refuse('No pending Ask to answer for this interaction.')
  append({ runId, eventType: 'ask_answered', payload: { toolCallId, answer } })
  return goOn(connection, runId)
}

/**
 * Instead of the text that a call would write, its author has taken another one. That is a yes, and the call is done. Answers
 * false when somebody has decided on it before.
 */
export function settleBySubstitution(
  connection: Connection,
  append: AppendRunEvent,
  call: ToolInstance,
  given: unknown,
): boolean {
  const { id: interactionId, runId, providerCallId: toolCallId } = call
  // One store call below writes both the yes and this result, so the call never stands approved
  // without its text.
  const result = resultToStore(connection, call, given)
  const decision = { kind: 'approval', approved: true, via: 'turn_fork_candidate' } as const
  // Nothing has been appended at this point, so false leaves the journal as it was.
  if (endedRun(connection, runId) || !storeAnswer(connection, interactionId, decision, result)) return false
  append({ runId, eventType: 'approval_responded', payload: { toolCallId, interactionId, approved: true } })
  append({
    runId,
    eventType: 'tool_call_result',
    payload: { toolCallId, result: toolResultPreview(result) },
  })
  // What goOn answers is dropped: the caller learns that the call is settled, not whether the run
  // still waits for other decisions.
  goOn(connection, runId)
  return true
}

function endedRun(connection: Connection, runId: string): RunDecisionOutcome | undefined {
  const { status } = requireRun(connection, runId)
  return isTerminalRunStatus(status) ? { outcome: 'run_terminal', runStatus: status } : undefined
}

function callOf(connection: Connection, { runId, interactionId }: Decision): ToolInstance {
  const call = readToolInstance(connection, interactionId)
  // A call that doesn't exist gives undefined here and is refused just like one of another run.
  if (call?.runId !== runId) throw new AppIpcError('NOT_FOUND', 'This run has not asked that.')
  return call
}

/** Of long words about a book the record holds a notice, the same for all of them: they are known by themselves. */
const realValuesOf = ({ sessionId, id }: ToolInstance): RealValues =>
  recordPorts.realValues(sessionId)?.get(id) ?? {}

/** Whoever gets "recorded" has the run driven on. */
function goOn(connection: Connection, runId: string): RunDecisionOutcome {
  // Counts what is left after the decision just stored. With two calls pending, the first decision
  // gives recorded_waiting with 1, and the second sets the run to running and gives recorded.
  const pendingInteractions = listOpenToolInstances(connection, runId).filter(
    ({ lifecycleStatus }) => lifecycleStatus === 'approval_required' || lifecycleStatus === 'ask_pending',
  ).length
  if (pendingInteractions > 0) return { outcome: 'recorded_waiting', pendingInteractions }
  // The run may not be waiting at this point, and then its status is left alone.
  if (requireRun(connection, runId).status === 'waiting_user')
    transitionRunRow(connection, { runId, to: 'running' })
  return { outcome: 'recorded' }
}

/**
 * The return type never lets the compiler narrow types after a call, as answerAsk needs for its
 * interaction.
 */
function refuse(message: string): never {
  throw new AppIpcError('CONFLICT', message)
}
