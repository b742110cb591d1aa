import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { ForkEntryRow } from '../../versions/fork-entry.tsx'
import { ChangeView, CopyProposed, ProposedChange } from './change-view.tsx'
import { MissingReview } from './missing-review.tsx'
import { UndoRow } from './undo-row.tsx'
import { useReview } from './use-review.ts'

/** Behind the row of a call that writes: the change, and the way back; of one that was not made the text to take along. */
export function ChapterToolReview({ item }: { item: ToolItem }) {
  const read = useReview(item)
  const review = read.value
  if (review?.status === 'ready')
    return (
      <>
        <ChangeView itemId={item.id} review={review} />
        {review.proposed && <CopyProposed text={review.proposed.after} />}
        <div className="flex flex-wrap items-start gap-2 empty:hidden">
          {/* A version that was taken back has another one beneath it, which can be taken back, too. */}
          <UndoRow key={review.after} item={item} canUndo={review.canUndo} />
          <ForkEntryRow item={item} />
        </div>
      </>
    )
  return review?.proposed ? (
    <ProposedChange proposed={review.proposed} />
  ) : (
    <MissingReview item={item} {...read} />
  )
}
