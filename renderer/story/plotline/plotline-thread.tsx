/*
 * Draws one plotline as a hanging thread along a story axis, and a legend made with the same
 * drawing. Each mark becomes a place from 0 to 100 through the axis; neighbouring places are
 * joined by arcs, touches get uprights, and the knots come last so that they lie on top. The
 * legend renders a small thread for each kind, so a change to the drawing shows there too.
 */
import type { PlotlineEffectKind, PlotlineMark } from '../../../shared/story/index.ts'
import { cn, useTranslation } from '../../shell/index.ts'
import { plotlineEffectKeys } from './effect-keys.ts'
import type { StoryAxis } from './story-axis.ts'
import { arc, KNOT_KINDS, Knots, stroke, ThreadCanvas, uprights } from './thread-drawing.tsx'

interface PlotlineThreadProps {
  axis: StoryAxis
  marks: readonly PlotlineMark[]
  /** It still hangs, and waits for the chapters to come. */
  isOpen: boolean
  className?: string
}

/** A line hangs between the chapters that hold it, and turns dotted where it waits. */
export function PlotlineThread({ axis, marks, isOpen, className }: PlotlineThreadProps) {
  const placesOf = (wanted: PlotlineEffectKind) =>
    marks.flatMap(({ chapterOrder, kind }) => (kind === wanted ? axis.placeOf(chapterOrder) : []))
  const places = marks.map(({ chapterOrder }) => axis.placeOf(chapterOrder))
  const last = places.at(-1)
  // Without its first place the list is shifted by one, so places[index] is the neighbour before:
  // 0, 40 and 100 give the arcs 0 to 40 and 40 to 100. The marks have to come in chapter order,
  // and a single one gives no arc.
  const held = places.slice(1).map((place, index) => arc(places[index]!, place))
  return (
    <ThreadCanvas axis={axis} className={className}>
      <path d={held.join('')} {...stroke} />
      {isOpen && last !== undefined && last < axis.now && (
        <path d={arc(last, axis.now)} {...stroke} strokeDasharray="1.5 4" />
      )}
      <path d={uprights(placesOf('touch'))} {...stroke} />
      {KNOT_KINDS.map((kind) => (
        <Knots key={kind} kind={kind} places={placesOf(kind)} />
      ))}
    </ThreadCanvas>
  )
}

/** What the marks on a thread stand for. */
export function PlotlineLegend({ className }: { className?: string }) {
  const { t } = useTranslation()
  return (
    <ul
      className={cn(
        'flex gap-4 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)',
        className,
      )}
    >
      {LEGEND.map((kind) => (
        <li key={kind} className="flex items-start gap-1.5">
          <span className="h-5 w-3 text-(--color-text-primary)">
            <PlotlineThread axis={ONE_CHAPTER} marks={[{ chapterOrder: 1, kind }]} isOpen={false} />
          </span>
          {t(plotlineEffectKeys[kind])}
        </li>
      ))}
    </ul>
  )
}

/**
 * Reopen and resolve are left out because their knots are drawn with the same dots as advance and
 * payoff.
 */
const LEGEND = ['setup', 'advance', 'payoff', 'touch'] as const
/**
 * Puts the only mark in the middle, at 50 of 100. Without volumes no dividing line is drawn, and
 * now isn't read since the legend's threads aren't open.
 */
const ONE_CHAPTER: StoryAxis = { end: 1, now: 100, volumes: [], placeOf: () => 50 }
