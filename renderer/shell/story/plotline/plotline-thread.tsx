import type { PlotlineEffectKind, PlotlineMark } from '../../../../shared/story/index.ts'
import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { plotlineEffectKeys } from './effect-keys.ts'
import type { StoryAxis } from './story-axis.ts'

interface PlotlineThreadProps {
  axis: StoryAxis
  marks: readonly PlotlineMark[]
  /** It still hangs, and waits for the chapters to come. */
  isOpen: boolean
  className?: string
}

const HEIGHT = 36
/** Where the thread is held. */
const TOP = 9

/** How wide the dots are from which a mark is laid together, the lowest first. */
const DOTS: Record<Exclude<PlotlineEffectKind, 'touch'>, readonly number[]> = {
  setup: [10, 6],
  advance: [8],
  reopen: [8],
  payoff: [12, 9, 5],
  resolve: [12, 9, 5],
}

/** A line hangs between the chapters that hold it, and turns dotted where it waits. */
export function PlotlineThread({ axis, marks, isOpen, className }: PlotlineThreadProps) {
  const places = marks.map(({ chapterOrder }) => axis.placeOf(chapterOrder))
  const last = places.at(-1)
  const held = places.slice(1).map((place, index) => arc(places[index]!, place))
  return (
    // It says what the words beside it say.
    <svg
      aria-hidden="true"
      viewBox={`0 0 100 ${HEIGHT}`}
      preserveAspectRatio="none"
      className={cn('block h-9 w-full overflow-visible', className)}
    >
      {axis.volumes.slice(1).map(({ id, from }) => (
        <path key={id} d={`M${axis.placeOf(from)} 0V${HEIGHT}`} {...line} stroke="var(--color-border)" />
      ))}
      <path d={held.join('')} {...line} />
      {isOpen && last !== undefined && last < 100 && (
        <path d={arc(last, 100)} {...line} strokeDasharray="1.5 4" />
      )}
      <path
        d={placesOf('touch')
          .map((place) => `M${place} ${TOP - 4}v8`)
          .join('')}
        {...line}
      />
      {(Object.keys(DOTS) as (keyof typeof DOTS)[]).flatMap((kind) =>
        DOTS[kind].map((width, layer) => (
          <path
            key={`${kind} ${width}`}
            d={placesOf(kind)
              .map((place) => `M${place} ${TOP}h0`)
              .join('')}
            {...line}
            strokeWidth={width}
            strokeLinecap="round"
            stroke={layer % 2 === 0 ? 'currentColor' : 'var(--color-background-surface)'}
          />
        )),
      )}
    </svg>
  )

  function placesOf(wanted: PlotlineEffectKind): number[] {
    return marks.flatMap(({ chapterOrder, kind }) => (kind === wanted ? axis.placeOf(chapterOrder) : []))
  }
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

const LEGEND = ['setup', 'advance', 'payoff', 'touch'] as const
const ONE_CHAPTER: StoryAxis = { end: 1, volumes: [], placeOf: () => 50 }

/** Its length follows the width of the page, and its strokes don't. */
const line = {
  fill: 'none',
  stroke: 'currentColor',
  strokeWidth: 1.25,
  vectorEffect: 'non-scaling-stroke',
} as const

/** The further apart, the deeper it hangs. */
const arc = (from: number, to: number) =>
  `M${from} ${TOP}Q${(from + to) / 2} ${TOP + Math.min(36, 12 + (to - from) * 1.2)} ${to} ${TOP}`
