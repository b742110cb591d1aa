/*
 * Shows what a reviewed change does to the author's texts, choosing a view by what the review
 * contains: template parts, story facts or a comparison of prose. For prose, the reading position
 * is fetched and stored under the item's id, so a card that is mounted anew can resume there.
 * Proposed texts use the same comparison without a stored position.
 */
import type { ProposedText, ToolReview } from '../../../../shared/assistant/index.ts'
import { CopyButton, ProseDiff, useTranslation } from '../../../shell/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { keepReadingPlace, readingPlaceOf } from '../reading-places.ts'
import { StoryChanges } from './story-changes.tsx'
import { TemplateChanges } from './template-changes.tsx'

const COMPARED =
  'max-h-[min(48vh,420px)] rounded-(--radius-inner) bg-(--color-background-muted) px-3 py-2 leading-[26px] [&_ins]:font-semibold [&_ins]:underline-offset-4'

interface ChangeViewProps {
  itemId: string
  review: Extract<ToolReview, { status: 'ready' }>
}

/** What goes and what comes, in its place. */
export function ChangeView({ itemId, review }: ChangeViewProps) {
  const { before, after, facts, kept = 0, parts } = review
  const novelLanguage = useNovelLanguage()
  // The review's own language takes precedence over that of the novel.
  const language = review.language ?? novelLanguage
  const { t } = useTranslation()
  // Comes before the test for empty texts, which would otherwise report a review with parts but no
  // texts as unchanged.
  if (parts?.length) return <TemplateChanges parts={parts} />
  if (!before && !after) return <p>{t('ai.assistant.storyRecord.unchanged')}</p>
  // An empty list passes this test as well, so the count of kept facts can still be shown when no
  // fact is listed.
  if (facts)
    return (
      <>
        <StoryChanges facts={facts} lang={language} />
        {kept > 0 && (
          <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {t('ai.assistant.storyRecord.kept', { count: kept })}
          </p>
        )}
      </>
    )
  return (
    <ProseDiff
      before={before}
      after={after}
      lang={language}
      place={readingPlaceOf(itemId)}
      onPlaceChange={(change) => keepReadingPlace(itemId, change)}
      className={COMPARED}
    />
  )
}

/** What was not written, or not yet, by itself: its author can still use it. */
export function ProposedChange({ proposed: { before, after, language } }: { proposed: ProposedText }) {
  return (
    <>
      <ProseDiff before={before} after={after} lang={language} contextOnly={false} className={COMPARED} />
      <CopyProposed text={after} />
    </>
  )
}

export const CopyProposed = ({ text }: { text: string }) => (
  <div className="-ms-2 flex items-center">
    <CopyButton text={text} />
  </div>
)
