import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { ChangeView } from './change-view.tsx'
import { MissingReview } from './missing-review.tsx'
import { UndoRow } from './undo-row.tsx'
import { useReview } from './use-review.ts'

/** Behind the row of a call that writes: the change, and the way back. */
export function ChapterToolReview({ item }: { item: ToolItem }) {
  const read = useReview(item)
  const review = read.value
  if (review?.status !== 'ready') return <MissingReview item={item} {...read} />
  return (
    <>
      <ChangeView itemId={item.id} review={review} />
      <UndoRow item={item} canUndo={review.canUndo} />
    </>
  )
}
