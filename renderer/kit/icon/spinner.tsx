import * as stylex from '@stylexjs/stylex'
import { useId, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { isShown } from '../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { useTranslator } from '../messages/provider.tsx'
import { Text } from '../text/text.tsx'
import { themeProps } from '../theme/theme-props.ts'
import { color, duration, spacing } from '../tokens.stylex.ts'
import { syncRotationPhase } from './spinner-phase.ts'

type SpinnerSize = 'sm' | 'md' | 'lg' | 'xl'
type SpinnerShade = 'default' | 'subtle' | 'inherit' | 'onDark'

export interface SpinnerProps extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  size?: SpinnerSize
  shade?: SpinnerShade
  /** Shown beside the ring; a text also names it. */
  label?: ReactNode
  ref?: Ref<HTMLElement>
}

/** The ring in CSS pixels, for the first paint; the styles below say the same and win once they apply. */
const GEOMETRY = {
  sm: { diameter: 12.25, border: 1.75 },
  md: { diameter: 14, border: 2 },
  lg: { diameter: 18, border: 3 },
  xl: { diameter: 28, border: 4 },
} as const satisfies Record<SpinnerSize, { diameter: number; border: number }>
const ARC_FRACTION = 0.375

const circumference = 'var(--_spinner-ring-diameter) * 3.14159'

/** The browser turns the ring without the page. Were the arc to travel along it, the page would draw 60 times a second. */
const turn = stylex.keyframes({ to: { transform: 'rotate(1turn)' } })

const styles = stylex.create({
  base: {
    display: 'inline-block',
    flexShrink: 0,
    verticalAlign: 'middle',
    '--_spinner-ring-diameter': 'var(--spinner-diameter)',
    '--_spinner-ring-stroke': 'var(--spinner-stroke-width)',
    '--_spinner-box-size': 'calc(var(--_spinner-ring-diameter) + var(--_spinner-ring-stroke) * 2)',
  },
  wrapper: { display: 'flex', alignItems: 'center', gap: spacing[2], overflowWrap: 'anywhere' },
  ring: {
    display: 'block',
    width: 'var(--_spinner-box-size)',
    height: 'var(--_spinner-box-size)',
    overflow: 'visible',
    backfaceVisibility: 'hidden',
    animationName: turn,
    animationDuration: { default: duration.slowMin, '@media (prefers-reduced-motion: reduce)': '3s' },
    animationIterationCount: 'infinite',
    animationTimingFunction: 'linear',
  },
  circle: {
    fill: 'none',
    r: 'calc(var(--_spinner-ring-diameter) / 2)',
    strokeWidth: 'var(--_spinner-ring-stroke)',
  },
  track: { stroke: 'var(--spinner-track-color)', strokeOpacity: 'var(--_spinner-track-opacity)' },
  arc: {
    stroke: 'var(--spinner-color)',
    strokeLinecap: 'round',
    transformBox: 'fill-box',
    transformOrigin: 'center',
    transform: 'rotate(-90deg)',
    strokeDasharray: `calc(${circumference} * var(--spinner-arc-fraction)) calc(${circumference} * (1 - var(--spinner-arc-fraction)))`,
  },
})

const sizes = stylex.create({
  sm: {
    '--spinner-diameter': '12.25px',
    '--spinner-stroke-width': '1.75px',
    '--spinner-arc-fraction': '.375',
  },
  md: { '--spinner-diameter': '14px', '--spinner-stroke-width': '2px', '--spinner-arc-fraction': '.375' },
  lg: { '--spinner-diameter': '18px', '--spinner-stroke-width': '3px', '--spinner-arc-fraction': '.375' },
  xl: { '--spinner-diameter': '28px', '--spinner-stroke-width': '4px', '--spinner-arc-fraction': '.375' },
})

