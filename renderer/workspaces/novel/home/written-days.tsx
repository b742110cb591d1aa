/*
 * Draws one novel's writing figures: today's net count as a number and the recent days as a row of
 * bars. One read delivers both, so today's figure and the bars come from the same overview. Each
 * count passes through displayNetWordCount before it is drawn, and the bars are scaled against the
 * best day among them.
 */
import {
  cn,
  describeDay,
  displayNetWordCount,
  quillVane,
  settleEditors,
  Tooltip,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'

/** How much of this novel was written today and in the days before. */
export function WrittenDays({ projectId }: { projectId: string }) {
  const { t, lang } = useTranslation()
  const { value: stats } = useRead(
    `written days:${projectId}`,
    async () => {
      // Has to come before the query: the overview is asked for only once the editors have
      // settled.
      await settleEditors()
      return quillVane.getWritingStatsOverview({ projectId })
    },
    { shows: ['novels', 'prose'], projectId },
  )
  // Nothing else on the page depends on it.
  if (!stats) return <div />
  // The raw count stays in the day, next to its credit; the bar takes its height from the credit.
  const days = stats.recentDays.map((day) => ({ ...day, credit: displayNetWordCount(day.netWordCount) }))
  // The 1 keeps the division below from running into zero. Credits of 50, 0 and 200 give a peak of
  // 200 and bars of 25%, 0% and 100%; if all are 0, the peak is 1 and each bar is 0% high.
  const peak = Math.max(1, ...days.map(({ credit }) => credit))
  return (
    <section aria-labelledby="written-days" className="flex flex-col">
      <h2
        id="written-days"
        className="text-(length:--text-supporting-size) font-normal text-(--color-text-secondary)"
      >
        {t('novel.home.written')}
      </h2>
      <p className="flex items-baseline gap-2 tabular-nums">
        <span className="text-2xl font-semibold">
          {displayNetWordCount(stats.todayNetWordCount).toLocaleString(lang)}
        </span>
        {t('novel.home.today')}
      </p>
      <div
        aria-hidden="true"
        className="mt-3 flex h-32 grow items-end gap-1.5 border-b border-(--color-border-emphasized)"
      >
        {days.map((day) => (
          <Tooltip key={day.date} content={describeDay(day, t, lang)}>
            <span className="flex h-full grow items-end">
              <span
                className={cn(
                  'w-full rounded-t-[3px] bg-(--color-accent) forced-color-adjust-none',
                  day.date !== stats.date && 'opacity-45',
                )}
                style={{ height: `${Math.round((day.credit / peak) * 100)}%` }}
              />
            </span>
          </Tooltip>
        ))}
      </div>
      <p className="mt-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {t('novel.home.recentDays', { count: days.length })}
      </p>
    </section>
  )
}
