/*
 * Shows how a batch of chapters went: totals first, then warnings, one row for each unit, and the
 * notes that were handed over. The totals come from `summarizeHostedBatchFacts`, while the rows
 * read their own unit, and both use the same overview, so nothing is fetched here but the novel's
 * language. A row whose chapter is written and still exists is a button: it opens the project at
 * that chapter and asks the app store for the chapter's report.
 */
import { ChevronRight, MoonStar } from 'lucide-react'
import {
  type HostedBatchOverview,
  type HostedBatchUnit,
  isWritten,
  summarizeHostedBatchFacts,
} from '../../../shared/sync/hosted-batches.ts'
import { Icon, Progress } from '../../kit/index.ts'
import { useProjectNavigation } from '../frame/navigation/use-project-navigation.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { useLength } from '../novel/use-length.ts'
import { useNovel } from '../novel/use-novel.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'
import { useAppStore } from '../stores/app-store.ts'
import { useBatchSummary } from './use-batch-summary.ts'

interface HostedBatchReportProps {
  overview: HostedBatchOverview
  /** Unless it stands above already, how the batch has ended comes first. */
  hasSummary?: boolean
}

/** What a batch has written, chapter by chapter, and the way to the report of each. */
export function HostedBatchReport({ overview, hasSummary = true }: HostedBatchReportProps) {
  const { t } = useTranslation()
  const lengthOf = useLength()
  // Undefined until the novel is there; lengths and the `lang` of titles have to do without it so
  // long.
  const language = useNovel(overview.projectId).value?.language
  const summary = useBatchSummary()
  const { projectId, status, units, suspendedDuringRun } = overview
  const { total, proseDone, synced, words, reviewPending, reviewFailed, unsyncedWritten } =
    summarizeHostedBatchFacts(overview)
  // Every other status counts as not over, and brings the progress bar and the lines on where the
  // batch stands.
  const isOver = status === 'completed' || status === 'cancelled'
  // The first unit without text, in the order of the batch: with units 1 and 2 written and 3 and 4
  // not, it is 3. When all are written, or that chapter has no title, the sentence naming it is
  // left out.
  const stoppedAt = isOver ? undefined : units.find((unit) => !isWritten(unit))
  // Notes of nothing but blanks are dropped here, and the `!` on `handoffNote` further down relies
  // on it.
  const notes = units.filter(({ handoffNote }) => handoffNote?.trim())
  // In the line of facts the review part is `false` when nothing is pending or failed, and
  // `filter(Boolean)` removes it before joining, so no separator is left hanging. With 2 pending
  // and 1 failed it appears, and names both.
  return (
    <div className="flex flex-col gap-2">
      {hasSummary && (
        <StatusMessage tone={status === 'completed' ? 'success' : 'neutral'} announce={false}>
          {summary(overview)}
        </StatusMessage>
      )}
      <p className="text-(--color-text-secondary) tabular-nums">
        {[
          lengthOf(words, language),
          t('hostedBatch.report.factsSynced', { synced }),
          reviewPending + reviewFailed > 0 &&
            t('hostedBatch.report.factsReview', { pending: reviewPending, failed: reviewFailed }),
        ]
          .filter(Boolean)
          .join(' · ')}
      </p>
      {!isOver && <Progress label={summary(overview)} isLabelHidden value={proseDone} max={total} />}
      {!isOver && (
        <p>
          {stoppedAt?.chapterTitle && t('hostedBatch.card.stoppedAt', { title: stoppedAt.chapterTitle })}{' '}
          {t('hostedBatch.card.retired')}
        </p>
      )}
      {unsyncedWritten > 0 && (
        <StatusMessage tone="warning" announce={false}>
          {t('hostedBatch.report.unsyncedWarning', { count: unsyncedWritten })}
        </StatusMessage>
      )}
      {suspendedDuringRun && (
        <p className="flex items-center gap-2 text-(--color-text-secondary)">
          <Icon icon={MoonStar} />
          {t('hostedBatch.report.suspended')}
        </p>
      )}
      <ol>
        {units.map((unit) => (
          <li key={unit.id} className="border-t border-(--color-border) py-1">
            <WrittenChapter unit={unit} projectId={projectId} language={language} />
          </li>
        ))}
      </ol>
      {notes.length > 0 && (
        <div className="rounded-(--radius-element) bg-(--color-neutral) px-3 py-2">
          <p className="font-medium">{t('hostedBatch.report.handoffTitle')}</p>
          {notes.map(({ id, unitIndex, handoffNote }) => (
            <p key={id} className="wrap-anywhere whitespace-pre-wrap">
              {t('hostedBatch.report.chapterLabel', { order: unitIndex + 1 })} {handoffNote!.trim()}
            </p>
          ))}
        </div>
      )}
    </div>
  )
}

