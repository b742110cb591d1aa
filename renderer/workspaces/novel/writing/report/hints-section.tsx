/*
 * Lists the prose hints of a chapter by category, from one of two sources. When the shared lint
 * store holds the occurrences of this very chapter, they are grouped here and each becomes a
 * button that leads to its place. Otherwise the saved summary supplies the categories and their
 * counts, without places to jump to. Both are brought into the same group shape, so that the
 * drawing code need not know which it has.
 */
import { useState } from 'react'
import type { LintSummary } from '../../../../../shared/review/index.ts'
import { Button } from '../../../../kit/index.ts'
import {
  lintCategoryLabelKey,
  type LintOccurrence,
  Tooltip,
  useLintLensStore,
  useTranslation,
} from '../../../../shell/index.ts'
import { ReportNote, ReportSection } from './report-section.tsx'

interface HintsSectionProps {
  chapterId: string
  language: string
  lint: LintSummary
  onLocate: () => void
}

interface HintGroup {
  category: string
  /**
   * Equals the number of occurrences in a live group. In a group from the saved summary it can be
   * above zero while the occurrences are empty, so the count must not be taken from that list.
   */
  count: number
  /** Known once the editor has checked the chapter. */
  occurrences: LintOccurrence[]
}

/** The hints of the prose check, kind by kind; each leads to its place. */
export function HintsSection({ chapterId, language, lint, onLocate }: HintsSectionProps) {
  const { t } = useTranslation()
  const { occurrenceChapterId, occurrences } = useLintLensStore()
  // The store names one chapter for its occurrences. Without this comparison the hints of another
  // chapter would be shown here, and their buttons would ask for places outside this text.
  const isLive = occurrenceChapterId === chapterId
  const groups = isLive
    ? groupHints(occurrences)
    : lint.byCategory.map((group): HintGroup => ({ ...group, occurrences: [] }))
  return (
    <ReportSection
      title={t('editor.report.hints.title')}
      count={groups.reduce((sum, { count }) => sum + count, 0)}
      aside={isLive && groups.length > 0 && <ReportNote>{t('editor.report.hints.jump')}</ReportNote>}
    >
      {groups.length === 0 && <p>{t('editor.report.hints.empty')}</p>}
      {groups.map((group) => (
        <HintGroupList key={group.category} group={group} language={language} onLocate={onLocate} />
      ))}
      {language !== 'zh-CN' && <ReportNote>{t('editor.report.hints.ownWordsOnly')}</ReportNote>}
    </ReportSection>
  )
}

/** A chapter may have thousands, and all of them are drawn anew after each pause of its author. */
const DRAWN_AT_ONCE = 12

interface HintGroupListProps {
  group: HintGroup
  language: string
  onLocate: () => void
}

function HintGroupList({ group: { category, count, occurrences }, language, onLocate }: HintGroupListProps) {
  const { t } = useTranslation()
  // Read through getState because only the action is needed; this list then does not subscribe to
  // the store by itself.
  const { requestOccurrenceFocus } = useLintLensStore.getState()
  // Held for each category, as the groups are keyed by it, so a longer list stays long when the
  // hints are checked again. It grows from 12 to 60 and then to 108, by 48 a press.
  const [drawn, setDrawn] = useState(DRAWN_AT_ONCE)
  return (
    <div>
      <ReportNote>
        {t(lintCategoryLabelKey(category) ?? 'editor.report.hints.title')} {count}
      </ReportNote>
      <div className="mt-1 flex flex-wrap gap-1 empty:hidden">
        {occurrences.slice(0, drawn).map(({ id, quote }) => (
          <Tooltip key={id} content={quote}>
            <Button
              variant="secondary"
              size="sm"
              label={quote}
              className="max-w-55"
              onClick={() => {
                // The wanted occurrence is put in the store first, so it is already there when
                // onLocate runs.
                requestOccurrenceFocus(id)
                onLocate()
              }}
            >
              <span lang={language} className="manuscript truncate">
                {quote}
              </span>
            </Button>
          </Tooltip>
        ))}
        {occurrences.length > drawn && (
          <Button
            variant="ghost"
            size="sm"
            label={t('editor.report.hints.more')}
            onClick={() => setDrawn(drawn + 4 * DRAWN_AT_ONCE)}
          />
        )}
      </div>
    </div>
  )
}

/** The largest group first. */
function groupHints(occurrences: readonly LintOccurrence[]): HintGroup[] {
  const groups = new Map<string, LintOccurrence[]>()
  for (const occurrence of occurrences) {
    const own = groups.get(occurrence.category)
    if (own) own.push(occurrence)
    else groups.set(occurrence.category, [occurrence])
  }
  // Array.from builds a new array, so sorting in place leaves the store's list alone. Equal counts
  // are ordered by category name, which keeps groups from changing places by chance: counts of 3,
  // 5 and 3 give the 5 first, then the two others by name.
  return Array.from(groups, ([category, own]) => ({ category, count: own.length, occurrences: own })).sort(
    (one, other) => other.count - one.count || one.category.localeCompare(other.category),
  )
}
