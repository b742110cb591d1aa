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
  count: number
  /** Known once the editor has checked the chapter. */
  occurrences: LintOccurrence[]
}

/** The hints of the prose check, kind by kind; each leads to its place. */
export function HintsSection({ chapterId, language, lint, onLocate }: HintsSectionProps) {
  const { t } = useTranslation()
  const { occurrenceChapterId, occurrences, requestOccurrenceFocus } = useLintLensStore()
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
      {groups.map(({ category, count, occurrences: own }) => (
        <div key={category}>
          <ReportNote>
            {t(lintCategoryLabelKey(category) ?? 'editor.report.hints.title')} {count}
          </ReportNote>
          <div className="mt-1 flex flex-wrap gap-1 empty:hidden">
            {own.map(({ id, quote }) => (
              <Tooltip key={id} content={quote}>
                <Button
                  variant="secondary"
                  size="sm"
                  label={quote}
                  className="max-w-55"
                  onClick={() => {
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
          </div>
        </div>
      ))}
      {language !== 'zh-CN' && <ReportNote>{t('editor.report.hints.ownWordsOnly')}</ReportNote>}
    </ReportSection>
  )
}

/** The largest group first. */
function groupHints(occurrences: readonly LintOccurrence[]): HintGroup[] {
  const groups = new Map<string, LintOccurrence[]>()
  for (const occurrence of occurrences)
    groups.set(occurrence.category, [...(groups.get(occurrence.category) ?? []), occurrence])
  return Array.from(groups, ([category, own]) => ({ category, count: own.length, occurrences: own })).sort(
    (one, other) => other.count - one.count || one.category.localeCompare(other.category),
  )
}
