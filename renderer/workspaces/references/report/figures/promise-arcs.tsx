/*
 * Draws an arc for each promise, from the column where it is made to the column where it is kept,
 * or to the right edge if it stays open. Arcs are sorted by span before drawing, since the first
 * sets the scale for the height of the rest and the longest get first choice of room for their
 * names. Names that find no room are still in the arc's title and in the table.
 */
import type { MarkdownReport } from '../../../../../shared/research/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { useMeasuredWidth } from '../../use-measured-width.ts'
import { chapterTicks, columnOf } from './chapter-axis.ts'
import { namedChapter, numbersOf } from './named.ts'
import { ReportFigure } from './report-figure.tsx'

const TALLEST_PX = 96
const LABEL_PX = 16

/** From the chapter in which readers are promised something to the one in which they get it. */
export function PromiseArcs({ snapshot }: { snapshot: MarkdownReport }) {
  const { t } = useTranslation()
  const [plot, width] = useMeasuredWidth()
  const { promises = [], statistics } = snapshot
  const { chapters } = statistics
  if (promises.length === 0 || chapters.length === 0) return null

  const nameOf = (place: number) => {
    // Promises count chapters from 1, ordinals from 0. A chapter that is not among those measured
    // is named without its title.
    const ordinal = place - 1
    return namedChapter(
      { ordinal, title: chapters.find((one) => one.ordinal === ordinal)?.title },
      chapters,
      t,
    )
  }
  const step = width / chapters.length
  // The middle of the column. A chapter before the part that was read is placed in the first
  // column, one after it in the last.
  const xOf = (chapter: number) => (columnOf(chapters, chapter) + 0.5) * step
  const arcs = promises
    .map(({ label, setup, payoff }) => {
      const from = xOf(setup)
      const to = payoff === undefined ? width : xOf(payoff)
      return { label, isOpen: payoff === undefined, from, to, tall: 0 }
    })
    .toSorted((one, other) => other.to - other.from - (one.to - one.from))
  // The first arc is the longest after sorting. At least 1, or the heights would be divided by 0
  // where no arc has any length.
  const longest = Math.max(1, arcs[0]!.to - arcs[0]!.from)
  // Filled while the arcs are mapped and read further down in the same render, so the arcs must
  // stay ahead of the names in the markup.
  const words: { label: string; x: number; left: number; right: number; y: number }[] = []
  const base = TALLEST_PX + LABEL_PX
  return (
    <ReportFigure
      title={t('reportReader.figure.promises')}
      table={{
        head: [t('reportReader.figure.promise'), t('reportReader.beat.setup'), t('reportReader.beat.payoff')],
        rows: promises.map(({ label, setup, payoff }) => [
          label,
          nameOf(setup),
          payoff === undefined ? '–' : nameOf(payoff),
        ]),
      }}
    >
      <div ref={plot}>
        {width > 0 && (
          <svg width={width} height={base + 24} className="promise-arcs" aria-hidden="true">
            <path className="rule" d={`M0 ${base}h${width}`} />
            {arcs.map(({ label, isOpen, from, to }, at) => {
              // In proportion to the longest, but at least 10 px: if that spans 400 px, an arc of
              // 100 px is 24 px tall.
              const tall = Math.max(10, (TALLEST_PX * (to - from)) / longest)
              const middle = isOpen ? Math.min(width, from + (to - from) / 2) : (from + to) / 2
              // A name that would lie over another one is left to the table and the pointer.
              const half = label.length * (/[\u3000-\u9fff\uac00-\ud7af]/.test(label) ? 6.5 : 3.5) + 4
              // Keeps the whole name inside the figure. Twenty Latin letters are taken as 74 px to
              // each side, so a middle at 30 px moves to 74.
              const x = Math.min(Math.max(middle, half), width - half)
              const y = base - tall - 5
              const box = { left: x - half, right: x + half, y }
              // Two names collide when their baselines are less than 16 px apart and their boxes
              // overlap sideways; boxes that merely touch are allowed.
              const hasRoom = words.every(
                (other) =>
                  Math.abs(other.y - y) >= LABEL_PX || box.right <= other.left || box.left >= other.right,
              )
              if (hasRoom) words.push({ ...box, label, x })
              return (
                <g key={at} data-open={isOpen || undefined}>
                  <title>{label}</title>
                  <path d={`M${from} ${base}A${(to - from) / 2} ${tall} 0 0 1 ${to} ${base}`} />
                  <circle cx={from} cy={base} r={2.5} />
                  {!isOpen && <circle className="solid" cx={to} cy={base} r={2.5} />}
                </g>
              )
            })}
            {/* Behind all arcs, or those that come later would run through them. */}
            {words.map(({ label, x, y }) => (
              <g key={`${label} ${y}`}>
                <text x={x} y={y} textAnchor="middle">
                  {label}
                </text>
              </g>
            ))}
            {chapterTicks(
              chapters.map(({ ordinal }) => numbersOf(chapters)(ordinal)),
              width,
            ).map(({ x, label }) => (
              <text key={label} className="tick" x={x} y={base + 18} textAnchor="middle">
                {label}
              </text>
            ))}
          </svg>
        )}
      </div>
    </ReportFigure>
  )
}
