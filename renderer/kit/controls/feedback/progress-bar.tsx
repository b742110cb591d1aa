/*
 * Draws a labelled bar whose fill is a share of a maximum, or a moving one when the share is
 * unknown. Value and maximum are first brought into range, and the width, the spoken value and the
 * words beside the label all come from those cleaned numbers. Marks go through the same conversion
 * as the value, so they can be compared with the fill in percent. An indeterminate bar leaves out
 * the numbers, the words and the marks.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, duration, font, radius, spacing, text } from '../../tokens.stylex.ts'
import { fillStyles, type ProgressBarFill, type ProgressBarVariant } from './progress-bar-fill.ts'
import { ProgressBarMark } from './progress-bar-mark.tsx'

export interface ProgressBarProps
  extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  value?: number
  max?: number
  label?: ReactNode
  /**
   * A hidden label is still rendered, as the track takes its accessible name from it.
   */
  isLabelHidden?: boolean
  /** Shows the value in words, at the end of the label's line. */
  hasValueLabel?: boolean
  /**
   * Receives the value and maximum after clamping, so it never sees NaN or a value above the
   * maximum.
   */
  formatValueLabel?: (value: number, max: number) => string
  variant?: ProgressBarVariant
  /** The work goes on, and nobody knows how much of it is left. */
  isIndeterminate?: boolean
  isDisabled?: boolean
  /** Points on the way, each with a name that shows on hover and focus. */
  marks?: readonly { value: number; label: string }[]
  ref?: Ref<HTMLDivElement>
  'data-testid'?: string
}

/**
 * The percentages refer to the fill's own width, a third of the track: -100% puts it just before
 * the track and 300% just past its end. The track has to clip it, which the clipped style does.
 */
const run = stylex.keyframes({
  from: { transform: 'translateX(-100%)' },
  to: { transform: 'translateX(300%)' },
})
const breathe = stylex.keyframes({ '0%, 100%': { opacity: 1 }, '50%': { opacity: 0.4 } })
const STILL = '@media (prefers-reduced-motion: reduce)'

const styles = stylex.create({
  root: { display: 'flex', flexDirection: 'column', gap: spacing['1_5'], minWidth: 0 },
  header: {
    display: 'flex',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    // What does not fit beside the label goes on under it.
    flexWrap: 'wrap',
    columnGap: spacing[2],
    fontSize: text.bodySize,
    lineHeight: text.bodyLeading,
  },
  label: { color: color.textPrimary, fontWeight: font.weightMedium, overflowWrap: 'anywhere' },
  value: {
    marginInlineStart: 'auto',
    color: color.textSecondary,
    fontVariantNumeric: 'tabular-nums',
    fontWeight: font.weightNormal,
  },
  disabledText: { color: color.textSecondary },
  area: { position: 'relative', width: '100%' },
  track: {
    width: '100%',
    height: spacing[2],
    borderRadius: radius.full,
    backgroundColor: color.backgroundMuted,
  },
  clipped: { overflow: 'hidden' },
  fill: { height: '100%', borderRadius: 'inherit' },
  // A function, because the width is known only at render.
  width: (width: string) => ({ width }),
  // A third of the track runs through it; where nothing may move, the whole track breathes.
  running: {
    width: { default: 'calc(100% / 3)', [STILL]: '100%' },
    animationName: { default: run, [STILL]: breathe },
    animationDuration: { default: duration.slowMax, [STILL]: '3s' },
    animationIterationCount: 'infinite',
    animationTimingFunction: 'ease-in-out',
  },
})

/**
 * NaN and both infinities count as 0, and so do negative numbers. An infinite maximum therefore
 * gives an empty bar.
 */
const positive = (value: number) => (Number.isFinite(value) ? Math.max(value, 0) : 0)

