import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { ApprovalQueue } from './approval-queue.tsx'
import { DecidedApproval } from './decided-approval.tsx'

/** Changes of one answer: what became of the decided ones, and below them those that wait. */
export function ApprovalGroup({ items }: { items: readonly ToolItem[] }) {
  const waiting = items.filter(({ interaction }) => interaction?.status === 'pending')
  return (
    <>
      {items
        .filter((item) => !waiting.includes(item))
        .map((item) => (
          <DecidedApproval key={item.id} item={item} />
        ))}
      {waiting.length > 0 && <ApprovalQueue items={waiting} />}
    </>
  )
}
