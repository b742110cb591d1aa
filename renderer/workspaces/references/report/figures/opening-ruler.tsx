/*
 * Draws the paragraphs of the opening chapter as a strip to scale and pins above it the names
 * first met there, along with the first line of dialogue. Places within the chapter are shares
 * from 0 to 1, which the measured width turns into pixels. The labels are then spread over as many
 * lanes as they need, and the number of lanes decides how far down the strip lies. The table
 * repeats the pins in words.
 */
import { isPrologue } from '../../../../../shared/novel/index.ts'
import type { MarkdownReport } from '../../../../../shared/research/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { useMeasuredWidth } from '../../use-measured-width.ts'
import { lanes, type Pin } from './chapter-axis.ts'
import { namedChapter, numbersOf } from './named.ts'
import { ReportFigure } from './report-figure.tsx'

const LANE_PX = 20
const STRIP_PX = 16

/** Where the first chapter brings in whom and what, over its paragraphs. */
export function OpeningRuler({ snapshot }: { snapshot: MarkdownReport }) {
  const { t, lang } = useTranslation()
  const [plot, width] = useMeasuredWidth()
  const { chapters, entities = [] } = snapshot.statistics
  // A title page opens no story, a prologue does.
  const unit = Math.max(
    0,
    chapters.findIndex(({ ordinal, title }) => isPrologue(title) || numbersOf(chapters)(ordinal) !== null),
  )
  // If no chapter qualifies, the search gives -1 and the maximum turns it into the first one. With
  // no chapters at all this is undefined, which the next check catches.
  const chapter = chapters[unit]
  if (!chapter?.paragraphs?.length) return null
  const pins: Pin[] = entities.flatMap(({ name, kind, first }) =>
    first?.unit === unit ? { label: name, at: first.at, kind } : [],
  )
  // Compared with undefined because 0 is a real place: a chapter may open with speech.
  if (chapter.firstDialogueAt !== undefined)
    pins.push({ label: t('reportReader.figure.firstLine'), at: chapter.firstDialogueAt, kind: 'dialogue' })
  if (pins.length < 2) return null

  // Comes back sorted by place, which is also the order of the table's rows. While the width is
  // still 0 the lanes mean nothing yet, but then the drawing is left out and the table needs just
  // the shares.
  const placed = lanes(pins, width)
  // Lanes count from 0: with 1 as the highest, the strip starts at 2 * 20 + 8 = 48 px.
  const top = (1 + Math.max(...placed.map(({ lane }) => lane))) * LANE_PX + 8
  const scale = width / Math.max(1, chapter.characters)
  const starts = startsOf(chapter.paragraphs)
  return (
    <ReportFigure
      title={t('reportReader.figure.openingRuler', { chapter: namedChapter(chapter, chapters, t) })}
      legend={
        <>
          <span>
            <i className="report-swatch" data-kind="cast" />
            {t('reportReader.figure.castPin')}
          </span>
          <span>
            <i className="report-swatch" data-kind="term" />
            {t('reportReader.figure.termPin')}
          </span>
        </>
      }
      table={{
        head: [t('reportReader.figure.firstMention'), t('reportReader.figure.position')],
        rows: placed.map(({ label, at }) => [label, `${Math.round(at * 100)}%`]),
      }}
    >
      <div ref={plot}>
        {width > 0 && (
          <svg width={width} height={top + STRIP_PX + 22} className="opening-ruler" aria-hidden="true">
            {chapter.paragraphs.map((characters, at) => {
              // A pixel is taken off as a gap where the paragraph can spare it: 8 px are drawn as
              // 7, 2 px stay 2, and 0.3 px grow to 0.6 to remain visible. The starting points are
              // untouched, so no error adds up.
              const wide = characters * scale
              // From half upwards the paragraph is marked as spoken; 45 of 90 characters are
              // enough.
              const spoken = (chapter.dialogue?.[at] ?? 0) / Math.max(1, characters)
              return (
                <rect
                  key={at}
                  x={starts[at]! * scale}
                  y={top}
                  width={Math.max(0.6, wide > 2.2 ? wide - 1 : wide)}
                  height={STRIP_PX}
                  data-spoken={spoken >= 0.5 || undefined}
                  data-short={characters < 40 || undefined}
                />
              )
            })}
            {/* The names lie over the pins behind them. */}
            {placed.toReversed().map(({ label, kind, x, lane, isLate }) => {
              const head = lane * LANE_PX + 16
              return (
                <g key={`${kind} ${label}`} data-kind={kind}>
                  <path d={`M${x} ${head}V${top + STRIP_PX}`} />
                  <circle cx={x} cy={head} r={2.5} />
                  <text x={isLate ? x - 6 : x + 6} y={head + 4} textAnchor={isLate ? 'end' : 'start'}>
                    {label}
                  </text>
                </g>
              )
            })}
            <text className="tick" x={0} y={top + STRIP_PX + 16}>
              0
            </text>
            <text className="tick" x={width} y={top + STRIP_PX + 16} textAnchor="end">
              {t('reportReader.figure.charactersCount', { count: chapter.characters.toLocaleString(lang) })}
            </text>
          </svg>
        )}
      </div>
    </ReportFigure>
  )
}

/**
 * Running totals: lengths of 120, 80 and 200 give 0, 120, 200 and 400. The last entry is the end
 * of the chapter and starts no paragraph.
 */
const startsOf = (lengths: readonly number[]): number[] => {
  const starts = [0]
  for (const length of lengths) starts.push(starts.at(-1)! + length)
  return starts
}
