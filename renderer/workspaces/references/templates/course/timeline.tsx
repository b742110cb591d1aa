/*
 * Draws one track per method and lets its beats be chosen and moved by pointer or keyboard.
 * `Timeline` measures the width, has `placeBeats` assign positions and lanes, and hands each
 * result to a `Beat`. While a beat is dragged, only its own local state changes; the moved copy
 * goes to `onMove` on release, and the parent returns it in `beats`, after which the lanes are
 * worked out anew.
 */
import { TriangleAlert } from 'lucide-react'
import { type CSSProperties, type PointerEvent, useState } from 'react'
import type { NarrativeRole, TemplateBeat, TemplatePhase } from '../../../../../shared/templates/index.ts'
import { Icon } from '../../../../kit/index.ts'
import { cn, useTranslation } from '../../../../shell/index.ts'
import { templateWords } from '../../../../templates/index.ts'
import { useMeasuredWidth } from '../../use-measured-width.ts'
import { useTemplateEditing } from '../fields/editing-context.ts'
import { moveBeat, type PlacedBeat, placeBeats, tooLateFor } from './beats.ts'

/**
 * Used in turn: the seventh track, with number 6, gets "rule" again.
 */
const COLORS = ['rule', 'event', 'foreshadow', 'character', 'item', 'location']
/**
 * A beat's button is 46 pixels high, which leaves 8 between lanes. Change both together, or beats
 * of neighbouring lanes overlap.
 */
const LANE_PX = 54
/** A press that moves less is a click. */
const DRAG_PX = 3

/**
 * Paths are drawn in a box of 10 by 10. The solid ones are filled and get no stroke; the others
 * are outlines. The `Record` type demands an entry for each role.
 */
const MARKS: Record<NarrativeRole, { path: string; isSolid?: boolean }> = {
  setup: { path: 'M5 1.75a3.25 3.25 0 1 0 0 6.5 3.25 3.25 0 0 0 0-6.5Z' },
  development: { path: 'M5 1.5 9 8.5H1Z' },
  turn: { path: 'm1.5 1.5 7 7m0-7-7 7' },
  climax: { path: 'M5 .5 9.5 5 5 9.5.5 5Z', isSolid: true },
  resolution: { path: 'M5 2.5a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5Z', isSolid: true },
}

interface TimelineProps {
  beats: readonly TemplateBeat[]
  phases: readonly TemplatePhase[]
  /** Of methods, each with its beats; the one without an id has those that belong to none. */
  tracks: readonly { id?: string; title: string }[]
  range: readonly [number, number]
  selected: TemplateBeat | undefined
  onSelect: (id: string) => void
  onMove: (beat: TemplateBeat) => void
}

export function Timeline({ beats, phases, tracks, range, selected, onSelect, onMove }: TimelineProps) {
  // Measured on the first track alone and used for all of them.
  const [plot, width] = useMeasuredWidth()
  const [low, high] = range
  // Strictly inside the range, so a phase that begins right at its edge gets no line.
  const lines = phases.map(({ start }) => start).filter((start) => start > low && start < high)
  return tracks.map(({ id, title }, number) => {
    // For the track without an id this compares undefined with undefined, and so picks the beats
    // that have no section.
    const placed = placeBeats(
      beats.filter(({ sectionId }) => sectionId === id),
      range,
      width,
    )
    // The 1 keeps a track one lane high when none of its beats lies in the visible range.
    const lanes = Math.max(1, ...placed.map(({ lane }) => lane + 1))
    return (
      <section
        key={id ?? 'story-progression'}
        aria-label={title}
        className="mt-4"
        style={{ '--track-color': `var(--cat-${COLORS[number % COLORS.length]})` } as CSSProperties}
      >
        <h3 className="flex h-7 items-center gap-2 text-sm leading-5 font-medium">
          <span aria-hidden="true" className="size-2 rounded-full bg-(--track-color)" />
          {title}
        </h3>
        <div
          ref={number === 0 ? plot : undefined}
          className="relative"
          style={{ height: lanes * LANE_PX + 8 }}
        >
          {lines.map((start) => (
            <i
              key={start}
              className="absolute inset-y-0 border-s border-(--color-border)"
              style={{ left: `${((start - low) / (high - low)) * 100}%` }}
            />
          ))}
          {placed.map((place) => (
            <Beat
              key={place.beat.id}
              place={place}
              perPixel={(high - low) / Math.max(1, width)}
              isSelected={place.beat.id === selected?.id}
              isRelated={
                selected !== undefined &&
                (selected.after.includes(place.beat.id) || place.beat.after.includes(selected.id))
              }
              isEarly={tooLateFor(place.beat, beats).length > 0}
              onSelect={onSelect}
              onMove={onMove}
            />
          ))}
        </div>
      </section>
    )
  })
}

