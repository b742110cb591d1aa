/*
 * Draws the issues of a chapter's report together with the state of the review that found them.
 * The open findings come from useOpenFindings, and the report's own list stands in as long as that
 * has no value. Findings that the author has decided are taken out of that list and drawn below
 * it. From the same lists the section works out whether the chapter is clean, and ReviewState
 * combines that with the review's status into a message, a message with a button, or nothing.
 */
import { useState } from 'react'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import type { ChapterReport, ChapterReviewState } from '../../../../../shared/review/index.ts'
import { Button, Card } from '../../../../kit/index.ts'
import {
  ErrorState,
  type MessageKey,
  outcomeKeys,
  reasonKeys,
  StatusMessage,
  useTranslation,
} from '../../../../shell/index.ts'
import { askAboutChapter } from '../header/ask-about-chapter.ts'
import { type ChapterIssues, useOpenFindings, useStored } from './chapter-issues.ts'
import { DecidedFinding, FindingCard, FindingKind } from './finding-card.tsx'
import { ReportSection } from './report-section.tsx'

interface FindingsSectionProps {
  chapter: OpenChapter
  language: string
  issues: ChapterIssues
  report: ChapterReport
  onLocate: (quote: string) => void
}

/** What contradicts earlier chapters. One issue is open at a time. */
export function FindingsSection({ chapter, language, issues, report, onLocate }: FindingsSectionProps) {
  const { t } = useTranslation()
  const { value, error, refresh } = useOpenFindings(chapter.projectId, chapter.id)
  const decided = useStored(issues.decided)
  // A decided finding may still be in the fetched list or in the report, so it is dropped by id
  // and is not drawn twice. With three findings of which one is decided, the heading counts 2 and
  // the third appears below as decided.
  const findings = (value ?? report.findings).filter(({ id }) => decided.every((other) => other.id !== id))
  // Stricter than an empty list. If the report holds one finding that the fetched list no longer
  // has, nothing is listed, yet the sum is 1 and the chapter is not called clean. A failed fetch
  // rules it out too, since an empty list then proves nothing.
  const isClean = error === undefined && findings.length + decided.length + report.findings.length === 0
  const [chosenId, setChosenId] = useState<string>()
  // Worked out anew at each drawing instead of being stored. At first nothing is chosen and the
  // first finding is open; when the chosen one is decided it leaves the list, and the first of the
  // rest opens without any reset of chosenId.
  const open = findings.find(({ id }) => id === chosenId) ?? findings[0]
  return (
    <ReportSection title={t('editor.report.issues')} count={findings.length}>
      {error !== undefined && <ErrorState retry={refresh}>{t('editor.report.issuesFailed')}</ErrorState>}
      <ReviewState chapter={chapter} review={report} isClean={isClean} />
      {findings.length > 0 && (
        <ul className="flex flex-col gap-1">
          {findings.map((finding) => (
            <li key={finding.id}>
              {finding === open ? (
                <Card className="flex flex-col gap-1 p-3">
                  <FindingCard finding={finding} issues={issues} language={language} onLocate={onLocate} />
                </Card>
              ) : (
                <button
                  type="button"
                  aria-expanded={false}
                  className="-mx-2 block w-[calc(100%+16px)] rounded-(--radius-element) px-2 py-1.5 text-start hover:bg-(--color-overlay-hover)"
                  onClick={() => setChosenId(finding.id)}
                >
                  <FindingKind finding={finding} />
                  <span lang={language} className="manuscript block truncate">
                    {finding.quote}
                  </span>
                </button>
              )}
            </li>
          ))}
        </ul>
      )}
      {decided.map((finding) => (
        <DecidedFinding key={finding.id} finding={finding} issues={issues} language={language} />
      ))}
    </ReportSection>
  )
}

interface ReviewStateProps {
  chapter: OpenChapter
  review: ChapterReviewState
  isClean: boolean
}

/** How far the review is that the issues come from. A chapter is reviewed again once it is settled again. */
function ReviewState({
  chapter,
  review: { consistencyStatus: status, failureReason },
  isClean,
}: ReviewStateProps) {
  const { t } = useTranslation()
  if (status === 'pending')
    return <StatusMessage tone="working">{t('editor.report.status.pending')}</StatusMessage>
  // Being finished is not the same as being clean: with issues to show, the list speaks for itself
  // and no message is needed. This return and the one for pending also narrow the status to the
  // four that STATUS_KEYS knows.
  if (status === 'completed')
    return isClean ? <StatusMessage tone="success">{t('notifications.clean')}</StatusMessage> : null
  // The sample novel comes with an issue, and others were found on another computer, which has the review.
  if (status === 'not_checked' && !isClean) return null
  // Without a model that is told as an outcome of its own.
  const reasonKey = reasonKeys[failureReason ?? ''] ?? outcomeKeys[failureReason ?? '']
  // A failed review is the one state told as a warning. A skipped one gets its message without the
  // button; for the others that come this far, the button asks about the chapter.
  return (
    <>
      <StatusMessage tone={status === 'failed' ? 'warning' : 'neutral'}>
        {t(STATUS_KEYS[status])}
        {reasonKey && <span className="block">{t(reasonKey)}</span>}
      </StatusMessage>
      {status !== 'skipped' && (
        <Button
          size="sm"
          label={t('editor.storyRecord.never')}
          className="self-start"
          onClick={() => askAboutChapter(chapter, t('editor.storyRecord.request'))}
        />
      )}
    </>
  )
}

/**
 * Pending and completed are left out because ReviewState returns before it looks here. A new
 * status has to be given a text here or a return of its own there, or the lookup no longer
 * type-checks under strict settings.
 */
const STATUS_KEYS = {
  not_checked: 'editor.report.status.notChecked',
  skipped: 'notifications.skipped',
  failed: 'notifications.reviewFailed',
  stale: 'editor.report.status.stale',
} as const satisfies Partial<Record<ChapterReviewState['consistencyStatus'], MessageKey>>
