import { ForkEntryRow } from '../../versions/fork-entry.tsx'
import { documentOf, Titled, writeTextsOf } from '../documents/index.ts'
import { ChangeView, MissingReview, outdated, ProposedChange, useReview } from '../reviews/index.ts'
import type { ApprovalCardProps } from './approval-card.tsx'
import type { Answers } from './approval-controls.tsx'
import { ApprovalFrame } from './approval-frame.tsx'

/** Texts that are no part of the novel are approved like anything else. */
const ANSWERS: Partial<Record<string, Answers>> = {
  chapter: 'prose',
  'chapter-outline': 'change',
  'chapter-story': 'change',
  'chapter-sync': 'change',
  'project-rules': 'change',
  'project-synopsis': 'change',
  'volume-outline': 'change',
  'pitch-section': 'change',
}

/** A change of one of the author's texts: what goes and what comes, as long as the text is the one that was meant. */
export function DocumentApproval({ children, ...card }: ApprovalCardProps) {
  const { item } = card
  const read = useReview(item)
  const review = read.value
  const document = documentOf(item)
  return (
    <ApprovalFrame
      {...card}
      title={<Titled textKey={writeTextsOf(item.toolName).change} document={document} />}
      answers={ANSWERS[document.kind ?? '']}
      canApprove={review?.status === 'ready'}
      prose={document.kind === 'chapter' && review?.status === 'ready' ? review : undefined}
      change={changeView()}
      controls={
        <>
          <ForkEntryRow item={item} />
          {children}
        </>
      }
    />
  )

  function changeView() {
    if (review?.status === 'ready') return <ChangeView itemId={item.id} review={review} />
    return (
      <>
        {review?.proposed && <ProposedChange proposed={review.proposed} />}
        {!outdated(item, review) && <MissingReview item={item} {...read} />}
      </>
    )
  }
}