interface BeatProps {
  place: PlacedBeat
  /** How much of the novel a pixel is. */
  perPixel: number
  isSelected: boolean
  /**
   * Set if either beat follows the other, whichever of the two is selected.
   */
  isRelated: boolean
  /**
   * Judged against the beats of all tracks, because a beat may follow one from another method.
   */
  isEarly: boolean
  onSelect: (id: string) => void
  onMove: (beat: TemplateBeat) => void
}

function Beat({ place, perPixel, isSelected, isRelated, isEarly, onSelect, onMove }: BeatProps) {
  const { t } = useTranslation()
  const { parameters } = useTemplateEditing()
  const { beat, left, width, lane, isAtEnd } = place
  // Both in pixels: where the press began, and how far the pointer is from there. Undefined means
  // that no press is under way.
  const [drag, setDrag] = useState<{ from: number; by: number }>()
  const isDragged = drag !== undefined && Math.abs(drag.by) > DRAG_PX
  // Computed from the stored beat each time, so rounding does not add up during a drag. With 100
  // percent on 500 pixels, `perPixel` is 0.2: 50 pixels turn 20 to 30 into 30 to 40, and
  // `translate` gives 10 / 0.2 = 50 pixels back. Since `moveBeat` clamps, the button stops at the
  // ends of the novel even if the pointer goes on.
  const moved = isDragged ? moveBeat(beat, drag.by * perPixel) : beat
  const label = templateWords(beat.label, parameters)
  // Pointer moves also arrive while merely hovering; without a drag they change nothing.
  const follow = ({ clientX }: PointerEvent) => drag && setDrag({ ...drag, by: clientX - drag.from })
  const { path, isSolid = false } = MARKS[beat.role]
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      aria-label={`${label} · ${t(`templates.role.${beat.role}`)} · ${moved.start}% — ${moved.end}%`}
      title={label}
      className={cn(
        'absolute h-[46px] touch-none text-start before:absolute before:inset-x-0 before:top-6 before:h-3 before:rounded-(--radius-inner) before:bg-(--track-color)',
        isRelated && 'before:outline-1 before:outline-offset-2 before:outline-(--color-accent)',
        isSelected && 'before:outline-2 before:outline-offset-2 before:outline-(--color-accent)',
      )}
      style={{
        left: `${left}%`,
        width: `${width}%`,
        top: lane * LANE_PX,
        translate: `${(moved.start - beat.start) / perPixel}px`,
      }}
      onClick={() => onSelect(beat.id)}
      onKeyDown={(event) => {
        // Gives up the drag: the release that follows finds no `drag` and moves nothing.
        if (event.key === 'Escape') return setDrag(undefined)
        const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
        if (!step) return
        // Otherwise the arrow key could scroll the page as well. Other keys have returned before
        // this and keep their usual effect.
        event.preventDefault()
        // Keys take effect at once, by 1 percent or, with Shift, by 5.
        onMove(moveBeat(beat, event.shiftKey ? step * 5 : step))
      }}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        onSelect(beat.id)
        // With the pointer captured, moves and the release still reach this button once the
        // pointer has left it.
        event.currentTarget.setPointerCapture(event.pointerId)
        setDrag({ from: event.clientX, by: 0 })
      }}
      onPointerMove={follow}
      onPointerUp={() => {
        // A press of up to 3 pixels ends here without an edit; the beat was already selected on
        // the way down.
        if (isDragged) onMove(moved)
        setDrag(undefined)
      }}
      onPointerCancel={() => setDrag(undefined)}
    >
      <span
        className={cn(
          'absolute top-0 flex max-w-[155px] items-center gap-1 text-(length:--text-supporting-size) leading-5 whitespace-nowrap',
          isAtEnd ? 'end-0' : 'start-0',
          isSelected && 'font-semibold',
        )}
      >
        <svg
          aria-hidden="true"
          viewBox="0 0 10 10"
          className="size-2.5 shrink-0 overflow-visible stroke-(--track-color)"
          fill={isSolid ? 'var(--track-color)' : 'none'}
          strokeWidth={isSolid ? 0 : 1.5}
        >
          <path d={path} />
        </svg>
        <span className="truncate">{label}</span>
        {isEarly && <Icon icon={TriangleAlert} size="xsm" className="shrink-0 text-(--color-text-warning)" />}
      </span>
    </button>
  )
}
