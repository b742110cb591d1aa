/*
 * Shows a chapter's report in a side panel and keeps it current while the novel is being written.
 * One read, keyed by the chapter, supplies the report, and the sections below each draw a part of
 * it. `useRested` is called twice: a pause after changes to the prose fetches the whole report
 * again, while a pause after changes to ledger, plotlines or assets asks for the review status and
 * patches it in. Both calls listen to data news from `quillVane`, and the first also follows the
 * time of the last local save.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useRef } from 'react'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import type { DataKind } from '../../../../../shared/requests/index.ts'
import type { Saving, ValueStore } from '../../../../editor/index.ts'
import { Button, Heading } from '../../../../kit/index.ts'
import {
  Delayed,
  describeRefusal,
  ErrorState,
  GreyLines,
  quillVane,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import { BeatsSection } from './beats-section.tsx'
import type { ChapterIssues } from './chapter-issues.ts'
import { DensitySection } from './density-section.tsx'
import { EndingSection } from './ending-section.tsx'
import { FindingsSection } from './findings-section.tsx'
import { HintsSection } from './hints-section.tsx'
import { OpeningSection } from './opening-section.tsx'
import { ReportNote } from './report-section.tsx'

interface ChapterReportPanelProps {
  chapter: OpenChapter
  /** Of the novel. */
  language: string
  issues: ChapterIssues
  saving: ValueStore<Saving>
  /** Shows words of the chapter in its prose. */
  onLocate: (quote: string) => void
  onClose: () => void
}

/** After the last word, before the chapter is read again: each reading goes through its whole text. */
const REST_MS = 3000

/**
 * These lists stand outside the component because `useRested` has `kinds` among its effect
 * dependencies. A list made during render would be new each time, and the effect would subscribe
 * again and drop the running timer.
 */
const TEXT: readonly DataKind[] = ['prose']
const STORY: readonly DataKind[] = ['ledger', 'plotlines', 'assets']

