import { useState } from 'react'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import type { ChapterReviewState } from '../../../../../shared/review/index.ts'
import { Button, Card } from '../../../../kit/index.ts'
import {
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
  review: ChapterReviewState
  onLocate: (quote: string) => void
}

/** What contradicts earlier chapters. One issue is open at a time. */
export function FindingsSection({ chapter, language, issues, review, onLocate }: FindingsSectionProps) {
  const { t } = useTranslation()
  const { value } = useOpenFindings(chapter.projectId, chapter.id)
  const decided = useStored(issues.decided)
  const findings = value?.filter(({ id }) => decided.every((other) => other.id !== id)) ?? []
  const [chosenId, setChosenId] = useState<string>()
  const open = findings.find(({ id }) => id === chosenId) ?? findings[0]
  return (
    <ReportSection title={t('editor.report.issues')} count={findings.length}>
      <ReviewState chapter={chapter} review={review} hasFindings={findings.length + decided.length > 0} />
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
  hasFindings: boolean
}

/** How far the review is that the issues come from. A chapter is reviewed again once it is settled again. */
function ReviewState({
  chapter,
  review: { consistencyStatus: status, failureReason },
  hasFindings,
}: ReviewStateProps) {
  const { t } = useTranslation()
  if (status === 'pending')
    return <StatusMessage tone="working">{t('editor.report.status.pending')}</StatusMessage>
  if (status === 'completed')
    return hasFindings ? null : <StatusMessage tone="success">{t('notifications.clean')}</StatusMessage>
  // Without a model that is told as an outcome of its own.
  const reasonKey = reasonKeys[failureReason ?? ''] ?? outcomeKeys[failureReason ?? '']
  return (
    <>
      <StatusMessage tone={status === 'failed' ? 'warning' : 'neutral'}>
        {t(STATUS_KEYS[status])}
        {reasonKey && <span className="block">{t(reasonKey)}</span>}
      </StatusMessage>
      <Button
        size="sm"
        label={t('editor.storyRecord.never')}
        className="self-start"
        onClick={() => askAboutChapter(chapter, t('editor.storyRecord.request'))}
      />
    </>
  )
}

const STATUS_KEYS = {
  not_checked: 'editor.report.status.notChecked',
  skipped: 'notifications.skipped',
  failed: 'notifications.reviewFailed',
  stale: 'editor.report.status.stale',
  unknown: 'editor.report.status.unknown',
} as const satisfies Partial<Record<ChapterReviewState['consistencyStatus'], MessageKey>>
