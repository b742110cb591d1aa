import { earlierTool } from '../../../../shared/assistant/earlier-tools.ts'
import { toolRow } from '../../../../shared/assistant/tools.ts'
import type { AssistantTurnItem, ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { hasFailed, isProposal } from '../../cards/result.ts'

/** What a turn shows, from top to bottom. */
export type TurnGroup =
  | WorkRecord
  | { kind: 'item'; key: string; item: AssistantTurnItem }
  /** Questions that are answered together. */
  | { kind: 'ask_group'; key: string; items: readonly ToolItem[] }
  /** Changes that need the author's word, decided or not, with nothing said between them. */
  | { kind: 'approval_group'; key: string; items: ToolItem[] }

/** Steps that led to what stands below them, folded behind one line. */
interface WorkRecord {
  kind: 'record'
  key: string
  items: readonly AssistantTurnItem[]
  startedAt?: number
  endedAt?: number
}

/** What the novel has got, also where nobody was asked: then it is news to its author. So is a helper that was sent out. */
const isChange = (item: ToolItem): boolean =>
  item.state === 'completed' &&
  (toolRow(item.toolName)?.deliverable === true ||
    earlierTool(item.toolName)?.hasWritten === true ||
    item.toolName === 'spawn_subagent') &&
  !hasFailed(item)

/** Text, changes, and what asks the author something stand in the open; all else is folded into records. */
export const isInline = (item: AssistantTurnItem): boolean =>
  item.kind === 'text' ||
  (item.kind === 'tool' && (item.interaction !== undefined || isProposal(item) || isChange(item)))

const isApproval = (item: AssistantTurnItem): item is ToolItem & { interaction: { kind: 'approval' } } =>
  item.kind === 'tool' && item.interaction?.kind === 'approval'

const isOpenQuestion = (item: AssistantTurnItem): item is ToolItem =>
  item.kind === 'tool' && item.interaction?.kind === 'ask' && item.interaction.status !== 'interrupted'

/** A text of blanks and format characters only, such as models say between two calls. */
const isBlank = (text: string): boolean => !/[^\s\p{Cf}]/u.test(text)

/** Some servers send a dot or a dash for thoughts that they keep to themselves. */
export const hasReasoningContent = (text: string): boolean => /[^\s\p{P}\p{Cf}]/u.test(text)

const inTheOpen = (item: AssistantTurnItem): TurnGroup =>
  isApproval(item)
    ? { kind: 'approval_group', key: `approvals-${item.id}`, items: [item] }
    : { kind: 'item', key: item.id, item }

export function groupTurnItems(items: readonly AssistantTurnItem[]): TurnGroup[] {
  const groups: TurnGroup[] = []
  let work: AssistantTurnItem[] = []
  let asks: ToolItem[] = []
  let boundary: AssistantTurnItem | undefined

  function closeWork(endHint?: number): void {
    if (work.length === 0) return
    const ends = [endHint, ...work.map(({ endedAt }) => endedAt)].filter((end) => end !== undefined)
    groups.push({
      kind: 'record',
      key: boundary ? `record-after-${boundary.id}` : 'record-start',
      items: work,
      startedAt: boundary?.endedAt ?? work[0]?.startedAt,
      ...(ends.length > 0 && { endedAt: Math.max(...ends) }),
    })
    work = []
  }

  function closeAsks(): void {
    const [first] = asks
    if (first && asks.length > 1 && asks.some(({ interaction }) => interaction?.status === 'pending'))
      groups.push({ kind: 'ask_group', key: `ask-group-${first.id}`, items: asks })
    else groups.push(...asks.map((item) => ({ kind: 'item' as const, key: item.id, item })))
    asks = []
  }

  for (const item of items) {
    if (item.kind === 'reasoning' && !hasReasoningContent(item.text)) continue
    if (item.kind === 'text' && isBlank(item.text)) continue
    if (!isInline(item)) {
      closeAsks()
      work.push(item)
      continue
    }
    closeWork(item.startedAt)
    if (isOpenQuestion(item)) asks.push(item)
    else {
      closeAsks()
      const before = groups.at(-1)
      if (before?.kind === 'approval_group' && isApproval(item)) before.items.push(item)
      else groups.push(inTheOpen(item))
    }
    boundary = item
  }
  closeAsks()
  closeWork()
  return groups
}
