import type { ReactNode } from 'react'
import type { PlotlineEffectKind } from '../../../shared/story/index.ts'
import { cn } from '../../shell/index.ts'
import type { StoryAxis } from './story-axis.ts'

const HEIGHT = 36
/** Where a thread is held. */
const TOP = 9

/** A stroke's length follows the width of the page, and its strength doesn't. */
export const stroke = {
  fill: 'none',
  stroke: 'currentColor',
  strokeWidth: 1.25,
  vectorEffect: 'non-scaling-stroke',
} as const

/** The further apart, the deeper it hangs. */
export const arc = (from: number, to: number) =>
  `M${from} ${TOP}Q${(from + to) / 2} ${TOP + Math.min(36, 12 + (to - from) * 1.2)} ${to} ${TOP}`

/** A short upright at each of these places. */
export const uprights = (places: readonly number[]) =>
  places.map((place) => `M${place} ${TOP - 4}v8`).join('')

/** Under the chapters of the novel, with a line where a volume begins. It says what the words beside it say. */
export function ThreadCanvas({
  axis,
  className,
  children,
}: {
  axis: StoryAxis
  className?: string
  children: ReactNode
}) {
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 100 ${HEIGHT}`}
      preserveAspectRatio="none"
      className={cn('block h-9 w-full overflow-visible', className)}
    >
      {axis.volumes.slice(1).map(({ id, from }) => (
        <path key={id} d={`M${axis.placeOf(from)} 0V${HEIGHT}`} {...stroke} stroke="var(--color-border)" />
      ))}
      {children}
    </svg>
  )
}

/** How wide the dots are from which a knot is laid together, the lowest first. */
const DOTS: Record<KnotKind, readonly number[]> = {
  setup: [10, 6],
  advance: [8],
  reopen: [8],
  payoff: [12, 9, 5],
  resolve: [12, 9, 5],
}
export type KnotKind = Exclude<PlotlineEffectKind, 'touch'>
export const KNOT_KINDS = Object.keys(DOTS) as KnotKind[]

export function Knots({ kind, places }: { kind: KnotKind; places: readonly number[] }) {
  const d = places.map((place) => `M${place} ${TOP}h0`).join('')
  return DOTS[kind].map((width, layer) => (
    <path
      key={width}
      d={d}
      {...stroke}
      strokeWidth={width}
      strokeLinecap="round"
      stroke={layer % 2 === 0 ? 'currentColor' : 'var(--color-background-surface)'}
    />
  ))
}
