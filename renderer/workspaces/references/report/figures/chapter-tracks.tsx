/*
 * Draws rows of per-chapter data on one shared horizontal scale, with a numbered axis below and a
 * tip for the chapter in focus. The width of the plot is measured first, and while it is 0 nothing
 * but the labels is rendered. Pointer and arrow keys both write the same state, an index into the
 * chapters, from which the band and the tip are derived. The drawn rows are hidden from assistive
 * technology, so here the focusable overlay and its status tip carry the values.
 */
import { type KeyboardEvent, memo, type PointerEvent, useState } from 'react'
import { Tooltip, useTranslation } from '../../../../shell/index.ts'
import { useMeasuredWidth } from '../../use-measured-width.ts'
import { chapterAt, chapterTicks, type MeasuredChapter } from './chapter-axis.ts'
import { Glyph, type GlyphName } from './glyph.tsx'
import { namedChapter, numbersOf } from './named.ts'
import { barsPath, heatPaths } from './shapes.ts'

interface TrackOf<Kind extends string> {
  kind: Kind
  /**
   * Used as the React key of the label, the plot and the tip's entry, so it must be unique within
   * one chart.
   */
  id: string
  label: string
  /** One for each chapter. */
  values: readonly number[]
  /**
   * Gives the text for the tip; the shapes are drawn from the raw numbers.
   */
  format: (value: number) => string
}

/**
 * Three kinds hold a value for each chapter, while marks are sparse and name their own chapter.
 * `first` is an index into the values, and the dot there is set apart by an attribute.
 */
export type ChapterTrack =
  | (TrackOf<'bars'> & { tone?: 'accent' })
  | TrackOf<'heat'>
  | (TrackOf<'dots'> & { hint?: string; first?: number })
  | { kind: 'marks'; id: string; label: string; marks: readonly TrackMark[] }

export interface TrackMark {
  /**
   * Column in the chapters array, not the chapter's number. Marks have to come in ascending order
   * of it, since repeats are found by looking at the neighbour before.
   */
  index: number
  glyph: GlyphName
  text: string
}

/**
 * Label and plot of a row both take their height from here, which keeps the two separate columns
 * level with each other.
 */
const HEIGHTS: Record<ChapterTrack['kind'], number> = { bars: 36, heat: 12, dots: 20, marks: 20 }
/** A sign needs this much room to be told from the next one. */
const GLYPH_PX = 7

interface ChapterTracksProps {
  chapters: readonly MeasuredChapter[]
  tracks: readonly ChapterTrack[]
  label: string
}

/** What a book does from chapter to chapter, one row below the other. */
export function ChapterTracks({ chapters, tracks, label }: ChapterTracksProps) {
  const { t } = useTranslation()
  const [plot, width] = useMeasuredWidth()
  // Undefined means that no chapter is in focus, and then neither band nor tip is rendered. It
  // must be compared with undefined, as 0 is the first chapter.
  const [focused, setFocused] = useState<number>()
  const last = chapters.length - 1
  // The offset is taken from the overlay's own left edge. With 300 chapters on 600 px, a pointer
  // 31 px in gives index 15.
  const look = ({ clientX, currentTarget }: PointerEvent) => {
    const { left } = currentTarget.getBoundingClientRect()
    setFocused(chapterAt(clientX - left, width, chapters.length))
  }
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') return setFocused(undefined)
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    // Other keys find nothing in the table and keep their default effect, so Tab still leaves the
    // chart.
    if (!way) return
    event.preventDefault()
    // The first arrow press lands on chapter 0 whichever way it points; later ones move by one and
    // stop at either end.
    setFocused((before) => (before === undefined ? 0 : Math.min(last, Math.max(0, before + way))))
  }
  // May be a fraction of a pixel: 2000 chapters on 500 px give 0.25. The band is therefore widened
  // to at least 2 px.
  const step = width / chapters.length
  return (
    <div className="chapter-tracks">
      <div className="track-labels">
        {tracks.map((track) => (
          <div key={track.id} style={{ height: HEIGHTS[track.kind] }}>
            <TrackLabel track={track} />
          </div>
        ))}
      </div>
      <div ref={plot} className="track-plots">
        {width > 0 && (
          <>
            {tracks.map((track) => (
              <TrackPlot key={track.id} track={track} count={chapters.length} width={width} />
            ))}
            <ChapterAxis chapters={chapters} width={width} />
            <div
              role="group"
              aria-label={label}
              tabIndex={0}
              className="track-overlay"
              onPointerMove={look}
              onPointerDown={look}
              onPointerLeave={() => setFocused(undefined)}
              onBlur={() => setFocused(undefined)}
              onKeyDown={press}
            >
              {focused !== undefined && (
                <>
                  <div
                    className="track-band"
                    style={{ insetInlineStart: focused * step, width: Math.max(2, step) }}
                  />
                  <ChartTip
                    name={namedChapter(chapters[focused]!, chapters, t)}
                    tracks={tracks}
                    index={focused}
                    x={(focused + 1) * step}
                    width={width}
                  />
                </>
              )}
            </div>
          </>
        )}
      </div>
    </div>
  )
}