const shades = stylex.create({
  default: {
    '--spinner-color': color.accent,
    '--spinner-track-color': color.track,
    '--_spinner-track-opacity': '1',
  },
  subtle: {
    '--spinner-color': color.textSecondary,
    '--spinner-track-color': color.track,
    '--_spinner-track-opacity': '1',
  },
  inherit: {
    '--spinner-color': 'currentColor',
    '--spinner-track-color': 'currentColor',
    '--_spinner-track-opacity': '.302',
  },
  onDark: {
    '--spinner-color': color.onDark,
    '--spinner-track-color': color.onDark,
    '--_spinner-track-opacity': '.3',
  },
})

/**
 * A turning ring for work of unknown length. With a label the theme's properties move to the wrapper, and the
 * ring inherits them: declaring them again on the ring would hide what a theme set on the wrapper.
 */
export function Spinner({
  size = 'md',
  shade = 'default',
  label,
  'aria-label': ariaLabel,
  ref,
  xstyle,
  className,
  style,
  ...attributes
}: SpinnerProps) {
  const translate = useTranslator()
  const labelId = useId()
  const { diameter, border } = GEOMETRY[size]
  const frame = diameter + border * 2
  const boxSize = `var(--_spinner-box-size, ${frame}px)`
  const box = { width: boxSize, height: boxSize }

  const hasLabel = isShown(label)
  const textLabel = typeof label === 'string' ? label : undefined
  const isNamedByLabel = textLabel !== undefined && ariaLabel === undefined
  const name = isNamedByLabel
    ? { 'aria-labelledby': labelId }
    : { 'aria-label': ariaLabel ?? textLabel ?? translate('@velmor.spinner.loading') }

  const ring = <Ring diameter={diameter} border={border} />
  const themed = themeProps('spinner', { size, shade })

  if (!hasLabel) {
    return (
      <span
        role="status"
        {...name}
        ref={ref}
        {...attributes}
        {...mergeProps(themed, stylex.props(styles.base, sizes[size], shades[shade], xstyle), className, {
          ...style,
          ...box,
        })}
      >
        {ring}
      </span>
    )
  }
  return (
    <div
      ref={ref as Ref<HTMLDivElement>}
      {...attributes}
      {...mergeProps(
        themed,
        stylex.props(styles.wrapper, sizes[size], shades[shade], xstyle),
        className,
        style,
      )}
    >
      <span role="status" {...name} {...mergeProps('', stylex.props(styles.base), undefined, box)}>
        {ring}
      </span>
      {textLabel === undefined ? (
        label
      ) : (
        <Text id={labelId} type="body" weight="bold">
          {textLabel}
        </Text>
      )}
    </div>
  )
}

function Ring({ diameter, border }: { diameter: number; border: number }) {
  const frame = diameter + border * 2
  const length = Math.PI * diameter
  const circle = { cx: '50%', cy: '50%', r: diameter / 2, strokeWidth: border, fill: 'none' }
  return (
    <svg
      ref={syncRotationPhase}
      width={frame}
      height={frame}
      aria-hidden="true"
      {...stylex.props(styles.ring)}
    >
      <circle {...circle} {...stylex.props(styles.circle, styles.track)} />
      <circle
        {...circle}
        strokeDasharray={`${length * ARC_FRACTION} ${length * (1 - ARC_FRACTION)}`}
        {...stylex.props(styles.circle, styles.arc)}
      />
    </svg>
  )
}

/** The ring's resolved lengths. The box size is none of them: a registered property never falls back, and the
 * box relies on its fallback until the stylesheet applies. */
const RESOLVED_LENGTHS = ['--_spinner-ring-diameter', '--_spinner-ring-stroke']

/** Lets the style engine resolve the ring's geometry once per spinner. It must happen before the first one renders. */
export function registerSpinnerVars(): void {
  if (typeof CSS === 'undefined' || !('registerProperty' in CSS)) return
  for (const name of RESOLVED_LENGTHS) {
    try {
      CSS.registerProperty({ name, syntax: '<length>', inherits: true, initialValue: '0px' })
    } catch {
      // Registered already, by another copy of the kit on this page.
    }
  }
}

registerSpinnerVars()
