import { ForkEntryRow } from '../../versions/fork-entry.tsx'
import { documentOf, Titled, writeTextsOf } from '../documents/index.ts'
import { ChangeView, MissingReview, outdated, ProposedChange, useReview } from '../reviews/index.ts'
import type { ApprovalCardProps } from './approval-card.tsx'
import type { Answers } from './approval-controls.tsx'
import { ApprovalFrame } from './approval-frame.tsx'
import { targetOf } from './target.ts'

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

/**
 * A change of one of the author's texts: what goes and what comes, as long as the text is the one that was meant. Where there
 * is none yet, nothing of theirs could be kept.
 */
export function DocumentApproval({ children, ...card }: ApprovalCardProps) {
  const { item } = card
  const read = useReview(item)
  const review = read.value
  const document = documentOf(item)
  const isFirst = targetOf(card.interaction).preview?.before === ''
  const answers = ANSWERS[document.kind ?? '']
  const texts = writeTextsOf(item.toolName)
  return (
    <ApprovalFrame
      {...card}
      title={<Titled textKey={isFirst ? texts.write : texts.change} document={document} />}
      answers={answers && isFirst ? 'first' : answers}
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
