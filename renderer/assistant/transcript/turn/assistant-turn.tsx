/*
 * Lays a turn out from top to bottom. `groupTurnItems` sorts the items into open ones and folded
 * records, `withLiveRecord` adds a line where none would tell of the work, and each group then
 * goes to the component for its kind. The activity is derived once and handed only to the last
 * record.
 */
import { useMemo } from 'react'
import type { AssistantTurn, AssistantTurnItem } from '../../../../shared/assistant/turn/index.ts'
import { AssistantNotificationVisibility } from '../../attention/index.ts'
import { ApprovalGroup, AskQuestionGroup, ToolView } from '../../cards/index.ts'
import { AssistantText } from '../text/assistant-text.tsx'
import { deriveAssistantActivity } from './activity.ts'
import { groupTurnItems, type TurnGroup } from './group-turn-items.ts'
import { TurnOperationRecord } from './operation-record.tsx'
import { useRetryWait } from './use-retry-wait.ts'

interface AiAssistantTurnProps {
  turn: AssistantTurn
  /** When the author asked; without it, when the run first did something. */
  startedAt?: number
}

/** One answer, live or ended: texts and questions in the open, and what led to them behind lines that open. */
export function AiAssistantTurn({ turn, startedAt = turn.startedAt ?? undefined }: AiAssistantTurnProps) {
  const { items, end, compacting } = turn
  const isWorking = end === null
  const retryWait = useRetryWait(turn.retryWait)
  // Waiting for the network is a retry with a special reason, so both flags are then true and
  // `deriveAssistantActivity` picks the network.
  const activity = deriveAssistantActivity({
    items,
    active: isWorking,
    networkWaiting: retryWait?.reason === 'network_unavailable',
    retrying: retryWait !== null,
    compacting,
  })
  const groups = useMemo(() => groupTurnItems(items), [items])
  // While a question or an approval waits, no working line is added: the card itself shows what is
  // missing.
  const shown = withLiveRecord(groups, {
    isWorking: activity !== null && activity.kind !== 'ask' && activity.kind !== 'approval',
    startedAt,
    // Of any other end the line below tells.
    endedAt: end?.status === 'completed' ? end.at : undefined,
  })
  return shown.map((group, index) => {
    const isLast = index === shown.length - 1
    // The first record counts from when the author asked, so that the wait before the first step
    // is included; later ones count from their own start.
    if (group.kind === 'record')
      return (
        <TurnOperationRecord
          key={group.key}
          items={group.items}
          startedAt={index === 0 ? startedAt : group.startedAt}
          endedAt={group.endedAt ?? end?.at}
          isAnswered={end?.status === 'completed'}
          activity={isLast ? activity : null}
          retryWait={retryWait}
        />
      )
    if (group.kind === 'item' && group.item.kind === 'text')
      return <AssistantText key={group.key} item={group.item} />
    return (
      <AssistantNotificationVisibility
        key={group.key}
        runId={turn.runId}
        interactionIds={waitingIn(group.kind === 'item' ? [group.item] : group.items)}
        className="flex flex-col gap-4"
      >
        {group.kind === 'ask_group' && <AskQuestionGroup items={group.items} />}
        {group.kind === 'approval_group' && <ApprovalGroup items={group.items} />}
        {group.kind === 'item' && group.item.kind === 'tool' && <ToolView item={group.item} />}
      </AssistantNotificationVisibility>
    )
  })
}

/**
 * Ids of the requests in this group that are still undecided; the empty arrays of all other items
 * vanish in `flatMap`.
 */
const waitingIn = (items: readonly AssistantTurnItem[]): string[] =>
  items.flatMap((item) =>
    item.kind === 'tool' && item.interaction?.status === 'pending' ? item.interaction.interactionId : [],
  )

/** While the assistant works, the last line says so; where nothing else is to be seen, it says how long it took. */
export function withLiveRecord(
  groups: readonly TurnGroup[],
  { isWorking, startedAt, endedAt }: { isWorking: boolean; startedAt?: number; endedAt?: number },
): readonly TurnGroup[] {
  const last = groups.at(-1)
  // The key is the one that `groupTurnItems` will give to a record at this place, say
  // 'record-after-a1' below item a1. When the first step arrives, React therefore keeps the line,
  // and whether it is open, instead of mounting a new one.
  if (isWorking && last?.kind !== 'record') {
    const item = last?.kind === 'item' ? last.item : last?.items.at(-1)
    const key = item ? `record-after-${item.id}` : 'record-start'
    return [...groups, { kind: 'record', key, items: [], ...(!item && { startedAt }) }]
  }
  // What is left is an answer that completed with nothing to show: it gets an empty record for its
  // duration. A run that ended otherwise has no `endedAt` here and stays without.
  if (groups.length > 0 || endedAt === undefined) return groups
  return [{ kind: 'record', key: 'record-start', items: [], startedAt, endedAt }]
}
