import type { ToolReview } from '../../../../shared/assistant/index.ts'
import { ProseDiff } from '../../../shell/index.ts'
import { keepReadingPlace, readingPlaceOf } from '../reading-places.ts'

interface ChangeViewProps {
  itemId: string
  review: Extract<ToolReview, { status: 'ready' }>
}

/** What goes and what comes, in its place. */
export function ChangeView({ itemId, review: { before, after, language } }: ChangeViewProps) {
  return (
    <ProseDiff
      before={before}
      after={after}
      lang={language}
      place={readingPlaceOf(itemId)}
      onPlaceChange={(change) => keepReadingPlace(itemId, change)}
      className="max-h-[min(48vh,420px)] rounded-(--radius-inner) bg-(--color-background-muted) px-3 py-2 leading-[26px] [&_ins]:font-semibold [&_ins]:underline-offset-4"
    />
  )
}
