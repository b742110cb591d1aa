/*
 * Draws a month as a grid of coloured squares and, beside the month's name, a legend of the same
 * colours from none to full. The count of each day passes through displayNetWordCount and
 * heatLevel to become an index into HEAT_COLORS, measured against one reference for the whole
 * month. The grid is a single image to assistive technology, and what there is to say about one
 * day stands in its tooltip.
 */
import type { WritingMonth } from '../../../../shared/novel/index.ts'
import {
  cn,
  describeDay,
  displayNetWordCount,
  Tooltip,
  useIsPainted,
  useTranslation,
} from '../../../shell/index.ts'
import { HEAT_COLORS, heatLevel, heatReference } from './heat.ts'

/** High contrast would take the ink away. The line shows the squares that have none. */
const SQUARE = 'forced-color-adjust-none rounded-[3px] forced-colors:border forced-colors:border-[CanvasText]'

interface WritingHeatmapProps {
  month: WritingMonth
  dailyTarget: number
}

/** One square for each day of the month, a column for each week. */
export function WritingHeatmap({ month, dailyTarget }: WritingHeatmapProps) {
  const { t, lang } = useTranslation()
  // With a target of 1000 and a best day of 3000 the reference is max(1, 1000, 1500) = 1500. A day
  // of 400 then gets ceil(400 / 1500 * 4) = 2, and every day from 1500 on gets the full 4.
  const reference = heatReference(month, dailyTarget)
  const isPainted = useIsPainted()
  return (
    <div
      role="img"
      aria-label={t('dashboard.stats.title')}
      className="grid grid-flow-col grid-rows-[repeat(7,11px)] justify-start gap-[3px]"
    >
      {Array.from({ length: month.firstWeekday }, (_, index) => (
        <span key={index} aria-hidden="true" className="w-[11px]" />
      ))}
      {month.days.map((day) => {
        const level = heatLevel(displayNetWordCount(day.netWordCount), reference)
        // The key stands here as well as on the tooltip, because either of the two can be the
        // outermost element of the list.
        const square = <span key={day.date} className={cn('w-[11px]', SQUARE, HEAT_COLORS[level])} />
        if (!isPainted) return square
        return (
          <Tooltip key={day.date} content={describeDay(day, t, lang)}>
            {square}
          </Tooltip>
        )
      })}
    </div>
  )
}

export function HeatmapLegend({ month }: { month: WritingMonth }) {
  const { t, lang } = useTranslation()
  // Without a zone the time is read as local. A bare "2025-03-01" would be midnight in UTC, which
  // is still February west of Greenwich.
  const name = new Date(`${month.month}-01T00:00`).toLocaleDateString(lang, {
    year: 'numeric',
    month: 'long',
  })
  return (
    <div className="flex items-center gap-[3px] text-(length:--text-supporting-size) leading-5 whitespace-nowrap text-(--color-text-secondary)">
      <span className="me-3 inline-block first-letter:uppercase">{name}</span>
      <span className="me-1">{t('dashboard.stats.heatmapLess')}</span>
      {HEAT_COLORS.map((color) => (
        <span key={color} aria-hidden="true" className={cn('size-[9px]', SQUARE, color)} />
      ))}
      <span className="ms-1">{t('dashboard.stats.heatmapMore')}</span>
    </div>
  )
}
