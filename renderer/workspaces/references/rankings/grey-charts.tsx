/*
 * Draws grey blocks where charts are still loading, one column for a single chart and three for
 * the overview, announced to screen readers as one loading status.
 */
import { useTranslation } from '../../../shell/index.ts'

/**
 * Serves as count and as keys. Each grey row is as high as the least height of a RankingBookRow,
 * which keeps the page from jumping much when books arrive.
 */
const ROWS = [1, 2, 3, 4, 5]
const line = 'h-4 rounded-(--radius-inner) bg-(--color-skeleton)'

/** Stands where charts will, or the one that was opened. */
export function GreyCharts({ isSingle }: { isSingle: boolean }) {
  const { t } = useTranslation()
  return (
    <div
      role="status"
      aria-label={t('common.loading')}
      className="mt-4 grid grid-cols-[repeat(auto-fit,minmax(min(100%,320px),1fr))] gap-10"
    >
      {(isSingle ? [1] : [1, 2, 3]).map((chart) => (
        <div key={chart} aria-hidden="true">
          <div className={`${line} mb-4 w-1/3`} />
          {ROWS.map((row) => (
            <div key={row} className="flex h-23 items-center gap-3 border-t border-(--color-border)">
              <div className="aspect-2/3 w-11 rounded-[2px] bg-(--color-skeleton)" />
              <div className="flex grow flex-col gap-2">
                <div className={`${line} w-1/2`} />
                <div className={`${line} w-5/6`} />
              </div>
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}
