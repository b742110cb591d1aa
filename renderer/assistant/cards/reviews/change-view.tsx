import type { ProposedText, ToolReview } from '../../../../shared/assistant/index.ts'
import { ProseDiff, useTranslation } from '../../../shell/index.ts'
import { CopyButton } from '../../copy-button.tsx'
import { keepReadingPlace, readingPlaceOf } from '../reading-places.ts'

const COMPARED =
  'max-h-[min(48vh,420px)] rounded-(--radius-inner) bg-(--color-background-muted) px-3 py-2 leading-[26px] [&_ins]:font-semibold [&_ins]:underline-offset-4'

interface ChangeViewProps {
  itemId: string
  review: Extract<ToolReview, { status: 'ready' }>
}

/** What goes and what comes, in its place, and what of that the author had decided otherwise before. */
export function ChangeView({ itemId, review }: ChangeViewProps) {
  const { t } = useTranslation()
  const { before, after, language, corrected = [], removed = [] } = review
  const notes = [
    ...corrected.map((text) => t('ai.assistant.storyRecord.corrected', { text })),
    ...removed.map((text) => t('ai.assistant.storyRecord.removed', { text })),
  ]
  return (
    <>
      {before || after ? (
        <ProseDiff
          before={before}
          after={after}
          lang={language}
          place={readingPlaceOf(itemId)}
          onPlaceChange={(change) => keepReadingPlace(itemId, change)}
          className={COMPARED}
        />
      ) : (
        <p>{t('ai.assistant.storyRecord.unchanged')}</p>
      )}
      {notes.length > 0 && (
        <ul className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {notes.map((note) => (
            <li key={note} className="wrap-anywhere">
              {note}
            </li>
          ))}
        </ul>
      )}
    </>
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