/** How far some work has come, or with `isIndeterminate` that it goes on. */
export function ProgressBar({
  value = 0,
  max = 100,
  label,
  isLabelHidden = false,
  hasValueLabel = false,
  formatValueLabel = defaultFormatValueLabel,
  variant = 'accent',
  isIndeterminate = false,
  isDisabled = false,
  marks = [],
  'aria-valuetext': valueText,
  xstyle,
  className,
  style,
  ...attributes
}: ProgressBarProps) {
  const labelId = useId()
  const limit = positive(max)
  // With a maximum of 100, 150 becomes 100; with a maximum of 0, any value becomes 0.
  const current = Math.min(positive(value), limit)
  // The check on limit avoids dividing zero by zero, which would put NaN% into the styles. 1 of 4
  // gives 25, and a mark beyond the maximum lands at 100.
  const toPercentage = (point: number) => (limit > 0 ? (Math.min(positive(point), limit) / limit) * 100 : 0)
  const percentage = toPercentage(value)
  // Needed even when no value label is shown, since it is also the aria-valuetext unless the
  // caller gives one.
  const words = formatValueLabel(current, limit)
  const isValueShown = hasValueLabel && !isIndeterminate
  const isLabelShown = !isLabelHidden && isShown(label)
  // Colours the fill and the marks, while the root's theme props keep the variant as given.
  const fill: ProgressBarFill = isDisabled ? 'disabled' : variant

  // Both forms carry labelId, so aria-labelledby on the track finds its element whether or not the
  // label is visible.
  const labelElement = isLabelShown ? (
    <span id={labelId} {...stylex.props(styles.label, isDisabled && styles.disabledText)}>
      {label}
    </span>
  ) : (
    <VisuallyHidden id={labelId}>{label}</VisuallyHidden>
  )

  // The remaining attributes, ref included, land on this outer element and not on the track; that
  // is why aria-valuetext is taken out by name and set there. A mark counts as reached only when
  // the fill is above zero, so a mark at 0 on an empty bar lies on the track. Value and label
  // together form a mark's key, so two marks should not share both.
  return (
    <div
      {...attributes}
      {...mergeProps(
        themeProps('progress-bar', { variant }, { legacyNames: ['progressbar'] }),
        stylex.props(styles.root, xstyle),
        className,
        style,
      )}
    >
      {isLabelShown || isValueShown ? (
        <div {...stylex.props(styles.header)}>
          {labelElement}
          {isValueShown && (
            <span {...stylex.props(styles.value, isDisabled && styles.disabledText)}>{words}</span>
          )}
        </div>
      ) : (
        labelElement
      )}
      <div {...stylex.props(styles.area)}>
        <div
          role="progressbar"
          aria-labelledby={labelId}
          {...(!isIndeterminate && {
            'aria-valuenow': current,
            'aria-valuemin': 0,
            'aria-valuemax': limit,
            'aria-valuetext': valueText ?? words,
          })}
          {...mergeProps(
            themeProps('progress-bar-track', {}, { legacyNames: ['progressbar-track'] }),
            stylex.props(styles.track, isIndeterminate && styles.clipped),
          )}
        >
          <div
            {...mergeProps(
              themeProps('progress-bar-fill', { variant: fill }, { legacyNames: ['progressbar-fill'] }),
              stylex.props(
                styles.fill,
                fillStyles[fill],
                isIndeterminate ? styles.running : styles.width(`${percentage}%`),
              ),
            )}
          />
        </div>
        {!isIndeterminate &&
          marks
            .filter((mark) => Number.isFinite(mark.value))
            .map((mark) => (
              <ProgressBarMark
                key={`${mark.value}:${mark.label}`}
                label={mark.label}
                position={toPercentage(mark.value)}
                fill={fill}
                isReached={percentage > 0 && toPercentage(mark.value) <= percentage}
              />
            ))}
      </div>
    </div>
  )
}

/**
 * Rounds to whole percent: 1 of 3 gives 33%. A maximum of 0 gives 0% rather than NaN%.
 */
function defaultFormatValueLabel(value: number, max: number): string {
  return `${max > 0 ? Math.round((value / max) * 100) : 0}%`
}