interface WrittenChapterProps {
  unit: HostedBatchUnit
  projectId: string
  /**
   * Taken from the second parameter of the function that `useLength` returns, so the two can't
   * drift apart.
   */
  language: Parameters<ReturnType<typeof useLength>>[1]
}

/**
 * One unit as a row: a button when there is a report to go to, otherwise plain text.
 */
function WrittenChapter({ unit, projectId, language }: WrittenChapterProps) {
  const { t } = useTranslation()
  const lengthOf = useLength()
  const { openProject } = useProjectNavigation()
  const { chapterId, chapterTitle, unitIndex, status, reviewStatus, wordCount } = unit
  // A unit that isn't written counts as 0 whatever its `wordCount` says, and so does a written one
  // without a count.
  const length = lengthOf(isWritten(unit) ? (wordCount ?? 0) : 0, language)
  // Only a null title means that the chapter is gone. An empty one still counts as there, in step
  // with the `??` that picks the text for a deleted chapter.
  const isThere = chapterTitle !== null
  // A deleted chapter keeps only its length, as its sync and review states no longer lead
  // anywhere. One that exists shows all three facts when written, and a single remark when not.
  const facts = !isThere
    ? [length]
    : isWritten(unit)
      ? [
          length,
          t(status === 'synced' ? 'hostedBatch.report.synced' : 'hostedBatch.report.unsynced'),
          t(`hostedBatch.report.review.${reviewStatus}`),
        ]
      : [t('hostedBatch.report.unwritten')]
  // Built once for both shapes below, so that they look alike. `unitIndex` counts from 0 and the
  // label from 1: index 0 reads as chapter 1.
  const row = (
    <>
      <span className="text-(--color-text-secondary) tabular-nums">
        {t('hostedBatch.report.chapterLabel', { order: unitIndex + 1 })}
      </span>
      <span className="min-w-0 grow">
        <span
          lang={isThere ? language : undefined}
          className={isThere ? 'manuscript block truncate' : 'block'}
        >
          {chapterTitle ?? t('hostedBatch.report.chapterDeleted')}
        </span>
        <span className="block text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) tabular-nums">
          {facts.join(' · ')}
        </span>
      </span>
    </>
  )
  // Both conditions are needed: a written chapter may have been deleted since, and an existing one
  // may have no text yet.
  if (!isThere || !isWritten(unit)) return <div className="flex gap-2 py-2">{row}</div>
  return (
    <button
      type="button"
      className="-mx-2 flex w-[calc(100%+1rem)] gap-2 rounded-(--radius-element) px-2 py-2 text-start hover:bg-(--color-overlay-hover)"
      onClick={() => {
        // Opening the project and requesting the report are separate steps, and must name the same
        // project and chapter. The store is reached through `getState()` at the click, so rows
        // don't subscribe to it.
        openProject({ projectId, destination: 'writing', chapterId })
        useAppStore.getState().requestChapterReport({ projectId, chapterId })
      }}
    >
      {row}
      <Icon icon={ChevronRight} className="shrink-0 self-center" />
    </button>
  )
}
