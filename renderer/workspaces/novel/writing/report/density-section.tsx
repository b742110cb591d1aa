/*
 * Draws the measures of the density curve, each with its latest value and, given enough points, a
 * small line over the course of the chapter. `DensitySection` picks the values and the usual band
 * for a measure and passes them to `Sparkline`, which finds a common scale through `resolveScale`
 * and turns values into SVG coordinates. A chapter without points gets a note with the window size
 * and its own length instead.
 */
import { useMemo } from 'react'
import {
  DENSITY_MEASURES,
  type DensityBand,
  type DensityMeasure,
  type NarrativeDensityCurve,
} from '../../../../../shared/review/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { ReportNote, ReportSection } from './report-section.tsx'

/** How the texture of the prose changes from the chapter's beginning to its end. */
export function DensitySection({ density }: { density: NarrativeDensityCurve }) {
  const { t, lang } = useTranslation()
  const { points, bands, windowChars, totalChars } = density
  // The report is drawn anew while its author types, and such a format takes longer to make than all the rest.
  const [percent, decimals] = useMemo(
    () => [
      new Intl.NumberFormat(lang, { style: 'percent' }),
      new Intl.NumberFormat(lang, { minimumFractionDigits: 2, maximumFractionDigits: 2 }),
    ],
    [lang],
  )
  // The unit depends on the measure: in English a dialogue ratio of 0.35 reads 35%, a lexical
  // diversity of 0.8 reads 0.80, and the remaining measures are rounded to whole characters.
  const format = (measure: DensityMeasure, value: number) => {
    if (measure === 'dialogueRatio') return percent.format(value)
    if (measure === 'lexicalDiversityMattr') return decimals.format(value)
    return t('editor.report.density.characters', { count: Math.round(value).toLocaleString(lang) })
  }
  // Between two values every line is straight, and says nothing.
  const hasCourse = points.length > 2
  // The figure beside a measure's name is that of the last point. The `!` after `at(-1)` holds
  // because an empty list has already taken the branch with the note.
  return (
    <ReportSection title={t('editor.report.density.title')}>
      {points.length === 0 ? (
        <ReportNote>
          {t('editor.report.density.tooShort', {
            window: windowChars.toLocaleString(lang),
            count: totalChars.toLocaleString(lang),
          })}
        </ReportNote>
      ) : (
        <>
          <ul className="grid grid-cols-2 gap-x-5 gap-y-4">
            {DENSITY_MEASURES.map((measure) => (
              <li key={measure} className="min-w-0">
                <div className="flex justify-between gap-2 text-(length:--text-supporting-size) leading-5">
                  <span className="truncate text-(--color-text-secondary)">
                    {t(`editor.report.density.${measure}`)}
                  </span>
                  <span className="shrink-0 tabular-nums">{format(measure, points.at(-1)![measure])}</span>
                </div>
                {hasCourse && (
                  <Sparkline values={points.map((point) => point[measure])} band={bands?.[measure]} />
                )}
              </li>
            ))}
          </ul>
          {hasCourse && bands && <ReportNote>{t('editor.report.density.bandNote')}</ReportNote>}
        </>
      )}
    </ReportSection>
  )
}

/**
 * Units of the view box, not pixels. The drawing is stretched to the width of its column, which is
 * why the strokes below are set not to scale with it.
 */
const WIDTH = 120
const HEIGHT = 36
/** The line has half its width above and below. */
const PADDING = 3
/**
 * A band whose low and high coincide would have no height and vanish, so its rectangle keeps at
 * least this much.
 */
const THINNEST_BAND = 0.75

interface SparklineProps {
  values: readonly number[]
  band: DensityBand | undefined
}

function Sparkline({ values, band }: SparklineProps) {
  // The band's edges take part in the scale, so the band stays inside the drawing even when the
  // values lie far from it. Values from 10 to 20 with a band from 15 to 40 give a scale from 10 to
  // 40.
  const { min, max } = resolveScale(band ? [...values, band.low, band.high] : values)
  // SVG counts downwards, hence the subtraction: the smallest value lies at 33, the largest at 3
  // and the middle of the scale at 18. The division relies on `resolveScale` returning a `max`
  // above `min`.
  const heightOf = (value: number) =>
    HEIGHT - PADDING - ((value - min) / (max - min)) * (HEIGHT - 2 * PADDING)
  const heights = values.map(heightOf)
  // Needs at least two values, since a single one would divide by zero; the section asks for more
  // than two before it draws. Five values stand 30 units apart.
  const step = WIDTH / (heights.length - 1)
  // The high edge gives the smaller y, so it is the top, and `bottom - top` is not negative as
  // long as `low` does not exceed `high`.
  const [top, bottom] = band ? [heightOf(band.high), heightOf(band.low)] : [0, 0]
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      className="mt-0.5 block h-9 w-full overflow-visible"
    >
      {band && (
        <>
          <rect
            y={top}
            width={WIDTH}
            height={Math.max(THINNEST_BAND, bottom - top)}
            className="fill-(--color-accent) opacity-10"
          />
          <path
            d={`M0 ${top}H${WIDTH}M0 ${bottom}H${WIDTH}`}
            vectorEffect="non-scaling-stroke"
            strokeWidth={0.5}
            strokeDasharray="3 3"
            className="stroke-(--color-border-emphasized)"
          />
        </>
      )}
      <polyline
        points={heights.map((height, index) => `${index * step},${height}`).join(' ')}
        fill="none"
        vectorEffect="non-scaling-stroke"
        strokeWidth={1.25}
        strokeLinecap="round"
        strokeLinejoin="round"
        className="stroke-(--color-accent)"
      />
    </svg>
  )
}

/** Values that are all alike get room above and below, so that their line stands in the middle. */
function resolveScale(values: readonly number[]): { min: number; max: number } {
  const [min, max] = [Math.min(...values), Math.max(...values)]
  // `Math.min` and `Math.max` of an empty list are infinite, and a NaN among the values makes both
  // NaN. Either would spoil the coordinates, so the scale falls back to 0 to 1.
  if (!Number.isFinite(min) || !Number.isFinite(max)) return { min: 0, max: 1 }
  // The small tolerance treats values that differ by mere rounding as equal; otherwise such noise
  // would be stretched over the full height.
  if (max - min >= 1e-9) return { min, max }
  // A tenth of the value, but at least 0.5, so that zero gets room too. Values of 200 give a scale
  // from 180 to 220, values of 0 one from -0.5 to 0.5.
  const room = Math.max(Math.abs(max) / 10, 0.5)
  return { min: min - room, max: max + room }
}
