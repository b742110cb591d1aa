import * as stylex from '@stylexjs/stylex'
import { lazy, Suspense, useRef } from 'react'
import { focusOutlineProps } from '../../focus/outline.ts'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, radius, spacing } from '../../tokens.stylex.ts'
import type { ProgressBarFill } from './progress-bar.tsx'

interface ProgressBarMarkProps {
  label: string
  /** Percent of the track, from the inline start. */
  position: number
  fill: ProgressBarFill
  /** The fill has come as far as the mark, which therefore lies on it. */
  isReached: boolean
}

// Few bars have marks.
const ProgressBarMarkTooltip = lazy(() => import('./progress-bar-mark-tooltip.tsx'))

const styles = stylex.create({
  mark: {
    position: 'absolute',
    top: 0,
    width: spacing['0_5'],
    height: '100%',
    marginInlineStart: `calc(${spacing['0_5']} / -2)`,
    borderRadius: radius.full,
    // Room for the pointer around what is two pixels wide.
    '::after': { content: '""', position: 'absolute', inset: `calc(${spacing['1_5']} * -1)` },
  },
  position: (position: string) => ({ insetInlineStart: position }),
  onTrack: { backgroundColor: color.iconSecondary },
  onDisabledTrack: { backgroundColor: color.iconDisabled },
})

const onFill = stylex.create({
  accent: { backgroundColor: color.onAccent },
  neutral: { backgroundColor: color.backgroundSurface },
  success: { backgroundColor: color.onSuccess },
  warning: { backgroundColor: color.onWarning },
  error: { backgroundColor: color.onError },
  disabled: { backgroundColor: color.backgroundSurface },
})

export function ProgressBarMark({ label, position, fill, isReached }: ProgressBarMarkProps) {
  const anchorRef = useRef<HTMLSpanElement>(null)
  return (
    <>
      <span
        ref={anchorRef}
        role="img"
        aria-label={label}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- its name shows on focus
        tabIndex={0}
        {...mergeProps(
          themeProps(
            'progress-bar-mark',
            { variant: fill, placement: isReached ? 'fill' : 'track' },
            { legacyNames: ['progressbar-mark'] },
          ),
          focusOutlineProps.focusVisible(
            styles.mark,
            styles.position(`${position}%`),
            isReached ? onFill[fill] : fill === 'disabled' ? styles.onDisabledTrack : styles.onTrack,
          ),
        )}
      />
      <Suspense fallback={null}>
        <ProgressBarMarkTooltip anchorRef={anchorRef} content={label} />
      </Suspense>
    </>
  )
}