/** How the chapter reads, beside it. */
export function ChapterReportPanel({
  chapter,
  language,
  issues,
  saving,
  onLocate,
  onClose,
}: ChapterReportPanelProps) {
  const { t, lang } = useTranslation()
  const { id: chapterId, projectId } = chapter
  const {
    value: report,
    error,
    refresh,
    patch,
  } = useRead(`chapter report:${chapterId}`, () => quillVane.getChapterReport({ chapterId }), {
    shows: ['findings', 'outline', 'style'],
    projectId,
  })
  // `saving` goes in here and not below: typing in this window changes the prose, so its local
  // saves restart the wait without news having to arrive first.
  useRested({ projectId, kinds: TEXT, saving }, refresh)
  // What other chapters tell changes how the review stands, and nothing else.
  useRested({ projectId, kinds: STORY }, async () => {
    // A failed request becomes undefined, which leads to the full refresh below instead of an
    // unhandled rejection.
    const review = await quillVane.getChapterReviewStatus({ chapterId }).catch(() => undefined)
    // The status fields are laid over the report already held, so word count, density and the
    // other parts stay as they were last read.
    if (review) patch((known) => ({ ...known, ...review }))
    else await refresh()
  })
  const panel = useRef<HTMLElement>(null)
  /** Where the panel lies over the prose, it would hide what it has found there. */
  const makeRoom = () => {
    // The class list makes the panel absolute by default and static once the desk container is
    // 720px wide. Asking for the computed position follows that rule without repeating the width
    // here, so a panel standing beside the prose stays open.
    if (panel.current && getComputedStyle(panel.current).position === 'absolute') onClose()
  }
  const closeByKey = (event: KeyboardEvent) => {
    // An inner control that has used Escape for itself can call `preventDefault`, and the panel
    // then stays open.
    if (event.key === 'Escape' && !event.defaultPrevented) onClose()
  }
  const title = t('editor.report.title')
  return (
    <aside
      ref={panel}
      aria-label={title}
      onKeyDown={closeByKey}
      className="absolute inset-y-0 end-0 z-1 flex w-80 shrink-0 flex-col border-s border-t border-(--color-border) bg-(--color-background-surface) shadow-(--shadow-med) @min-[720px]/desk:static @min-[720px]/desk:shadow-none"
    >
      <header className="flex items-center gap-2 ps-5 pe-3.5 pt-5">
        <Heading level={3} accessibilityLevel={2} className="grow">
          {title}
        </Heading>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon="close"
          label={t('common.close')}
          onClick={onClose}
        />
      </header>
      <div className="min-h-0 grow overflow-y-auto px-5 pb-8 [scrollbar-width:none]">
        {error !== undefined && (
          <ErrorState retry={refresh}>
            {t(describeRefusal(error)?.key ?? 'editor.report.loadFailed')}
          </ErrorState>
        )}
        {report ? (
          <>
            {report.wordCountBand && (
              <ReportNote>
                {t('editor.report.length', {
                  count: report.wordCount.toLocaleString(lang),
                  min: report.wordCountBand.min.toLocaleString(lang),
                  max: report.wordCountBand.max.toLocaleString(lang),
                })}
              </ReportNote>
            )}
            <FindingsSection
              chapter={chapter}
              language={language}
              issues={issues}
              report={report}
              onLocate={(quote) => {
                // `makeRoom` reads the panel's layout, so it runs while the panel is still
                // mounted, before the prose is asked to show the words.
                makeRoom()
                onLocate(quote)
              }}
            />
            <BeatsSection report={report} language={language} />
            <DensitySection density={report.density} />
            {report.ending && <EndingSection ending={report.ending} />}
            <HintsSection chapterId={chapterId} language={language} lint={report.lint} onLocate={makeRoom} />
            {report.openingCheckup && <OpeningSection checkup={report.openingCheckup} />}
          </>
        ) : (
          error === undefined && (
            <Delayed>
              <GreyLines className="pt-4" />
            </Delayed>
          )
        )}
      </div>
    </aside>
  )
}

interface Written {
  projectId: string
  /** News of these. */
  kinds: readonly DataKind[]
  /** What is typed here is known sooner. */
  saving?: ValueStore<Saving>
}

/** Calls the function when whoever writes any of that, on whichever computer, has paused. */
function useRested({ projectId, kinds, saving }: Written, onRested: () => Promise<void>) {
  // The effect event calls the newest `onRested` without making it a dependency. The callbacks
  // passed in are new on a render, and as dependencies they would cancel the wait over and over.
  const perform = useEffectEvent(onRested)
  useEffect(() => {
    let rest: ReturnType<typeof setTimeout> | undefined
    const restart = () => {
      // Each change cancels the wait before it. With changes at 0, 2 and 4 seconds there is one
      // call, at 7 seconds.
      clearTimeout(rest)
      rest = setTimeout(() => void perform(), REST_MS)
    }
    const stopNews = quillVane.onDataChanged((news) => {
      // News without a project counts for whichever novel is open.
      const isOfNovel = news.projectId === null || news.projectId === projectId
      if (isOfNovel && news.kinds.some((kind) => kinds.includes(kind))) restart()
    })
    // The store may tell of other changes than a finished save, so the last seen time is kept and
    // an unchanged one does not restart the wait.
    let savedAt = saving?.getSnapshot().lastLocalSaveAt
    const stopSaving = saving?.subscribe(() => {
      const { lastLocalSaveAt } = saving.getSnapshot()
      if (lastLocalSaveAt !== savedAt) restart()
      savedAt = lastLocalSaveAt
    })
    // The timer goes along with both subscriptions, so a wait begun for one novel does not end in
    // a call after the panel has closed or moved to another.
    return () => {
      clearTimeout(rest)
      stopNews()
      stopSaving?.()
    }
  }, [projectId, kinds, saving])
}
