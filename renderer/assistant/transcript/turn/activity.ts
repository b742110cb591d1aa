/*
 * Reduces the items of a turn and a few flags to the one activity worth naming. The checks run
 * from what blocks the run to what merely goes on, and the first that applies wins, so their order
 * is the rule.
 */
import type { InteractionKind } from '../../../../shared/assistant/index.ts'
import type { AssistantTurnItem, ToolItem } from '../../../../shared/assistant/turn/index.ts'

export type ActivityKind =
  | InteractionKind
  | 'network'
  | 'retry'
  | 'compacting'
  | 'thinking'
  | 'generating'
  | 'tool_input'
  | 'tool_waiting'
  | 'tool'
  | 'subagents'
  | 'processing'

/** What the assistant is doing right now. */
export interface AssistantActivity {
  kind: ActivityKind
  /** The item that it is about. */
  targetId?: string
  toolName?: string
}

interface Work {
  items: readonly AssistantTurnItem[]
  active: boolean
  networkWaiting?: boolean
  retrying?: boolean
  compacting?: boolean
  waitingInteractionKind?: InteractionKind | null
}

/**
 * States that are missing here are no activity; the search for a current call below relies on
 * that.
 */
const TOOL_ACTIVITY: Partial<Record<ToolItem['state'], ActivityKind>> = {
  receiving_input: 'tool_input',
  awaiting_execution: 'tool_waiting',
  running: 'tool',
}

export function deriveAssistantActivity({
  items,
  active,
  networkWaiting = false,
  retrying = false,
  compacting = false,
  waitingInteractionKind = null,
}: Work): AssistantActivity | null {
  if (!active) return null
  const isTool = (item: AssistantTurnItem): item is ToolItem => item.kind === 'tool'
  const calls = items.filter(isTool)
  // A pending question or approval comes first: the run can't go on without the author, whatever
  // the flags say.
  const waiting = calls.find(({ interaction }) => interaction?.status === 'pending')
  if (waiting?.interaction) return { kind: waiting.interaction.kind, targetId: waiting.id }
  if (waitingInteractionKind) return { kind: waitingInteractionKind }
  const last = items.at(-1)
  const about = (kind: ActivityKind): AssistantActivity => ({ kind, ...(last && { targetId: last.id }) })
  // Has to stand before `retrying`: while the network is away, the turn sets both.
  if (networkWaiting) return about('network')
  if (retrying) return about('retry')
  if (compacting) return { kind: 'compacting' }
  if (last?.kind === 'reasoning' && last.endedAt === undefined) return about('thinking')
  if (last?.kind === 'text' && last.phase === 'provisional') return about('generating')
  // Looks from the end for a call still under way. After a running and then a completed call, that
  // is the running one; with none, the assistant is 'processing'.
  const call = calls.findLast(({ interaction, state }) => !interaction && TOOL_ACTIVITY[state])
  const kind = call && TOOL_ACTIVITY[call.state]
  if (!kind) return about('processing')
  const isWaitingForOthers = kind === 'tool' && call.toolName === 'wait_for_subagents'
  return { kind: isWaitingForOthers ? 'subagents' : kind, targetId: call.id, toolName: call.toolName }
}