function TrackLabel({ track }: { track: ChapterTrack }) {
  // A label with a hint can be focused, so the keyboard reaches its tooltip. One without gets a
  // plain title instead, which shows the name in full where it is cut off.
  const hint = track.kind === 'dots' ? track.hint : undefined
  return (
    <Tooltip content={hint}>
      <span className="truncate" title={hint ? undefined : track.label} tabIndex={hint ? 0 : undefined}>
        {track.label}
      </span>
    </Tooltip>
  )
}

/**
 * Looking up the numbering inside the loop is cheap, because it is cached by the identity of the
 * chapters array.
 */
function ChapterAxis({ chapters, width }: { chapters: readonly MeasuredChapter[]; width: number }) {
  return (
    <svg width={width} height={20} className="chapter-axis" aria-hidden="true">
      {chapterTicks(
        chapters.map(({ ordinal }) => numbersOf(chapters)(ordinal)),
        width,
      ).map(({ x, label }) => (
        <text key={label} x={x} y={14} textAnchor="middle">
          {label}
        </text>
      ))}
    </svg>
  )
}

interface TrackPlotProps {
  track: ChapterTrack
  count: number
  width: number
}

/**
 * Each pointer move re-renders the parent. The memo spares the shapes that work, provided the
 * caller passes the same track objects from one render to the next.
 */
const TrackPlot = memo(function TrackPlot({ track, count, width }: TrackPlotProps) {
  const height = HEIGHTS[track.kind]
  return (
    <svg width={width} height={height} className={`track-${track.kind}`} aria-hidden="true">
      <TrackShapes track={track} step={width / count} width={width} height={height} />
    </svg>
  )
})

function TrackShapes({
  track,
  step,
  width,
  height,
}: Pick<TrackPlotProps, 'track' | 'width'> & { step: number; height: number }) {
  const middle = height / 2
  if (track.kind === 'bars') return <path data-tone={track.tone} d={barsPath(track.values, width, height)} />
  if (track.kind === 'heat')
    return heatPaths(track.values, width, height).map((path, at) =>
      path ? <path key={at} data-level={at + 1} d={path} /> : null,
    )
  const rule = <path className="rule" d={`M0 ${middle}h${width}`} />
  if (track.kind === 'marks') {
    // Of several in one chapter the first is drawn, and the tip names them all.
    const marks = track.marks.filter(({ index }, at) => index !== track.marks[at - 1]?.index)
    // One pair that is too close turns the whole row into ticks. At 2 px a chapter, marks three
    // chapters apart are 6 px apart and fail, four apart are 8 px and pass.
    const hasRoom = marks.every(
      ({ index }, at) => at === 0 || (index - marks[at - 1]!.index) * step >= GLYPH_PX,
    )
    return (
      <>
        {rule}
        {hasRoom ? (
          marks.map(({ index, glyph }) => (
            <Glyph key={index} glyph={glyph} x={(index + 0.5) * step} y={middle} />
          ))
        ) : (
          // Only that there is something: which it is, the tip says.
          <path
            className="tick"
            d={marks
              .filter(({ glyph }) => glyph !== 'statement')
              .map(({ index }) => `M${((index + 0.5) * step).toFixed(1)} ${middle - 4}v8`)
              .join('')}
          />
        )}
      </>
    )
  }
  // The square root makes the area of a dot, rather than its radius, follow the value: the maximum
  // gets a radius of 5.6 and a quarter of it 3.6.
  const max = Math.max(1, ...track.values)
  return (
    <>
      {rule}
      {track.values.map((value, index) =>
        value === 0 ? null : (
          <circle
            key={index}
            cx={(index + 0.5) * step}
            cy={middle}
            r={1.6 + 4 * Math.sqrt(value / max)}
            data-first={index === track.first || undefined}
          />
        ),
      )}
    </>
  )
}

/** What a row says of a chapter; nothing where there is nothing. */
function trackValue(track: ChapterTrack, index: number): string {
  if (track.kind === 'marks')
    return track.marks
      .filter((mark) => mark.index === index)
      .map(({ text }) => text)
      .join(' / ')
  // A bar of 0 is still a statement, such as a share of 0%, and is named. In the other rows 0
  // gives an empty text, which makes the tip leave the row out.
  const value = track.values[index] ?? 0
  return track.kind === 'bars' || value > 0 ? track.format(value) : ''
}

interface ChartTipProps {
  name: string
  tracks: readonly ChapterTrack[]
  index: number
  x: number
  width: number
}

function ChartTip({ name, tracks, index, x, width }: ChartTipProps) {
  // The tip changes sides past 62% of the width, so that it does not run out at the right. On 600
  // px that happens beyond 372: an x of 400 puts its right edge at 390.
  const place = x > width * 0.62 ? { right: Math.max(0, width - x + 10) } : { left: x + 10 }
  return (
    <div className="chart-tip" style={place} role="status">
      <p>{name}</p>
      <dl>
        {tracks.map((track) => {
          const value = trackValue(track, index)
          return value ? (
            <div key={track.id}>
              <dt>{track.label}</dt>
              <dd>{value}</dd>
            </div>
          ) : null
        })}
      </dl>
    </div>
  )
}
