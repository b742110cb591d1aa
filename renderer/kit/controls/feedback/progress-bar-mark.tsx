/*
 * Draws one named point on a progress bar as a thin line, focusable and exposed as an image with a
 * label. The caller works out the position and whether the fill has come that far; here those two
 * only choose the place and the colour. The span and its tooltip share one ref, which anchors the
 * name to the line.
 */
import * as stylex from '@stylexjs/stylex'
import { useRef } from 'react'
import { focusOutlineProps } from '../../focus/outline.ts'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, radius, spacing } from '../../tokens.stylex.ts'
import { NameTooltip } from '../../tooltip/name-tooltip.tsx'
import { markOnFillStyles, type ProgressBarFill } from './progress-bar-fill.ts'

interface ProgressBarMarkProps {
  label: string
  /** Percent of the track, from the inline start. */
  position: number
  fill: ProgressBarFill
  /** The fill has come as far as the mark, which therefore lies on it. */
  isReached: boolean
}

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
  // The negative margin in the mark style moves the line back by half its width, so at 50% its
  // middle, not its edge, lies on the centre of the track.
  position: (position: string) => ({ insetInlineStart: position }),
  onTrack: { backgroundColor: color.iconSecondary },
  onDisabledTrack: { backgroundColor: color.iconDisabled },
})

/**
 * A reached mark takes the colour that goes with its fill. An unreached one ignores the variant,
 * except that a disabled bar has its own: with an error fill it still gets onTrack.
 */
export function ProgressBarMark({ label, position, fill, isReached }: ProgressBarMarkProps) {
  const anchorRef = useRef<HTMLSpanElement>(null)
  return (
    <>
      <span
        ref={anchorRef}
        role="img"
        aria-label={label}
        // Its name shows on focus.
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
            isReached
              ? markOnFillStyles[fill]
              : fill === 'disabled'
                ? styles.onDisabledTrack
                : styles.onTrack,
          ),
        )}
      />
      <NameTooltip anchorRef={anchorRef} name={label} />
    </>
  )
}
