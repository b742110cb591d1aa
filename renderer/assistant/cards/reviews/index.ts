// What a call changes in the author's texts.
export { ChangeView, CopyProposed, ProposedChange } from './change-view.tsx'
export { MissingReview } from './missing-review.tsx'
export { outdated } from './outdated.ts'
export { ChapterToolReview } from './tool-review.tsx'
export { useReview } from './use-review.ts'
export { useUndo } from './use-undo.ts'
