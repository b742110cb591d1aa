/*
 * Shows today's words against the daily target, and the month with its squares, total and streak.
 * One read fetches the day and the month together, so both sections come at once or not at all.
 * The target from today's answer also sets the scale of the month's squares, while the streak
 * comes from the caller. The caller's clock decides which day is asked for and is the base of the
 * estimated finishing time.
 */
import { useState } from 'react'
import type { WritingMonth, WritingStatsOverview } from '../../../../shared/novel/index.ts'
import { isImeKeyEvent, Popover, Text } from '../../../kit/index.ts'
import {
  calendarParts,
  DailyGoalInput,
  displayNetWordCount,
  ErrorState,
  quillVane,
  settleEditors,
  TOUR_TARGETS,
  twoDigits,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { formatEstimatedFinishTime, minutesToFinish } from './finish-time.ts'
import { GoalSheet } from './goal-sheet.tsx'
import { HeatmapLegend, WritingHeatmap } from './writing-heatmap.tsx'

interface WritingProgressProps {
  streakDays: number
  now: number
}

/** Today's goal and the month, over all novels. */
export function WritingProgress({ streakDays, now }: WritingProgressProps) {
  const { t } = useTranslation()
  // An error shows only while there is no value. Numbers that are already here stay in view when a
  // later read fails.
  const { value: progress, error, refresh } = useProgress(now)
  return (
    // Its own height from the start, or the shelf below would jump when the answer comes.
    <div className="flex min-h-[279px] flex-col gap-4 @max-[800px]:min-h-[145px] @max-[800px]:flex-row @max-[800px]:flex-wrap @max-[800px]:gap-x-12">
      {!progress && error !== undefined && (
        <ErrorState retry={refresh}>{t('dashboard.goal.loadFailed')}</ErrorState>
      )}
      {progress && (
        <>
          <TodaysGoal today={progress.today} now={now} />
          <Month month={progress.month} dailyTarget={progress.today.dailyTarget} streakDays={streakDays} />
        </>
      )}
    </div>
  )
}

/** A new day asks anew. */
function useProgress(now: number) {
  // Only the calendar day of the clock goes into the key, so a tick within the same day asks for
  // nothing new. Year 2025, month 3 and day 5 give the month "2025-03" and the key
  // "writingProgress:2025-03-5".
  const { year, month, day } = calendarParts(now)
  const monthKey = `${year}-${twoDigits(month)}`
  return useRead(
    `writingProgress:${monthKey}-${day}`,
    async () => {
      // This has to end before the counts are asked for. Inside the Promise.all it would run
      // beside the two requests, and they could be answered before the editors have settled.
      await settleEditors()
      // If one of the two requests fails, the whole read fails, so a day is never shown without
      // its month.
      const [today, calendar] = await Promise.all([
        quillVane.getWritingStatsOverview({}),
        quillVane.getWritingStatsMonth({ month: monthKey }),
      ])
      return { today, month: calendar }
    },
    { shows: ['novels', 'prose'] },
  )
}

function TodaysGoal({ today, now }: { today: WritingStatsOverview; now: number }) {
  const { t, lang } = useTranslation()
  // The number, the estimate and the sheet all use this one count, so they can't disagree about
  // how far the day has come.
  const written = displayNetWordCount(today.todayNetWordCount)
  const minutes = minutesToFinish(written, today.dailyTarget)
  // With minutes left this is the time put into the "finishAt" sentence. With 0 minutes it is
  // shown by itself, even if nothing has been written.
  const finish = formatEstimatedFinishTime(now, minutes, t, lang)
  return (
    <section
      aria-label={t('dashboard.goal.label')}
      data-tour={TOUR_TARGETS.goal}
      className="flex w-[298px] flex-col gap-3"
    >
      <div className="flex items-baseline justify-between gap-3 tabular-nums">
        <p className="whitespace-nowrap">
          <span className="text-[24px] leading-8 font-medium tracking-[-0.01em]">
            {written.toLocaleString(lang)}
          </span>{' '}
          <TargetButton target={today.dailyTarget} />
        </p>
        {/* When a day ends that has not begun, nobody knows. */}
        {(written > 0 || minutes === 0) && (
          <Text type="supporting" className="text-end">
            {minutes > 0 ? t('dashboard.goal.finishAt', { time: finish }) : finish}
          </Text>
        )}
      </div>
      <GoalSheet written={written} target={today.dailyTarget} />
    </section>
  )
}

/** The goal itself, which opens to be changed. */
function TargetButton({ target }: { target: number }) {
  const { t, lang } = useTranslation()
  // Held here and not left to the popover, because Enter in the field has to close it too.
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover
      label={t('dashboard.goal.change')}
      isOpen={isOpen}
      onOpenChange={setOpen}
      placement="below"
      alignment="start"
      width={232}
      className="p-4"
      content={
        <DailyGoalInput
          description={t('settings.dailyGoal.description')}
          onKeyUp={(event) => {
            // An Enter that belongs to an input method confirms a candidate, and the popover must
            // stay open for it.
            if (event.key === 'Enter' && !isImeKeyEvent(event)) setOpen(false)
          }}
        />
      }
    >
      <button
        type="button"
        title={t('dashboard.goal.change')}
        className="cursor-default rounded-(--radius-inner) text-(--color-text-secondary) underline decoration-dotted underline-offset-4 hover:text-(--color-text-primary)"
      >
        {t('dashboard.goal.target', { count: target.toLocaleString(lang) })}
      </button>
    </Popover>
  )
}

/**
 * The target is here only for the scale of the squares. A streak of 0 leaves its line out.
 */
interface MonthProps {
  month: WritingMonth
  dailyTarget: number
  streakDays: number
}

function Month({ month, dailyTarget, streakDays }: MonthProps) {
  const { t, lang } = useTranslation()
  // The raw counts are added first and only the sum is made ready for display, so a day below zero
  // lowers the total: 500 and -200 make 300. A month without days gives 0.
  const total = month.days.reduce((sum, { netWordCount }) => sum + netWordCount, 0)
  return (
    <section aria-label={t('dashboard.stats.title')} className="flex flex-col gap-1.5">
      <div className="flex gap-6">
        <WritingHeatmap month={month} dailyTarget={dailyTarget} />
        <div>
          <p className="font-medium tabular-nums">
            {t('dashboard.stats.total', { count: displayNetWordCount(total).toLocaleString(lang) })}
          </p>
          {streakDays > 0 && (
            <Text type="supporting">{t('dashboard.stats.streak', { count: streakDays })}</Text>
          )}
        </div>
      </div>
      <HeatmapLegend month={month} />
    </section>
  )
}
